// Names that follow from each other, such as months: those between two that are written need no words of their own.

import { ARABIC_MONTHS, LEVANTINE_MONTHS } from '../../../../common/months'

const ENGLISH_MONTHS =
  'Jan(uary)?|Feb(ruary)?|Mar(ch)?|Apr(il)?|May|June?|July?|Aug(ust)?|Sept?(ember)?|Oct(ober)?|Nov(ember)?|Dec(ember)?'
const MONTHS = [...ARABIC_MONTHS, ...LEVANTINE_MONTHS, ENGLISH_MONTHS].join('|')
const DATE_LIKE = new RegExp(
  `\\d{1,4}[/.-]\\d{1,2}|\\d:\\d\\d|^(19|20)\\d\\d$|Q[1-4]|(?<!\\p{L})(${MONTHS})(?!\\p{L})`,
  'iu',
)

export const areTimes = (names: readonly string[]): boolean => names.every(name => DATE_LIKE.test(name))

const NUMBER = /\d+(?!.*\d)/

/** Times, or one word with numbers that rise or fall evenly. The last ones may still be without a name, as rows for days to come. */
export function areSequence(all: readonly string[]): boolean {
  const names = all.slice(0, all.findLastIndex(Boolean) + 1)
  if (areTimes(names)) return true
  const numbers = names.map(name => Number(NUMBER.exec(name)?.[0] ?? Number.NaN))
  const step = numbers[1] - numbers[0]
  return (
    new Set(names.map(name => name.replace(NUMBER, ''))).size === 1 &&
    !!step &&
    numbers.every((n, i) => !i || n - numbers[i - 1] === step)
  )
}
