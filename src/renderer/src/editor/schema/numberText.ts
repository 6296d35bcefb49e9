// What a number shows in each of Word's number formats.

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
  number > 0 ? letters[(number - 1) % letters.length].repeat(Math.ceil(number / letters.length)) : ''

const LATIN = [...'abcdefghijklmnopqrstuvwxyz']
// Arabic data: the letters in their order.
const ARABIC = [...'أبتثجحخدذرزسشصضطظعغفقكلمنهوي']

const TEXTS: Record<string, (number: number) => string> = {
  decimalZero: number => String(number).padStart(2, '0'),
  lowerLetter: number => lettered(number, LATIN),
  upperLetter: number => lettered(number, LATIN).toUpperCase(),
  lowerRoman: number => added(number, ROMAN),
  upperRoman: number => added(number, ROMAN).toUpperCase(),
  hindiNumbers: number => String(number).replace(/\d/g, digit => '٠١٢٣٤٥٦٧٨٩'[Number(digit)]),
  arabicAbjad: number => added(number, ABJAD),
  arabicAlpha: number => lettered(number, ARABIC),
}

/** Whether its numbers are known here; those of others are written 1, 2, 3. */
export const isNumberFormat = (format: string): boolean =>
  format === 'decimal' || Object.hasOwn(TEXTS, format)

export const numberText = (format: string, number: number): string =>
  (Object.hasOwn(TEXTS, format) && TEXTS[format](number)) || String(number)
