// The numbers of lists: their forms by Word's names, and what each shows.

/** Number formats of the levels in turn; "multilevel" also repeats the numbers of the levels above. */
export const NUMBERS: Record<string, readonly string[]> = {
  decimal: ['decimal', 'lowerLetter', 'lowerRoman'],
  alpha: ['lowerLetter', 'lowerRoman'],
  roman: ['lowerRoman', 'lowerLetter'],
  arabic: ['hindiNumbers'],
  multilevel: ['decimal'],
}

/**
 * Other forms of numbers are list styles by their own name: "lowerLetter)" is a) b) c), "(decimal)" is (1) (2), and
 * "arabicAbjad-" is أ- ب- ج-. The lists in them have the usual forms of their levels.
 */
const NUMBER_FORM =
  /^(\(?)(decimal|lowerLetter|upperLetter|lowerRoman|upperRoman|hindiNumbers|arabicAbjad|arabicAlpha)([.)-]?)$/

export interface NumberForm {
  format: string
  before: string
  after: string
}

export function numberForm(style: unknown): NumberForm | null {
  const [, before, format, after] = NUMBER_FORM.exec(String(style ?? '')) ?? []
  return format && (before || after || format !== 'decimal') ? { format, before, after } : null
}

/** What a list's level shows around its number: of a list in a list with that style, counted from 0. */
export function formOfLevel(style: unknown, level: number): NumberForm {
  const form = numberForm(style)
  if (form && !level) return form
  const name = String(style ?? '')
  const formats = !form && Object.hasOwn(NUMBERS, name) ? NUMBERS[name] : NUMBERS.decimal
  return { format: formats[level % formats.length], before: '', after: '.' }
}
