// How high a single line is: line spacing counts from the height that a font gives its lines.

import { firstFamily } from './families'

type Bases = readonly (readonly [base: number, names: readonly string[]])[]

/** Times the font size, by the lower-case names of the bundled faces and of those that they stand in for. */
const LATIN: Bases = [
  [1.22, ['calibri', 'calibri light', 'carlito', 'candara', 'corbel', 'aptos', 'aptos display', 'impact']],
  [1.21, ['verdana', 'tahoma']],
  [1.17, ['cambria', 'consolas', 'constantia']],
  [1.13, ['courier new', 'cousine', 'georgia', 'garamond']],
  [1.27, ['gelasio']],
  [1.33, ['segoe ui']],
  [1.39, ['comic sans ms']],
  // Arabic faces leave room for their vowel signs, whatever stands on the line.
  [1.56, ['vazirmatn', 'aref ruqaa']],
  [1.2, ['markazi text']],
  [1.7, ['noto naskh arabic', 'simplified arabic']],
  [1.76, ['amiri', 'arabic typesetting']],
  [2.04, ['scheherazade new']],
]
/** That of Arial and Times New Roman. */
const USUAL_LATIN = 1.15

/** Arabic letters and vowel signs reach further than Latin ones of the same size. */
const ARABIC: Bases = [
  [1.65, ['amiri', 'arabic typesetting', 'andalus', 'decotype naskh']],
  [1.75, ['scheherazade new', 'traditional arabic']],
  [1.3, ['markazi text', 'sakkal majalla']],
]
/** Enough for the faces that write Arabic where a Latin font has none. */
const USUAL_ARABIC = 1.45

const byName = (bases: Bases) => new Map(bases.flatMap(([base, names]) => names.map(name => [name, base])))
const [latin, arabic] = [byName(LATIN), byName(ARABIC)]

/** For a font's name, or a list of fonts in CSS. */
export const latinLineBase = (font: string): number =>
  latin.get(firstFamily(font).toLowerCase()) ?? USUAL_LATIN

const arabicLineBase = (font: string): number => arabic.get(firstFamily(font).toLowerCase()) ?? USUAL_ARABIC

/**
 * In CSS, that of the highest of these fonts for lines with Arabic. Where `--font-lines` is 1, it is no less than other
 * programs give them.
 */
export function arabicLineBases(fonts: readonly string[]): string {
  const base = Math.max(...fonts.map(arabicLineBase))
  const own = Math.max(...fonts.map(latinLineBase))
  return own > base ? `max(${base}, ${own} * var(--font-lines, 0))` : String(base)
}
