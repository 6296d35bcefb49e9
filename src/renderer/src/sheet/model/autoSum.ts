// AutoSum: totals of the numbers above or beside a cell.

import { cellName, inRange, rangeName } from './address'
import type { Evaluator } from './evaluator'
import { filteredRows } from './lists/filteredRows'
import { isTotal, rangesOf, recordTest, SAMPLE, sumOfColumn } from './lists/lists'
import { dataRows } from './lists/tables'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from './records'
import { currentRegion, holdsPeriods, isFilled } from './regions'
import { formatOf } from './text/cellText'
import { showsDate, showsPercent } from './text/formatCodes'
import type { Sheet, Workbook } from './workbook'

interface AutoSumEntry {
  r: number
  c: number
  formula: string
}

/** Functions by their numbers in SUBTOTAL. */
export const SUBTOTALS: Readonly<Record<string, number>> = {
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

type TotalOf = (ranges: readonly CellRange[], name?: string) => string

/** The formula to edit in one cell. */
function formulaIn(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  at: CellPosition,
  fn: string,
  totalOf: TotalOf,
): string {
  const { r: top, c: left } = at
  const isNumber = (r: number, c: number) => typeof calc.value(sheet, r, c) === 'number'
  const above = numbersAbove(book, sheet, calc, at, fn)
  const beside = left ? sheet.cell(top, left - 1)?.f : undefined
  // Beside the total of another column, under an empty row, stands that of this one.
  const isTotalBeside =
    !!above.length &&
    !!beside &&
    !!top &&
    isTotal(book, sheet, { top: 0, bottom: top - 1, left: left - 1, right: left - 1 }, top, left - 1, beside)
  const isBeside = left > 0 && isNumber(top, left - 1) && !isTotalBeside && (!top || !isNumber(top - 1, left))
  const c = isBeside ? firstInRow(sheet, calc, top, left - 1, namesColumn(sheet, calc, top, left - 1)) : left
  const ranges = c < left ? [{ top, left: c, bottom: top, right: left - 1 }] : above
  const [range] = ranges
  if (ranges.length !== 1) return range ? totalOf(ranges) : `=${fn}()`
  const name = `${cellName(range.top, range.left)}:${cellName(range.bottom, range.right)}`
  return totalOf(ranges, name)
}

type Total = [r: number, c: number, ...ranges: CellRange[]]

/** Where the totals of several cells go, below them or beside, and what each adds up. */
function totalsOf(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  { top, left, bottom, right }: CellRange,
  fn: string,
): Total[] {
  const isNumber = (r: number, c: number) => typeof calc.value(sheet, r, c) === 'number'
  const cells = (first: number, last: number) =>
    Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)
  const isBlank = (r: number, c: number) => !isFilled(sheet.cell(r, c)) && calc.value(sheet, r, c) === null
  const hasEmptyRow = cells(left, right).every(c => isBlank(bottom, c))
  const hasEmptyCol = cells(top, bottom).every(r => isBlank(r, right))
  const totals: Total[] = []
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
  return totals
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
  const hidden = filteredRows(sheet, calc)
  const totalOf: TotalOf = (ranges, name = ranges.map(rangeName).join()) => {
    // Under a filter a total is that of the rows in view, as in the status bar.
    const code = SUBTOTALS[fn]
    const isFiltered = ranges.some(
      range => range.left === range.right && [...hidden].some(r => r >= range.top && r <= range.bottom),
    )
    return code && isFiltered ? `=SUBTOTAL(${code},${name})` : `=${fn}(${name})`
  }
  const at = { r: sel.top, c: sel.left }
  if (sel.top === sel.bottom && sel.left === sel.right)
    return { ...at, formula: formulaIn(book, sheet, calc, at, fn, totalOf) }
  const totals = totalsOf(book, sheet, calc, sel, fn)
  book.transact(() => {
    for (const [r, c, ...ranges] of totals) {
      if (r >= MAX_ROWS || c >= MAX_COLS || hidden.has(r) || isFilled(sheet.cell(r, c))) continue
      book.setCell(sheet, r, c, { ...sheet.typedCell(r, c), f: totalOf(ranges) })
      onWritten?.(r, c)
    }
  })
  return null
}
