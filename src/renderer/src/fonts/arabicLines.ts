// How high a single line of Arabic is. Its letters and vowel signs reach further than Latin ones of the same size, so
// its line spacing counts from a higher base.

/** Times the font size, by the lower-case names of the bundled faces and of those that they stand in for. */
const BASES: readonly (readonly [base: number, names: readonly string[]])[] = [
  [1.65, ['amiri', 'arabic typesetting', 'andalus', 'decotype naskh']],
  [1.75, ['scheherazade new', 'traditional arabic']],
  [1.3, ['markazi text', 'sakkal majalla']],
]
/** Enough for the faces that write Arabic where a Latin font has none. */
const USUAL_BASE = 1.45

/** For a font's name, or a list of fonts in CSS. */
export function arabicLineBase(font: string): number {
  const name = font.split(',')[0].replace(/["']/g, '').trim().toLowerCase()
  return BASES.find(([, names]) => names.includes(name))?.[0] ?? USUAL_BASE
}
