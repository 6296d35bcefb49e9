// Filling: cells that continue the pattern of others, and series by a step.

import { latinDigits } from '../../../../common/digits'
import { cellCount, key, normalize } from './address'
import { withValue } from './clipboard'
import { addMonths, calendarDate, type DateUnit, stepDate } from './dates'
import type { Evaluator } from './evaluator'
import { isPickedFrom } from './lists/filterConditions'
import { LISTS, placeIn } from './periodNames'
import { hidesFormula } from './protection'
import { type CellRange, type CellRecord, MAX_COLS, MAX_ROWS } from './records'
import { finish, STEP, type Steps } from './slices'
import { round15 } from './text/entry'
import { showsDate, showsDay } from './text/formatCodes'
import { copied } from './together/carried'
import { type CellWrites, clean, type Sheet, type Workbook } from './workbook'

/** The value of the n-th cell after the source (1, 2, …) or before it (-1, -2, …). */
export type SeriesFunction = (n: number) => number | string

/** How the typed values go on; null when they are repeated as they are. */
export function seriesOf(cells: readonly (CellRecord | undefined)[]): SeriesFunction | null {
  if (!cells.length || cells.some(cell => cell?.f)) return null
  const values = cells.map(cell => cell?.v)
  if (values.every(value => typeof value === 'number')) return numberSeries(values, cells[0]?.s?.fmt ?? '')
  if (values.every(value => typeof value === 'string')) return listSeries(values) ?? numberedSeries(values)
  return null
}

/** From the last value on, or from the first one back, by the average step. */
function linear(values: readonly number[], single: number): (n: number) => number {
  const first = values[0]
  const last = values.at(-1)!
  const step = values.length > 1 ? (last - first) / (values.length - 1) : single
  return n => (n > 0 ? last : first) + step * n
}

function numberSeries(values: readonly number[], fmt: string): SeriesFunction | null {
  // One time of day is repeated: a day more in each cell would show the same and count in sums.
  if (values.length === 1 && !showsDate(fmt)) return null
  const months = showsDate(fmt) && monthSeries(values, fmt)
  if (months) return months
  const next = linear(values, 1)
  return n => round15(next(n))
}

/** Days that lie whole months apart, or one in a format without its day; null for others. */
function monthSeries(dates: readonly number[], fmt: string): SeriesFunction | null {
  const monthOf = (date: number) => calendarDate(date).year * 12 + calendarDate(date).month
  const step = dates.length > 1 ? monthOf(dates[1]) - monthOf(dates[0]) : Number(!showsDay(fmt))
  // The latest day of a month tells what the others stand for: 28 February before 31 March is a month's end.
  const days = dates.map(date => calendarDate(date).day)
  const latest = days.indexOf(Math.max(...days))
  const at = (i: number) => addMonths(dates[latest], (i - latest) * step)
  if (!step || dates.some((date, i) => date !== at(i))) return null
  return n => at(n > 0 ? dates.length - 1 + n : n)
}

function listSeries(values: readonly string[]): SeriesFunction | null {
  for (const list of LISTS) {
    const places = values.map(value => placeIn(list, value))
    if (places.includes(-1)) continue
    const step = places.length > 1 ? places[1] - places[0] : 1
    return n => {
      const place = (n > 0 ? places.at(-1)! : places[0]) + step * n
      return list[((place % list.length) + list.length) % list.length]
    }
  }
  return null
}

/** Those of Arabic and of Persian keyboards. */
const ARABIC_DIGIT = /[٠-٩۰-۹]/

function numberedSeries(values: readonly string[]): SeriesFunction | null {
  const parts = values.map(value => /^(.*?)(\d+)(\D*)$/s.exec(latinDigits(value)))
  const [first] = parts
  if (!first || parts.some(part => part?.[1] !== first[1] || part[3] !== first[3])) return null
  const [, prefix, digits, suffix] = first
  if (parts.some(part => part![2].length > 15)) return null // long identifiers are no numbers to count on from
  const next = linear(
    parts.map(part => Number(part![2])),
    1,
  )
  const width = digits.startsWith('0') ? digits.length : 0
  const zero = (ARABIC_DIGIT.exec(values[0])?.[0].charCodeAt(0) ?? 0) & ~0xf
  const written = (text: string) =>
    zero ? text.replace(/\d/g, digit => String.fromCharCode(zero + Number(digit))) : text
  return n => written(prefix + String(Math.max(0, Math.round(next(n)))).padStart(width, '0') + suffix)
}

/**
 * Continues the source block into the target, which contains it and goes on in one direction, past `hidden` rows. Records
 * that a filter brings together do not follow each other: what one of them has is given to the others as it is.
 */
export const fill = (book: Workbook, ...what: Filling): void =>
  book.setAllowedCells(finish(fillSteps(book, ...what)))

type Filling = [sheet: Sheet, calc: Evaluator, from: CellRange, to: CellRange, hidden?: ReadonlySet<number>]

/** The reading half of that. */
export function* fillSteps(book: Workbook, ...[sheet, calc, from, to, hidden]: Filling): Steps<CellWrites> {
  const vertical = to.top !== from.top || to.bottom !== from.bottom
  const backwards = to.top < from.top || to.left < from.left
  const [start, end] = vertical ? [from.top, from.bottom] : [from.left, from.right]
  const [firstLane, lastLane] = vertical ? [from.left, from.right] : [from.top, from.bottom]
  const room = backwards ? start - (vertical ? to.top : to.left) : (vertical ? to.bottom : to.right) - end
  const sources = Array.from({ length: end - start + 1 }, (_, i) => start + i).filter(
    i => !vertical || !hidden?.has(i),
  )
  const { length } = sources
  const writes: CellWrites = { sheet, keys: [], records: [] }
  if (!length) return writes
  book.needRoom(cellCount(to) - cellCount(from))
  const isRepeated = vertical && length === 1 && !!hidden?.size && isPickedFrom(sheet, sources[0])
  const lanes = Array.from({ length: lastLane - firstLane + 1 }, (_, n) => {
    const lane = firstLane + n
    const places = sources.map(i => (vertical ? [i, lane] : [lane, i]))
    const cells = places.map(([r, c]) => sheet.cell(r, c))
    const source = cells.map((cell, i) =>
      cell?.f && hidesFormula(sheet, cell)
        ? withValue(cell, calc.value(sheet, places[i][0], places[i][1]))
        : cell,
    )
    return { source, series: isRepeated ? null : seriesOf(cells) }
  })
  for (let lane = firstLane; lane <= lastLane; lane++) {
    const { source, series } = lanes[lane - firstLane]
    for (let away = 1, n = 0; away <= room; away++) {
      if (away % STEP === 0) yield (lane - firstLane + away / room) / lanes.length
      const target = backwards ? start - away : end + away
      if (hidden?.has(vertical ? target : lane)) continue
      const turn = n++ % length
      const base = backwards ? length - 1 - turn : turn
      const record = continued(
        sheet,
        source[base],
        target - sources[base],
        vertical,
        series?.(backwards ? -n : n),
      )
      writes.keys.push(vertical ? key(target, lane) : key(lane, target))
      writes.records.push(clean(record))
    }
  }
  return writes
}

function continued(
  sheet: Sheet,
  base: CellRecord | undefined,
  by: number,
  vertical: boolean,
  value?: number | string,
) {
  if (!base) return null
  if (base.f) return copied(base, sheet, vertical ? by : 0, vertical ? 0 : by)
  return value === undefined ? base : { ...base, v: value }
}

export interface SeriesOptions {
  /** Each row is a line filled towards its end; otherwise each column, downwards. */
  byRows: boolean
  type: 'linear' | 'growth' | 'date'
  unit: DateUnit
  step: number
  stop: number | null
}

/** The most cells that a series with a stop value writes in one line. */
const SERIES_LIMIT = 100_000

/** Returns the range grown along its lines to the longest one. `hidden` rows are passed over. */
export function fillSeries(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  options: SeriesOptions,
  hidden: ReadonlySet<number> = new Set(),
): CellRange {
  const { top, left, bottom, right } = normalize(range)
  const { byRows } = options
  const [firstLine, lastLine] = byRows ? [top, bottom] : [left, right]
  const [start, end] = byRows ? [left, right] : [top, bottom]
  const isPassed = (row: number) => hidden.has(row)
  const limit = byRows ? MAX_COLS : MAX_ROWS
  const last = options.stop === null ? end : limit - 1
  const places: number[] = []
  for (let i = start; i <= last && places.length < SERIES_LIMIT; i++)
    if (byRows || !isPassed(i)) places.push(i)
  const at = (line: number, i: number) =>
    byRows ? ([line, places[i]] as const) : ([places[i], line] as const)
  let longest = end
  // All first values are read before anything is written.
  const firsts = new Map<number, number>()
  for (let line = firstLine; places.length && line <= lastLine; line++) {
    if (byRows && isPassed(line)) continue
    const first = calc.value(sheet, ...at(line, 0))
    if (typeof first === 'number') firsts.set(line, first)
  }
  book.needRoom(firsts.size * places.length)
  const writes: CellWrites = { sheet, keys: [], records: [] }
  for (const [line, first] of firsts) {
    const s = sheet.cell(...at(line, 0))?.s
    const values = seriesValues(first, places.length, options)
    values.forEach((v, i) => {
      writes.keys.push(key(...at(line, i + 1)))
      writes.records.push(clean({ v, s }))
    })
    longest = Math.max(longest, places[values.length])
  }
  book.setAllowedCells(writes)
  return byRows ? { top, left, bottom, right: longest } : { top, left, bottom: longest, right }
}

/** The values after the first one. */
function seriesValues(first: number, length: number, { type, unit, step, stop }: SeriesOptions): number[] {
  const values: number[] = []
  const descending = step < 0 && type !== 'growth'
  let value = first
  for (let i = 1; i < length; i++) {
    // Months and years count from the first date, or the 31st would be lost in February.
    if (type === 'growth') value = round15(value * step)
    else if (type === 'linear') value = round15(value + step)
    else if (unit === 'month' || unit === 'year')
      value = addMonths(first, i * step * (unit === 'year' ? 12 : 1))
    else value = round15(stepDate(value, unit, step))
    if (!Number.isFinite(value) || (stop !== null && (descending ? value < stop : value > stop))) break
    values.push(value)
  }
  return values
}
