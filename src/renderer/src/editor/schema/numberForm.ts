// Forms of list numbers that are no style of this program's own, as files bring them.

/**
 * Each is a list style by its own name: "lowerLetter)" is a) b) c), "(decimal)" is (1) (2), "arabicAbjad-" is أ- ب- ج-, and
 * "المادة decimal:" is المادة 1: المادة 2:. The lists in them have the usual forms of their levels.
 */
const NUMBER_FORM =
  /^([\p{L}\p{M} .:–-]{0,40}\(?)(decimal(?!Zero|FullWidth|HalfWidth|Enclosed)|lowerLetter|upperLetter|lowerRoman|upperRoman|hindiNumbers|arabicAbjad|arabicAlpha)([\p{L}\p{M} .):–-]{0,20})$/u

/** `bareFrom` of a list that a file had without stops, once the user chose a style for it. */
export const NEVER_BARE = 9

export interface NumberForm {
  format: string
  before: string
  after: string
}

export function numberForm(style: unknown): NumberForm | null {
  const [, before, format, after] = NUMBER_FORM.exec(String(style ?? '')) ?? []
  return format && (before || after || format !== 'decimal') ? { format, before, after } : null
}
