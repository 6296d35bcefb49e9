// The numbers of lists: their forms by Word's names, and what each shows.
import { type NumberForm, numberForm } from '../schema/numberForm'

export { numberForm }

/** Number formats of the levels in turn; "multilevel" also repeats the numbers of the levels above. */
export const NUMBERS: Record<string, readonly string[]> = {
  decimal: ['decimal', 'lowerLetter', 'lowerRoman'],
  alpha: ['lowerLetter', 'lowerRoman', 'lowerRoman'],
  roman: ['lowerRoman', 'lowerLetter'],
  arabic: ['hindiNumbers'],
  multilevel: ['decimal'],
}

/** What a list's level shows around its number: of a list in a list with that style, counted from 0. */
export function formOfLevel(style: unknown, level: number): NumberForm {
  const form = numberForm(style)
  if (form && !level) return form
  const name = String(style ?? '')
  const formats = !form && Object.hasOwn(NUMBERS, name) ? NUMBERS[name] : NUMBERS.decimal
  return { format: formats[level % formats.length], before: '', after: '.' }
}
