// AutoSum: totals of the numbers above or beside a cell.

import { cellName, inRange, rangeName } from './address'
import type { Evaluator } from './evaluator'
import { filteredRows } from './lists/filteredRows'
import { columnTitle, type List, listAt, listIn } from './lists/lists'
import { recordTest } from './lists/recordTest'
import { groupSums, isTotal, rangesOf } from './lists/sums'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from './records'
import { isFilled, type StoredCell, storedIn } from './regions'
import { seenRegion, usedEndWithSpills } from './spilled'
import { formatOf } from './text/cellText'
import { showsDate, showsPercent } from './text/formatCodes'
import { isError } from './values'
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

const span = (first: number, last: number) =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)

interface Summed {
  list: List
  /** The rows that sum up groups of its records. */
  sums: ReturnType<typeof groupSums>
}

/** What totals of one function add up, as the lists say in which their numbers stand. */
class Totals {
  private known?: Summed

  constructor(
    readonly book: Workbook,
    readonly sheet: Sheet,
    readonly calc: Evaluator,
    readonly fn: string,
  ) {}

  isNumber = (r: number, c: number) => typeof this.calc.value(this.sheet, r, c) === 'number'

  isDay = (r: number, c: number) => this.isNumber(r, c) && showsDate(this.formatAt(r, c))

  private formatAt = (r: number, c: number) => formatOf(this.sheet, this.sheet.cell(r, c)) ?? 'General'

  /** The list of a cell. That of several columns is read once. */
  at(r: number, c: number): Summed {
    const { book, sheet, calc } = this
    if (!this.known || !inRange(this.known.list.records, r, c)) {
      const list = calc.isSpilled(sheet, r, c)
        ? listIn(book, sheet, calc, seenRegion(sheet, calc, r, c))
        : listAt(book, sheet, calc, r, c)
      this.known = { list, sums: groupSums(book, sheet, calc, list.records) }
    }
    return this.known
  }

  /**
   * The amounts of a column between two rows of its list, none of them twice: of groups with sums these, and their records
   * where something else than a sum is asked for. With `isLast` it is the last group, or the sums of all.
   */
  amounts({ list, sums }: Summed, c: number, first: number, last: number, isLast = false): CellRange[] {
    const { book, sheet, fn } = this
    const { headings, records } = list
    const column = (top: number, bottom: number) => ({ top, left: c, bottom, right: c })
    const { isRecord, isBegun } = recordTest(book, sheet, records)
    const areSums = sums.has(last)
    const isHeading = (r: number) =>
      headings > 0 &&
      span(records.left, records.right).every(
        col => this.calc.value(sheet, r, col) === this.calc.value(sheet, records.top - 1, col),
      )
    // The sums of groups have their titles between them, or the headings once more. Another text over the amounts heads another
    // list.
    const isTitle = (r: number) =>
      areSums &&
      !sums.has(r) &&
      [r, r + 1].every(row => typeof this.calc.value(sheet, row, c) !== 'string' || isHeading(row))
    const goesOn = (r: number) =>
      !isLast || isTitle(r) || this.isNumber(r, c) || !!sheet.cell(r, c)?.f || isRecord(r) || isBegun(r)
    /** Whether the row sums up those below it. */
    const isHead = (r: number) => (sums.get(r) ?? r) > r
    const parts: CellRange[] = []
    for (let r = last; r >= first && goesOn(r); r--) {
      if (isHead(r)) continue
      const bottom = r
      const summed = sums.get(r)
      if (summed !== undefined) {
        r = Math.max(first, summed)
        const isSum = fn === 'SUM' && this.isNumber(bottom, c)
        parts.unshift(isSum ? column(bottom, bottom) : column(r, bottom - 1))
        continue
      }
      while (r > first && !sums.has(r - 1) && goesOn(r - 1)) r--
      if (!isLast || !areSums) parts.unshift(column(r, bottom))
      if (isLast && !areSums && !isHead(r - 1)) break
    }
    return parts
  }

  /** What a total in this cell adds up of the column above, over cells that show nothing. */
  above({ r, c }: CellPosition): CellRange[] {
    const { sheet, calc, fn } = this
    const used = Math.min(r - 1, usedEndWithSpills(sheet, calc).row)
    let last = used
    while (last >= 0 && (calc.value(sheet, last, c) ?? '') === '') last--
    // A formula that has failed belongs to its column, also at the end.
    let known = last
    while (known >= 0 && isError(calc.value(sheet, known, c))) known--
    if (known < 0 || !this.isNumber(known, c)) return []
    const found = this.at(last, c)
    const { records, table, isFiltered } = found.list
    const { top, bottom } = records
    if ((table || isFiltered) && last <= bottom && r > bottom) return [{ ...records, left: c, right: c }]
    if (last > bottom && fn === 'SUM') {
      const totals = { top: bottom + 1, left: c, bottom: last, right: c }
      // Under a total stand others, as a tax and what is to be paid. One alone may be that of the last group.
      return last > bottom + 1 ? [totals] : [...this.totalsAbove(found.list, c), totals]
    }
    const parts = this.amounts(found, c, top, Math.min(last, bottom), true)
    const end = parts.at(-1)
    if (end?.bottom === last && !found.sums.has(last)) end.bottom = used
    return parts
  }

  /** The totals of groups above this one that have its headings, where no formula below takes them further. */
  private totalsAbove(below: List, c: number): CellRange[] {
    const totals: CellRange[] = []
    let list = below
    while (list.headings) {
      let r = list.records.top - list.headings - 1
      while (r >= 0 && !this.isNumber(r, c)) r--
      if (r < 0) break
      list = this.at(r, c).list
      const isGroup = r === list.records.bottom + 1 && this.titles(list) === this.titles(below)
      if (!isGroup || this.isReadBelow(r, c)) break
      totals.unshift({ top: r, left: c, bottom: r, right: c })
    }
    return totals
  }

  private titles(list: List): string {
    const { left, right } = list.records
    return [left, ...span(left, right).map(c => columnTitle(this.sheet, this.calc, list, c))].join('\n')
  }

  private isReadBelow(r: number, c: number): boolean {
    const { book, sheet } = this
    const below = { top: r + 1, left: 0, bottom: MAX_ROWS - 1, right: MAX_COLS - 1 }
    // Long columns of formulas that read their own row need not be parsed.
    const mayRead = (f: string) => f.includes(':') || f.includes(String(r + 1))
    return storedIn(sheet, below).some(
      ([row, col, { f }]) =>
        !!f && mayRead(f) && rangesOf(book, sheet, row, col, f).some(range => inRange(range, r, c)),
    )
  }

  /** The amounts of a row that end in a cell: behind what names them, and behind days. */
  beside(r: number, last: number): CellRange {
    const { records, arePeriods } = this.at(r, last).list
    const least = arePeriods ? records.left + 1 : 0
    const goesOn = (c: number) =>
      c >= least && this.isNumber(r, c) && this.isDay(r, c) === this.isDay(r, last)
    let first = last
    while (goesOn(first - 1)) first--
    return this.afterRates({ top: r, left: first, bottom: r, right: last })
  }

  /** A rate before amounts, as 14%, tells what they are of. */
  afterRates(row: CellRange): CellRange {
    const { top: r, right } = row
    const isRate = (c: number) => this.isNumber(r, c) && showsPercent(this.formatAt(r, c))
    let { left } = row
    if (!isRate(right)) while (left < right && isRate(left)) left++
    return { ...row, left }
  }
}

type TotalOf = (ranges: readonly CellRange[], name?: string) => string

/** The formula to edit in one cell. */
function formulaIn(totals: Totals, at: CellPosition, totalOf: TotalOf): string {
  const { book, sheet, fn } = totals
  const { r, c } = at
  const above = totals.above(at)
  const beside = c ? sheet.cell(r, c - 1)?.f : undefined
  // Beside the total of another column, under an empty row, stands that of this one.
  const isTotalBeside =
    !!above.length &&
    !!beside &&
    isTotal(book, sheet, { top: 0, bottom: r - 1, left: c - 1, right: c - 1 }, r, c - 1, beside)
  const isBeside = c > 0 && totals.isNumber(r, c - 1) && !isTotalBeside && (!r || !totals.isNumber(r - 1, c))
  const ranges = isBeside ? [totals.beside(r, c - 1)] : above
  const [range] = ranges
  if (ranges.length !== 1) return range ? totalOf(ranges) : `=${fn}()`
  return totalOf(ranges, `${cellName(range.top, range.left)}:${cellName(range.bottom, range.right)}`)
}

type Total = [r: number, c: number, ...ranges: CellRange[]]

/** Whether other columns of the row have totals that add up the same records, of which this one has amounts. */
function isLike(totals: Totals, [r, c, ...ranges]: Total, others: readonly number[]): boolean {
  const { book, sheet, fn } = totals
  const summed = (read: readonly CellRange[]) =>
    read.flatMap(({ top, bottom }) => span(top, bottom)).filter(row => totals.isNumber(row, c))
  const own = summed(ranges)
  if (!own.length || (fn === 'SUM' && own.some(row => totals.isDay(row, c)))) return false
  return others.every(other => {
    const f = sheet.cell(r, other)?.f
    const column = { top: 0, left: other, bottom: r - 1, right: other }
    const isSum = !!f && isTotal(book, sheet, column, r, other, f)
    return isSum && summed(rangesOf(book, sheet, r, other, f)).join() === own.join()
  })
}

/** Where the totals of several cells go, below them or beside, and what each adds up. */
function totalsOf(totals: Totals, { top, left, bottom, right }: CellRange): Total[] {
  const { sheet, calc } = totals
  const isBlank = (r: number, c: number) => !isFilled(sheet.cell(r, c)) && calc.value(sheet, r, c) === null
  const hasEmptyRow = span(left, right).every(c => isBlank(bottom, c))
  const hasEmptyCol = span(top, bottom).every(r => isBlank(r, right))
  if (top === bottom) {
    const blank = span(left, right).filter(c => isBlank(top, c))
    const found = blank
      .map((c): Total => [top, c, ...totals.above({ r: top, c })])
      .filter(([, , range]) => range)
    if (hasEmptyRow) return found
    const others = span(left, right).filter(c => !blank.includes(c))
    const areLike = found.length === blank.length && found.every(total => isLike(totals, total, others))
    if (found.length && areLike) return found
  }
  if (left === right && hasEmptyCol)
    return span(top, bottom).flatMap((r): Total[] =>
      left && totals.isNumber(r, left - 1) ? [[r, left, totals.beside(r, left - 1)]] : [],
    )
  // An empty last row or column is there for the totals; without one they go beside the selection.
  const lastRow = hasEmptyRow ? bottom - 1 : bottom
  const lastCol = hasEmptyCol ? right - 1 : right
  const found = totals.at(lastRow, lastCol)
  const { records, arePeriods } = found.list
  const rows = span(lastRow < records.top ? top : Math.max(top, records.top), lastRow)
  const cols = span(arePeriods ? Math.max(left, records.left + 1) : left, lastCol)
  const written: Total[] = []
  if (hasEmptyRow || !hasEmptyCol) {
    for (const c of cols) {
      const last = rows.findLast(r => totals.isNumber(r, c))
      // A column may have its total already. Of several days there is a first and a last, but no sum.
      const isSummed = last === undefined || last > records.bottom
      if (isSummed || (totals.fn === 'SUM' && totals.isDay(last, c))) continue
      written.push([lastRow + 1, c, ...totals.amounts(found, c, rows[0], lastRow)])
    }
  }
  if (hasEmptyCol || (top < bottom && left < right && !hasEmptyRow)) {
    for (const r of rows) {
      const last = cols.findLast(c => totals.isNumber(r, c))
      if (last !== undefined && totals.isDay(r, last) && totals.fn === 'SUM') continue
      const first = (cols.findLast(c => totals.isDay(r, c)) ?? cols[0] - 1) + 1
      written.push([r, lastCol + 1, totals.afterRates({ top: r, left: first, bottom: r, right: lastCol })])
    }
  }
  if (hasEmptyRow && hasEmptyCol) written.push([bottom, right, { top, left: right, bottom: lastRow, right }])
  return written
}

/**
 * Whether a SUBTOTAL adds up the column: it passes over others of its kind, and would count the records of a SUM among them
 * twice. One over the sums of groups would be 0 itself.
 */
function countsTwice(sheet: Sheet, ranges: readonly CellRange[]): boolean {
  const isSubtotal = ([, , { f }]: StoredCell) => !!f && /^=\s*SUBTOTAL\(/i.test(f)
  const isIn = ([r, c]: StoredCell) => ranges.some(range => inRange(range, r, c))
  const { left, right } = ranges[0]
  const found =
    left === right ? storedIn(sheet, { top: 0, left, bottom: MAX_ROWS - 1, right }).filter(isSubtotal) : []
  return found.length > 0 && !found.some(isIn)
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
    return code && (isFiltered || countsTwice(sheet, ranges))
      ? `=SUBTOTAL(${code},${name})`
      : `=${fn}(${name})`
  }
  const totals = new Totals(book, sheet, calc, fn)
  const at = { r: sel.top, c: sel.left }
  if (sel.top === sel.bottom && sel.left === sel.right)
    return { ...at, formula: formulaIn(totals, at, totalOf) }
  book.transact(() => {
    for (const [r, c, ...ranges] of totalsOf(totals, sel)) {
      if (r >= MAX_ROWS || c >= MAX_COLS || hidden.has(r) || isFilled(sheet.cell(r, c))) continue
      book.setCell(sheet, r, c, { ...sheet.typedCell(r, c), f: totalOf(ranges) })
      onWritten?.(r, c)
    }
  })
  return null
}
