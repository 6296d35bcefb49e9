// Lengths as people write them: the document holds pixels at 96 to the inch.

const PX_PER_CM = 96 / 2.54
const PX_PER_POINT = 4 / 3

export const PT_PER_PX = 0.75

export const toPx = (centimetres: number): number => centimetres * PX_PER_CM

/** To two decimals, or to one that comes to the same pixels: 3 cm are 113 px, and shall not read as 2.99. */
export function cm(pixels: number): number {
  const short = Math.round((pixels / PX_PER_CM) * 10) / 10
  return Math.round(toPx(short)) === Math.round(pixels) ? short : Math.round((pixels / PX_PER_CM) * 100) / 100
}

export const inCm = (pixels: unknown): string => String(cm(Number(pixels) || 0))

/** Null for nothing, so that the paragraph falls back on its style. */
export const fromCm = (text: string): number | null => Math.round(Number.parseFloat(text) * PX_PER_CM) || null

export const inPoints = (pixels: unknown): string =>
  typeof pixels === 'number' ? String(Math.round(pixels / PX_PER_POINT)) : ''

/** Here 0 is a length of its own: it takes the style's space away. */
export function fromPoints(text: string): number | null {
  const points = text.trim() ? Number(text) : Number.NaN
  return Number.isNaN(points) ? null : Math.max(0, Math.round(points * PX_PER_POINT))
}
