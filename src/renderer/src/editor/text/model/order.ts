// The order of texts that stand below each other, as lines or in a column: numbers by size, dates by day.
import { latinNumerals } from '../../../../../common/digits'
import { textOrder } from '../../../../../common/textOrder'
import { comparedDay, isMonthFirst, timeIn } from './dates'

type SortValue = number | string

/** Blanks and commas stand between thousands. */
export const withoutGroups = (number: string): string => number.replace(/,|\s+(?=\d{3}(?!\d))/g, '')

/** A sign, the number, and what it counts, which may stand on both sides. */
const AMOUNT = /^([+-](?=[\d.\p{Sc}]))?(\D*?)([\d.][\d.,\s]*(?:e[+-]?\d+)?)(\D*)$/iu
const SIGN_BEHIND_CURRENCY = /^(\p{Sc})\s*([+-])/u

interface Amount {
  number: number
  unit: string
  isFirst: boolean // nothing but a currency stands before the number
}

export const NO_UNIT = '\t'

/** `text` has Latin digits. */
export function amountIn(text: string): Amount | null {
  const [, sign = '', before, digits, after] = AMOUNT.exec(text.replace(SIGN_BEHIND_CURRENCY, '$2$1')) ?? []
  const number = digits ? Number(sign + withoutGroups(digits.trim())) : Number.NaN
  if (Number.isNaN(number)) return null
  return { number, unit: `${before}\t${after}`.toLowerCase(), isFirst: /^\p{Sc}?\s*$/u.test(before) }
}

/** What the numbers of a column count. Words before them may tell its lines apart: those must be the same in all. */
function unitOf(amounts: readonly (Amount | null)[]): string | null {
  const counts = new Map<string, number>()
  for (const amount of amounts) if (amount) counts.set(amount.unit, (counts.get(amount.unit) ?? 0) + 1)
  const usual = amounts.find(amount => amount && counts.get(amount.unit)! * 2 > amounts.length)
  if (!usual) return null
  return usual.isFirst || counts.get(usual.unit) === amounts.length ? usual.unit : null
}

/** A day and a month alone may as well be a fraction or a score. */
const WITH_YEAR = /\d\D+\d+\D+\d|\p{L}/u

/** `texts` are all of the column: they tell what its numbers count, and which part of a date is the day. */
function sortValues(texts: readonly string[]): SortValue[] {
  const plain = texts.map(text => latinNumerals(text).trim())
  const amounts = plain.map(amountIn)
  const unit = unitOf(amounts.filter((_, i) => plain[i]))
  const monthFirst = isMonthFirst(texts)
  return texts.map((text, i) => {
    const amount = amounts[i]
    if (amount && (amount.unit === NO_UNIT || amount.unit === unit)) return amount.number
    const day = WITH_YEAR.test(plain[i]) ? comparedDay(text, monthFirst) : Number.NaN
    return Number.isNaN(day) ? text.trim() : day + timeIn(text)
  })
}

const compareTexts = textOrder({ numeric: true, sensitivity: 'base' })

/** Negative numbers come before words, and behind cells without any, such as a dash. */
const isBelow = (number: SortValue, text: SortValue): boolean =>
  typeof number === 'number' && number < 0 && /[\p{L}\p{N}]/u.test(String(text))

function compareValues(a: SortValue, b: SortValue): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  if (typeof a === 'string' && typeof b === 'string') return compareTexts(a, b)
  if (isBelow(a, b)) return -1
  if (isBelow(b, a)) return 1
  const words = (value: SortValue) => (typeof value === 'number' ? String(Math.abs(value)) : value)
  return compareTexts(words(a), words(b))
}

/** Equal ones keep their order. `textsOf` gives what decides first, then what decides among those that are equal in it. */
export function sortByTexts<Row>(
  rows: readonly Row[],
  keys: readonly { textOf: (row: Row) => string; desc: boolean }[],
): Row[] {
  const values = keys.map(({ textOf }) => sortValues(rows.map(textOf)))
  const order = rows.map((_, i) => i)
  order.sort((a, b) => {
    for (const [i, { desc }] of keys.entries()) {
      const difference = compareValues(values[i][a], values[i][b])
      if (difference) return desc ? -difference : difference
    }
    return 0
  })
  return order.map(i => rows[i])
}
