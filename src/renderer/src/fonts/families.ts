// Lists of font families, as CSS writes them.
import { catalogFont } from './catalog'

export const firstFamily = (list: string): string => list.split(',')[0].replace(/["']/g, '').trim()

const SERIF = `times new roman,cambria,georgia,garamond,perpetua,goudy old style,palatino linotype,book antiqua,bookman old style,
century schoolbook,century,constantia,sakkal majalla,traditional arabic,simplified arabic,arabic transparent,arabic typesetting,
andalus,decotype naskh,aldhabi`
const MONOSPACE = 'courier new,consolas,lucida console,cascadia mono,cascadia code,simplified arabic fixed'
const namesIn = (list: string) => new Set(list.split(/,\s*/))
const [serif, monospace] = [namesIn(SERIF), namesIn(MONOSPACE)]

/** What stands in for it where it is lacking; nothing for a plain face. LibreOffice takes the first that it has. */
export function standIns(family: string): string {
  const name = family.toLowerCase()
  const kind = catalogFont(name)?.c
  if (serif.has(name) || kind === 'r') return "'Liberation Serif', 'Nimbus Roman', serif"
  return monospace.has(name) || kind === 'm' ? "'Liberation Mono', 'Nimbus Mono PS', monospace" : ''
}
