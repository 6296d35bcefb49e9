// Lists: which cells belong to the list around a cell, and what they are in it: headings, records, totals. Whatever works on
// lists asks here.

import { inRange, union } from '../address'
import type { Evaluator } from '../evaluator'
import type { CellRange, TableDef } from '../records'
import { moveFormula, withOtherRow } from '../references'
import { type StoredCell, storedIn } from '../regions'
import { shownText } from '../text/cellText'
import type { Sheet, Workbook } from '../workbook'
import { regionWithBegun } from './begunRows'
import { filterRange } from './filterStart'
import { type Headings, headingsIn, mayBeHeadings } from './headings'
import { recordTest } from './recordTest'
import { firstBelow, firstOfSum, isTotal, isWorkedOut, MOST_TOTALS, rangesOf, underTotals } from './sums'
import { withoutSums } from './sumsBeside'
import { dataRows, ownsFilter } from './tables'

export interface List extends Pick<Headings, 'isUnsure' | 'arePeriods'> {
  /** Titles above the headings, and totals and notes below the records, are none of them. Sums of groups stand among them. */
  records: CellRange
  /** How many rows right above the records name their columns. */
  headings: number
  table?: [id: string, def: TableDef]
  /** Whether the sheet's filter is that of this list. */
  isFiltered: boolean
}

/** The records with the last row of their headings. */
export const wholeList = ({ records, headings }: List): CellRange =>
  headings ? { ...records, top: records.top - 1 } : records

/** What the headings call a column. Weights or dates above its name, which have a name of their own, are no part of it. */
export function columnTitle(sheet: Sheet, calc: Evaluator, { records, headings }: List, c: number): string {
  const { top, left } = records
  const textsOf = (col: number) =>
    Array.from({ length: headings }, (_, i) => shownText(sheet, calc, top - headings + i, col).trim())
  const names = textsOf(left)
  const isNamedTwice = names.filter(Boolean).length > 1
  return textsOf(c)
    .slice(isNamedTwice ? names.findLastIndex(Boolean) : 0)
    .join(' ')
    .trim()
}

export function listOfTable(sheet: Sheet, table: [string, TableDef]): List {
  const [, def] = table
  return {
    records: dataRows(def),
    headings: def.header ? 1 : 0,
    table,
    isFiltered: ownsFilter(sheet, def.range),
  }
}

/** The table or the filtered list that the cell belongs to. */
export function listHolding(sheet: Sheet, r: number, c: number): List | null {
  const table = sheet.tableAt(r, c)
  if (table) return listOfTable(sheet, table)
  const filter = sheet.field('filter')?.range
  if (!filter || !inRange(filter, r, c)) return null
  return { records: { ...filter, top: filter.top + 1 }, headings: 1, isFiltered: true }
}

/** The list around a cell: its table, or the block of filled cells without title and totals. */
export function listAt(book: Workbook, sheet: Sheet, calc: Evaluator, r: number, c: number): List {
  const table = sheet.tableAt(r, c)
  return table ? listOfTable(sheet, table) : listIn(book, sheet, calc, blockAt(book, sheet, calc, r, c))
}

/** The filled cells around a cell. Under a filter an empty row does not end them, nor does one that is `selected` among them. */
export function blockAt(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  r: number,
  c: number,
  selected?: CellRange,
): CellRange {
  const region = regionWithBegun(book, sheet, calc, r, c, {}, selected)
  const filter = sheet.field('filter')?.range
  if (!filter || !inRange(filter, r, c)) return region
  return union(region, { ...filter, bottom: Math.min(filter.bottom, sheet.usedEnd().row) })
}

/** The list in a block of cells that may also hold its title and its totals. */
export function listIn(book: Workbook, sheet: Sheet, calc: Evaluator, filled: CellRange): List {
  const filter = filterRange(sheet, calc)
  const isFiltered = !!filter && inRange(filled, filter.top, filter.left) && filter.top < filled.bottom
  const columns = withoutSums(book, sheet, filled, isFiltered ? filter.right : filled.left)
  const block = isFiltered ? columns : underTotals(book, sheet, columns)
  const found = isFiltered
    ? { first: filter.top, last: filter.top }
    : headingsAbove(book, sheet, calc, columns, block)
  const isUnsure = !found && mayBeHeadings(sheet, calc, block)
  const { first, last, ...told } = found ?? {
    first: block.top,
    last: block.top - 1,
    ...(isUnsure && { isUnsure }),
  }
  const rows = { ...block, top: last + 1 }
  const bottom = lastRecord(book, sheet, calc, rows)
  return { ...told, records: { ...rows, bottom }, headings: last - first + 1, isFiltered }
}

/** The headings at the top of a block. Those of texts look like a record: then a total above or below tells, which leaves them out. */
function headingsAbove(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  filled: CellRange,
  block: CellRange,
): Headings | null {
  const found = headingsIn(sheet, calc, block)
  if (found && !found.isUnsure) return found
  const r = found?.first ?? block.top
  const isText = ([, , { f, v }]: StoredCell) => !f && typeof v === 'string'
  if (!storedIn(sheet, { ...block, top: r, bottom: r }).every(isText)) return found
  const isLeftOut = (row: number) =>
    (row < r ? firstBelow(book, sheet, filled, row) : firstOfSum(book, sheet, calc, block, row)) === r + 1
  const above = Array.from({ length: block.top - filled.top }, (_, i) => filled.top + i)
  const below = Array.from({ length: MOST_TOTALS }, (_, i) => block.bottom - i).filter(row => row > r + 1)
  return [...above, ...below].some(isLeftOut) ? { first: r, last: r } : found
}

/**
 * Where the records end, above totals, what is reckoned with these, and notes. The sum of the last group belongs to them, as the
 * others do.
 */
function lastRecord(book: Workbook, sheet: Sheet, calc: Evaluator, rows: CellRange): number {
  const { top, bottom } = rows
  const firstOf = (r: number) => firstOfSum(book, sheet, calc, rows, r)
  const { isRecord, isDated } = recordTest(book, sheet, rows)
  /** A record goes on from the sum of the month before, as it does from another one. */
  const goesOn = (r: number, total: number) =>
    storedIn(sheet, { ...rows, top: total - 1, bottom: total - 1 }).some(
      ([, c, { f }]) =>
        !!f &&
        withOtherRow(f, sheet.name, total - 2, total - 1) !== f &&
        moveFormula(f, r - total + 1, 0) === sheet.cell(r, c)?.f,
    )
  /** What rows below read together with a total, in its columns: a tax, a discount or a budget has nothing more than a name there. */
  const reckoned: CellRange[] = []
  const isReckoned = (r: number) =>
    reckoned.some(range => r >= range.top && r <= range.bottom && !isRecord(r, range))
  /** The first record of a group may be worked out, as the others are. Then the sum of the group, which reads no other total, tells. */
  const isSummed = (r: number) =>
    storedIn(sheet, { ...rows, top: r + 1, bottom: bottom + MOST_TOTALS }).some(([at, c, { f }]) => {
      if (!f || !isTotal(book, sheet, { ...rows, bottom: at - 1 }, at, c, f)) return false
      const read = rangesOf(book, sheet, at, c, f)
      return read.some(range => inRange(range, r, c)) && read.every(range => firstOf(range.top) === null)
    })
  let last = bottom
  for (let r = bottom; r > top && r > bottom - MOST_TOTALS; r--) {
    const read = readWithTotal(book, sheet, rows, r, row => firstOf(row) !== null)
    if (read.length && (isDated(r) || goesOn(r, Math.min(...read.map(range => range.top))))) break
    reckoned.push(...read)
    if (read.length || isReckoned(r) || firstOf(r) !== null) last = r - 1
    else if (isRecord(r) && (!isWorkedOut(sheet, rows, r) || (firstOf(r - 1) !== null && isSummed(r)))) break
  }
  const first = last < bottom ? firstOf(last + 1) : null
  // The title of the group may stand between.
  return first !== null && [1, 2].some(by => firstOf(first - by) !== null) ? last + 1 : last
}

/** The rows above, from a total on, that a row reads, in the columns of that total; none where it reads no total. */
function readWithTotal(
  book: Workbook,
  sheet: Sheet,
  rows: CellRange,
  r: number,
  isTotal: (r: number) => boolean,
): CellRange[] {
  const cellsIn = (row: number) => storedIn(sheet, { ...rows, top: row, bottom: row })
  const read = cellsIn(r)
    .flatMap(([, c, { f }]) => (f ? rangesOf(book, sheet, r, c, f) : []))
    .filter(({ bottom }) => bottom < r)
  const totals = read.map(({ top }) => top).filter(isTotal)
  if (!totals.length) return []
  const first = Math.min(...totals)
  const columns = cellsIn(first).flatMap(([, c, { f, v }]) => (f || typeof v === 'number' ? c : []))
  const [left, right] = [Math.min(...columns), Math.max(...columns)]
  return read.filter(({ top }) => top >= first).map(range => ({ ...range, left, right }))
}
