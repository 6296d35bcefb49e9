// Lists of font families, as CSS writes them.
import { catalogFont } from './catalog'

export const firstFamily = (list: string): string => list.split(',')[0].replace(/["']/g, '').trim()

const SERIF = `times new roman,cambria,georgia,garamond,perpetua,goudy old style,palatino linotype,book antiqua,bookman old style,
century schoolbook,century,constantia,sakkal majalla,traditional arabic,simplified arabic,arabic transparent,arabic typesetting,
andalus,decotype naskh,aldhabi`
const MONOSPACE = 'courier new,consolas,lucida console,cascadia mono,cascadia code,simplified arabic fixed'
/** On no computer do they have Arabic letters. */
const LATIN_ONLY = `calibri,calibri light,carlito,cambria,caladea,candara,corbel,constantia,consolas,georgia,gelasio,garamond,perpetua,
goudy old style,palatino linotype,book antiqua,bookman old style,century schoolbook,century,century gothic,franklin gothic,
franklin gothic book,franklin gothic medium,gill sans mt,trebuchet ms,aptos,aptos display,aptos narrow,comic sans ms,impact`
/** What draws them then, on the page and wherever a file is opened. */
export const ARABIC_STAND_IN = 'Vazirmatn'
const namesIn = (list: string) => new Set(list.split(/,\s*/))
const [serif, monospace, latinOnly] = [SERIF, MONOSPACE, LATIN_ONLY].map(namesIn)

/** What stands in for it where it is lacking; nothing for a plain face. LibreOffice takes the first that it has. */
export function standIns(family: string): string {
  const name = family.toLowerCase()
  const kind = catalogFont(name)?.c
  if (serif.has(name) || kind === 'r') return "'Liberation Serif', 'Nimbus Roman', serif"
  return monospace.has(name) || kind === 'm' ? "'Liberation Mono', 'Nimbus Mono PS', monospace" : ''
}

/** The font of its Arabic letters, for a font's name or a list of fonts in CSS. */
export function arabicFace(font: string): string {
  const family = firstFamily(font)
  const scripts = catalogFont(family)?.s
  const lacksArabic = scripts ? !scripts.includes('arabic') : latinOnly.has(family.toLowerCase())
  return lacksArabic ? ARABIC_STAND_IN : family
}
