// Labels: what a value is grouped under, and the order in which the labels of a field stand.

import { cellOrder } from '../../../../common/textOrder'
import { calendarDate, dateSerial } from '../model/dates'
import type { CellValue, PivotGroup } from '../model/records'
import { round15 } from '../model/text/entry'

/** A label, and the first value that came under it. */
export interface Item {
  label: string
  value: CellValue
}

/** Between whole numbers a band ends before the next begins, as 0-9; with fractions each ends where the next begins. */
function bandLabel(value: number, { start = 0, step, end }: PivotGroup, hasFractions: boolean): string {
  if (end !== undefined && value >= end) return `>=${end}`
  if (value < start) return `<${start}`
  const size = step || 10
  const low = round15(start + Math.floor(round15((value - start) / size)) * size)
  return `${low}-${round15(low + size - (hasFractions ? 0 : 1))}`
}

const two = (n: number) => String(n).padStart(2, '0')

/** Whether dates lie in more than one year: then a month alone would not tell which one is meant. */
function spansYears(values: readonly CellValue[]): boolean {
  const years = new Set<number>()
  for (const value of values) if (typeof value === 'number') years.add(calendarDate(value).year)
  years.delete(Number.NaN)
  return years.size > 1
}

/** Whether the short labels of a group would not do: those of months in several years, and of bands of fractions. */
export function needsLong(values: readonly CellValue[], { by, start, step }: PivotGroup): boolean {
  if (by === 'month') return spansYears(values)
  return by === 'range' && [start, step, ...values].some(v => typeof v === 'number' && !Number.isInteger(v))
}

export function groupLabel(
  value: CellValue,
  group: PivotGroup,
  text: string,
  isLong: boolean,
  months: readonly string[],
): string {
  if (typeof value !== 'number') return text
  if (group.by === 'range') return bandLabel(value, group, isLong)
  const { year, month, day } = calendarDate(value)
  if (Number.isNaN(year)) return text
  if (group.by === 'year') return String(year)
  if (group.by === 'quarter') return `${year} Q${Math.floor(month / 3) + 1}`
  if (group.by === 'month') return isLong ? `${months[month]} ${year}` : months[month]
  return `${year}-${two(month + 1)}-${two(day)}`
}

const readNumber = (text: string) => (text.trim() && Number.isFinite(Number(text)) ? Number(text) : undefined)

/** Dates, amounts and bands go by the number behind them, whatever their format makes of it. */
function numberOf({ label, value }: Item): number | undefined {
  if (typeof value === 'number') return value
  return readNumber(label) ?? dateSerial(label) ?? readNumber(label.split('-', 1)[0])
}

const compareTexts = cellOrder()

/** The places of the items in their order: the empty label, numbers, then texts. Ties stay as they came. */
export function itemOrder(items: readonly Item[], months: readonly string[]): number[] {
  const numbers = items.map(numberOf)
  const kinds = items.map(({ label }, i) => (!label ? 0 : numbers[i] === undefined ? 2 : 1))
  const within = (a: number, b: number) =>
    kinds[a] === 1 ? numbers[a]! - numbers[b]! : compareTexts(items[a].label, items[b].label)
  const order = [...items.keys()].sort((a, b) => kinds[a] - kinds[b] || within(a, b))
  // Months change places only with each other: April may also be somebody's name.
  const monthOf = (i: number) => months.indexOf(items[i].label)
  const named = order.filter(i => monthOf(i) >= 0).sort((a, b) => monthOf(a) - monthOf(b))
  return order.map(i => (monthOf(i) < 0 ? i : named.shift()!))
}
