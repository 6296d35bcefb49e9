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

const ROMAN: readonly [number, string][] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
]
// Arabic data: the letters by their values, from 1000 down.
const ABJAD: readonly [number, string][] = [...'غظضذخثتشرقصفعسنملكيطحزوهدجبأ'].map((letter, i) => {
  const place = 27 - i // of the letter, counted from 0
  return [((place % 9) + 1) * 10 ** Math.floor(place / 9), letter]
})

function added(number: number, signs: readonly [number, string][]): string {
  let text = ''
  let rest = number
  for (const [value, sign] of signs) for (; rest >= value; rest -= value) text += sign
  return text
}

/** 27 is "aa" in Word, and 28 "bb". */
const lettered = (number: number, letters: readonly string[]) =>
  letters[(number - 1) % letters.length].repeat(Math.ceil(number / letters.length))

const LATIN = [...'abcdefghijklmnopqrstuvwxyz']
// Arabic data: the letters in their order.
const ARABIC = [...'أبتثجحخدذرزسشصضطظعغفقكلمنهوي']

const TEXTS: Record<string, (number: number) => string> = {
  lowerLetter: number => lettered(number, LATIN),
  upperLetter: number => lettered(number, LATIN).toUpperCase(),
  lowerRoman: number => added(number, ROMAN),
  upperRoman: number => added(number, ROMAN).toUpperCase(),
  hindiNumbers: number => String(number).replace(/\d/g, digit => '٠١٢٣٤٥٦٧٨٩'[Number(digit)]),
  arabicAbjad: number => added(number, ABJAD),
  arabicAlpha: number => lettered(number, ARABIC),
}

export const numberText = (format: string, number: number): string =>
  (number > 0 && Object.hasOwn(TEXTS, format) && TEXTS[format](number)) || String(number)
