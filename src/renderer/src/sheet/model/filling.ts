// Filling: cells that continue the pattern of others, series by a step, and sums of the numbers beside them.

import { latinDigits } from '../../../../common/digits'
import { cellCount, cellName, inRange, key, normalize, rangeName } from './address'
import { withValue } from './clipboard'
import { addMonths, calendarDate, type DateUnit, stepDate } from './dates'
import type { Evaluator } from './evaluator'
import { filteredRows } from './lists/filteredRows'
import { isTotal, rangesOf, recordTest, SAMPLE, sumOfColumn } from './lists/lists'
import { dataRows } from './lists/tables'
import { LISTS, placeIn } from './periodNames'
import { hidesFormula } from './protection'
import { type CellPosition, type CellRange, type CellRecord, MAX_COLS, MAX_ROWS } from './records'
import { currentRegion, holdsPeriods, isFilled } from './regions'
import { finish, STEP, type Steps } from './slices'
import { formatOf } from './text/cellText'
import { round15 } from './text/entry'
import { showsDate, showsDay, showsPercent } from './text/formatCodes'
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

/** Continues the source block into the target, which contains it and goes on in one direction, past `hidden` rows. */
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
  const length = end - start + 1
  book.needRoom(cellCount(to) - cellCount(from))
  const lanes = Array.from({ length: lastLane - firstLane + 1 }, (_, n) => {
    const lane = firstLane + n
    const places = Array.from({ length }, (_, i) => (vertical ? [start + i, lane] : [lane, start + i]))
    const cells = places.map(([r, c]) => sheet.cell(r, c))
    const source = cells.map((cell, i) =>
      cell?.f && hidesFormula(sheet, cell)
        ? withValue(cell, calc.value(sheet, places[i][0], places[i][1]))
        : cell,
    )
    return { source, series: seriesOf(cells) }
  })
  const writes: CellWrites = { sheet, keys: [], records: [] }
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
        target - (start + base),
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

export interface AutoSumEntry {
  r: number
  c: number
  formula: string
}

/** The function's number in SUBTOTAL. */
const SUBTOTALS: Readonly<Record<string, number>> = {
  AVERAGE: 1,
  COUNT: 2,
  COUNTA: 3,
  MAX: 4,
  MIN: 5,
  PRODUCT: 6,
  SUM: 9,
}

/** Whether a number is a day, a month or a year by its format. Over or before amounts it heads them, and is none itself. */
const isDay = (sheet: Sheet, calc: Evaluator, r: number, c: number) =>
  typeof calc.value(sheet, r, c) === 'number' && showsDate(formatOf(sheet.cell(r, c)) ?? 'General')

/** Where a line of numbers begins to be summed: a rate before amounts, as 14%, tells what they are of. */
function afterRates(
  sheet: Sheet,
  calc: Evaluator,
  [first, last]: readonly [number, number],
  at: (i: number) => readonly [r: number, c: number],
): number {
  const isRate = (i: number) =>
    typeof calc.value(sheet, ...at(i)) === 'number' &&
    showsPercent(formatOf(sheet.cell(...at(i))) ?? 'General')
  let i = first
  if (!isRate(last)) while (i < last && isRate(i)) i++
  return i
}

/**
 * The first column of a list whose other ones stand under days, months or years: its numbers, as of accounts, name the
 * rows. -1 where there is none.
 */
function namesColumn(sheet: Sheet, calc: Evaluator, r: number, c: number): number {
  const region = currentRegion(sheet, r, c)
  const { top, left } = region
  const isUnderHeads = top < r && typeof calc.value(sheet, top, left) !== 'number'
  return isUnderHeads && holdsPeriods(sheet, calc, region) ? left : -1
}

/** Where the amounts begin that end in a cell, when the numbers to its left go on as far as they are of one kind. */
function firstInRow(sheet: Sheet, calc: Evaluator, r: number, last: number, names: number): number {
  const ofDays = isDay(sheet, calc, r, last)
  let c = last
  const goesOn = (next: number) =>
    typeof calc.value(sheet, r, next) === 'number' && isDay(sheet, calc, r, next) === ofDays
  while (c > names + 1 && c > 0 && goesOn(c - 1)) c--
  return afterRates(sheet, calc, [c, last], i => [r, i])
}

/** Whether numbers in the first row of a list, as 2025 and 2026, tell what its columns hold. */
function isHeading(sheet: Sheet, calc: Evaluator, r: number, c: number): boolean {
  const region = currentRegion(sheet, r, c)
  return region.top === r && region.left < c && holdsPeriods(sheet, calc, region)
}

/**
 * What a total in this cell adds up: the column of the list above, over cells that show nothing, and of groups with sums of
 * their own these sums alone.
 */
function numbersAbove(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  { r, c }: CellPosition,
  fn: string,
): CellRange[] {
  const column = (top: number, bottom: number) => ({ top, left: c, bottom, right: c })
  const isEmpty = (row: number) => (calc.value(sheet, row, c) ?? '') === ''
  const isNumber = (row: number) => typeof calc.value(sheet, row, c) === 'number'
  const used = Math.min(r - 1, sheet.usedEnd().row)
  let last = used
  while (last >= 0 && isEmpty(last)) last--
  if (last < 0 || !isNumber(last)) return []
  const table = sheet.tableAt(last, c)?.[1]
  const filter = sheet.field('filter')?.range
  const list = table ? dataRows(table) : filter && { ...filter, top: filter.top + 1 }
  if (list && inRange(list, last, c) && r > list.bottom) return [column(list.top, list.bottom)]

  const { isRecord } = recordTest(
    book,
    sheet,
    currentRegion(sheet, last, c, { first: Math.max(0, last - SAMPLE), last }),
  )
  const ofColumn = sumOfColumn(c)
  /** The first row that the sum of a group in this row adds up. */
  const groupTop = (row: number): number | null => {
    const f = sheet.cell(row, c)?.f
    if (!f || !row || !ofColumn.test(f) || !isTotal(book, sheet, column(0, row - 1), row, c, f)) return null
    return Math.min(
      ...rangesOf(book, sheet, row, c, f).flatMap(({ top, left, right }) =>
        left <= c && right >= c ? [top] : [],
      ),
    )
  }
  const ofDays = isDay(sheet, calc, last, c)
  const goesOn = (row: number) =>
    isNumber(row)
      ? isDay(sheet, calc, row, c) === ofDays
      : isEmpty(row) && (!!sheet.cell(row, c)?.f || isRecord(row))

  if (fn === 'SUM' && groupTop(last) !== null) {
    const sums: CellRange[] = []
    for (let row = last; row >= 0 && goesOn(row); row--) {
      const top = groupTop(row)
      if (top === null) continue
      sums.unshift(column(row, row))
      row = top
    }
    return sums
  }
  let first = last
  while (first > 0 && goesOn(first - 1) && groupTop(first - 1) === null) first--
  if (first < last && isHeading(sheet, calc, first, c)) first++
  return [
    column(
      afterRates(sheet, calc, [first, last], i => [i, c]),
      used,
    ),
  ]
}

/** For one cell: the formula to edit there. For several: writes totals below, and beside, and returns null. */
export function autoSum(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  sel: CellRange,
  fn = 'SUM',
  onWritten?: (r: number, c: number) => void,
): AutoSumEntry | null {
  const isNumber = (r: number, c: number) => typeof calc.value(sheet, r, c) === 'number'
  const { top, left, bottom, right } = sel
  const hidden = filteredRows(sheet, calc)
  const totalOf = (ranges: readonly CellRange[], name = ranges.map(rangeName).join()) => {
    // Under a filter a total is that of the rows in view, as in the status bar.
    const code = SUBTOTALS[fn]
    const isFiltered = ranges.some(
      range => range.left === range.right && [...hidden].some(r => r >= range.top && r <= range.bottom),
    )
    return code && isFiltered ? `=SUBTOTAL(${code},${name})` : `=${fn}(${name})`
  }
  if (top === bottom && left === right) {
    const above = numbersAbove(book, sheet, calc, { r: top, c: left }, fn)
    const beside = left ? sheet.cell(top, left - 1)?.f : undefined
    // Beside the total of another column, under an empty row, stands that of this one.
    const isTotalBeside =
      !!above.length &&
      !!beside &&
      !!top &&
      isTotal(
        book,
        sheet,
        { top: 0, bottom: top - 1, left: left - 1, right: left - 1 },
        top,
        left - 1,
        beside,
      )
    const isBeside =
      left > 0 && isNumber(top, left - 1) && !isTotalBeside && (!top || !isNumber(top - 1, left))
    const c = isBeside
      ? firstInRow(sheet, calc, top, left - 1, namesColumn(sheet, calc, top, left - 1))
      : left
    const ranges = c < left ? [{ ...sel, left: c, right: left - 1 }] : above
    const [range] = ranges
    if (ranges.length !== 1) return { r: top, c: left, formula: range ? totalOf(ranges) : `=${fn}()` }
    const name = `${cellName(range.top, range.left)}:${cellName(range.bottom, range.right)}`
    return { r: top, c: left, formula: totalOf(ranges, name) }
  }
  const cells = (first: number, last: number) =>
    Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)
  const isBlank = (r: number, c: number) => !isFilled(sheet.cell(r, c)) && calc.value(sheet, r, c) === null
  const hasEmptyRow = cells(left, right).every(c => isBlank(bottom, c))
  const hasEmptyCol = cells(top, bottom).every(r => isBlank(r, right))
  const totals: [r: number, c: number, ...ranges: CellRange[]][] = []
  if (top === bottom && hasEmptyRow) {
    for (const c of cells(left, right)) {
      const ranges = numbersAbove(book, sheet, calc, { r: top, c }, fn)
      if (ranges.length) totals.push([top, c, ...ranges])
    }
  } else if (left === right && hasEmptyCol) {
    const names = left ? namesColumn(sheet, calc, bottom, left - 1) : -1
    for (const r of cells(top, bottom)) {
      if (!left || !isNumber(r, left - 1)) continue
      totals.push([
        r,
        left,
        { top: r, left: firstInRow(sheet, calc, r, left - 1, names), bottom: r, right: left - 1 },
      ])
    }
  } else {
    // An empty last row or column is there for the totals; without one they go beside the selection.
    const lastRow = hasEmptyRow ? bottom - 1 : bottom
    const lastCol = hasEmptyCol ? right - 1 : right
    const isBlock = top < bottom && left < right
    const rows = cells(top, lastRow)
    const names = namesColumn(sheet, calc, lastRow, left)
    const cols = cells(left, lastCol).filter(c => c !== names)
    // Of several days there is a first and a last, but no sum.
    const firstOf = (line: readonly number[], at: (i: number) => [r: number, c: number]) => {
      const last = line.findLast(i => isNumber(...at(i)))
      if (last !== undefined && isDay(sheet, calc, ...at(last))) return fn === 'SUM' ? null : line[0]
      const first = (line.findLast(i => isDay(sheet, calc, ...at(i))) ?? line[0] - 1) + 1
      return last === undefined ? first : afterRates(sheet, calc, [first, last], at)
    }
    if (hasEmptyRow || !hasEmptyCol)
      for (const c of cols.filter(each => rows.some(r => isNumber(r, each)))) {
        const first = firstOf(rows, r => [r, c])
        if (first !== null) totals.push([lastRow + 1, c, { top: first, left: c, bottom: lastRow, right: c }])
      }
    if (hasEmptyCol || (isBlock && !hasEmptyRow))
      for (const r of rows) {
        const first = firstOf(cols, c => [r, c])
        if (first !== null) totals.push([r, lastCol + 1, { top: r, left: first, bottom: r, right: lastCol }])
      }
    if (hasEmptyRow && hasEmptyCol) totals.push([bottom, right, { top, left: right, bottom: lastRow, right }])
  }
  book.transact(() => {
    for (const [r, c, ...ranges] of totals) {
      if (r >= MAX_ROWS || c >= MAX_COLS || hidden.has(r) || isFilled(sheet.cell(r, c))) continue
      book.setCell(sheet, r, c, { ...sheet.typedCell(r, c), f: totalOf(ranges) })
      onWritten?.(r, c)
    }
  })
  return null
}
