// Conditions: the test of one recipient that the list's skip rule and the document's rules share.

import { cached } from '../../../../../common/cached'
import { latinNumerals } from '../../../../../common/digits'
import { textOrder } from '../../../../../common/textOrder'
import { comparedDay, dateIn, isMonthFirst, timeIn } from '../../text/model/dates'
import { hijriDay } from '../../text/model/hijri'
import { amountIn, NO_UNIT } from '../../text/model/order'
import type { RecipientRecord } from './addressBlock'
import { type MergeTest, textOf } from './mergeNodes'

export type MergeCondition = Required<MergeTest>

interface RuleOp {
  value: string
  label: string
  en?: string
  holds: (value: string, wanted: string, monthFirst: boolean) => boolean
}

const lower = (text: string) => text.toLocaleLowerCase()

export const RULE_OPS: readonly RuleOp[] = [
  { value: 'equals', label: 'يساوي', holds: areSame },
  { value: 'notEquals', label: 'لا يساوي', holds: (...texts) => !areSame(...texts) },
  { value: 'contains', label: 'يحتوي على', holds: (a, b) => lower(a).includes(lower(b)) },
  { value: 'empty', label: 'فارغ', en: 'Is blank', holds: a => !a },
  { value: 'notEmpty', label: 'غير فارغ', holds: a => !!a },
  { value: 'greater', label: 'أكبر من', holds: (...texts) => order(...texts) > 0 },
  { value: 'less', label: 'أصغر من', holds: (...texts) => order(...texts) < 0 },
  { value: 'greaterEq', label: 'أكبر من أو يساوي', holds: (...texts) => order(...texts) >= 0 },
  { value: 'lessEq', label: 'أصغر من أو يساوي', holds: (...texts) => order(...texts) <= 0 },
]

const compareTexts = textOrder()
/** By the figure that is shown: nobody writes 0.5 for the 50% in a list. */
const withoutShare = (text: string) => latinNumerals(text).replace(/^%|%$/, '')

/** Not a number for texts that hold no amounts, or amounts of two things. Many write £100 for a column that says 100.00. */
function difference(...texts: [string, string]): number {
  const [one, other] = texts.map(text => amountIn(withoutShare(text).trim()))
  if (!one || !other) return Number.NaN
  const isOfOneThing = one.unit === other.unit || one.unit === NO_UNIT || other.unit === NO_UNIT
  return isOfOneThing ? one.number - other.number : Number.NaN
}

/** Numbers by their size, dates by their day, all others as texts. */
function order(a: string, b: string, monthFirst: boolean): number {
  const sizes = difference(a, b)
  if (!Number.isNaN(sizes)) return sizes
  const days = comparedDay(a, monthFirst) - comparedDay(b, monthFirst)
  return Number.isNaN(days) ? compareTexts(a, b) : days
}

/** A share, a price, or a number whose thousands are parted: none of a flat or an account. */
const AMOUNT = /^[+-]?[%\p{Sc}]|[%\p{Sc}]$|^[+-]?\d{1,3}(,\d{3})+(\.\d+)?$/u

const hasWord = (text: string) => /\p{L}/u.test(text)
const dayOf = (text: string) => Number(/\d+/.exec(text)?.[0])

/**
 * Amounts by their size and whole dates by their day, and by the hour where both have one. All others stay apart, as those of
 * plots and accounts do: 12/13 and 13/12, 0012 and 12, 3.10 and 3.1.
 */
function areSame(a: string, b: string, monthFirst: boolean): boolean {
  const texts = [a, b].map(text => lower(latinNumerals(text)).replace(/^([+-]?\d+)\.0+$/, '$1'))
  if (texts[0] === texts[1]) return true
  if (texts.some(text => AMOUNT.test(text))) return !texts.some(hasWord) && difference(a, b) === 0
  // Against another calendar it may be a day off, and so may the end of a month.
  if (hijriDay(texts[0]) === hijriDay(texts[1])) return dayOf(texts[0]) === dayOf(texts[1])
  const [day, otherDay] = texts.map(text => (/\d{4}/.test(text) ? dateIn(text, monthFirst) : Number.NaN))
  const [time, otherTime] = texts.map(timeIn)
  return day === otherDay && (!time || !otherTime || time === otherTime)
}

/** Field codes write the blanks in a column's name as underscores. */
export function columnFor(columns: readonly string[], field: string): string | null {
  if (columns.includes(field)) return field
  return columns.find(column => column.trim().replace(/\s+/g, '_') === field) ?? null
}

/** Null when the recipient has no such column. */
export function valueIn(record: RecipientRecord, field: string): string | null {
  const column = Object.hasOwn(record, field) ? field : columnFor(Object.keys(record), field)
  return column === null ? null : record[column]
}

const monthsFirst = cached((_all: readonly RecipientRecord[]) => new Map<string, boolean>())

/** How the dates of a column are written. */
export function isMonthFirstIn(all: readonly RecipientRecord[], field: string): boolean {
  const known = monthsFirst(all)
  if (!known.has(field)) known.set(field, isMonthFirst(all.map(each => valueIn(each, field) ?? '')))
  return known.get(field)!
}

/** `all` are the recipients among which this one stands. */
export function testRule(
  { field, op, value }: MergeTest,
  record: RecipientRecord,
  all: readonly RecipientRecord[] = [record],
): boolean {
  const name = textOf(field)
  const own = valueIn(record, name) ?? ''
  const rule = RULE_OPS.find(rule => rule.value === op)
  return rule?.holds(own.trim(), textOf(value).trim(), isMonthFirstIn(all, name)) ?? false
}
