// Lists of font families, as CSS writes them.

export const firstFamily = (list: string): string => list.split(',')[0].replace(/["']/g, '').trim()
