// New columns: what is begun beside a table joins it, and what is written between amounts and their sum is in that sum.

import { inRange, key, overlaps } from '../address'
import { seriesOf } from '../filling'
import { type CellRange, MAX_COLS } from '../records'
import { moveFormula, rewriteRefs } from '../references'
import { currentRegion, filledIn, isFilled, type StoredCell } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import type { WasFilled } from './filledBefore'
import { setColumns } from './growth'
import { withoutSums } from './sumsBeside'

/** Rows of a new column above its total. */
const MOST_SUMMED = 200

/** Each table takes in the columns whose headings were written right beside its own. */
export function widenTables(book: Workbook, sheet: Sheet, written: CellRange, wasFilled: WasFilled): void {
  for (const table of [...(sheet.peek('tables')?.entries() ?? [])]) {
    const { range, header } = table[1]
    const { top, right } = range
    if (!header || !inRange(written, top, right + 1)) continue
    const isHeading = (c: number) => {
      const cell = sheet.cell(top, c)
      return isFilled(cell) && !cell!.f && !wasFilled(top, { ...written, left: c, right: c })
    }
    let last = right
    while (last < written.right && isHeading(last + 1)) last++
    const columns = { ...range, left: right + 1, right: last }
    if (last === right || belongElsewhere(book, sheet, range, columns)) continue
    setColumns(book, sheet, table, last)
  }
}

/**
 * Whether what stands in some columns beside a table goes on beside or below them, as another list does. Sums of the table
 * may stand right behind a heading.
 */
function belongElsewhere(book: Workbook, sheet: Sheet, { left }: CellRange, columns: CellRange): boolean {
  const { top, bottom, right } = columns
  const isList = (block: CellRange) => withoutSums(book, sheet, block, right).right > right
  const goesOn = ([r, c]: StoredCell) => {
    const under = sheet.cell(bottom + 1, c)
    const region = currentRegion(sheet, r, c, { first: top, last: bottom })
    const isOther = region.right > right && (r > top || isList({ ...columns, left, right: region.right }))
    return isOther || (r === bottom && isFilled(under) && !under!.f)
  }
  const isTaken = [...sheet.tables.values()].some(({ range }) => overlaps(range, columns))
  return isTaken || !!sheet.mergesIn(columns).length || filledIn(sheet, columns).some(goesOn)
}

/**
 * What was written between the amounts of a row and their sum, into a new column for the next month, is in that sum. It has
 * a total below where the columns on both sides have one.
 */
export function widenSums(sheet: Sheet, written: CellRange, wasFilled: WasFilled): void {
  const { top, left, bottom, right } = written
  if (!left || right >= MAX_COLS - 1) return
  for (let r = top; r <= bottom; r++) {
    const last = sheet.cell(r, right)
    if (wasFilled(r, written) || (typeof last?.v !== 'number' && !last?.f)) continue
    if (!sheet.cell(r, right + 1)?.f || !continuesHeadings(sheet, r, left)) continue
    let isSummed = false
    for (let c = right + 1; sheet.cell(r, c)?.f; c++) {
      const cell = sheet.cell(r, c)!
      let readsRow = false
      const widened = rewriteRefs(cell.f!, reference => {
        const { context, range } = reference
        const isRow = range.top === r && range.bottom === r
        // A row above may hold the weights of the columns.
        const isWeights = !!range.$top && range.top === range.bottom && Number(range.top) < r
        const isBefore = range.right === left - 1 && Number(range.left) < left - 1
        if (context?.length || range.$right || !isBefore || !(isRow || isWeights)) return reference
        readsRow ||= isRow
        return { ...reference, range: { ...range, right } }
      })
      const f = readsRow ? widened : cell.f
      if (f === cell.f) continue
      sheet.cells.set(key(r, c), { ...cell, f })
      isSummed = true
    }
    if (isSummed && left === right) continueTotal(sheet, r, left)
  }
}

/** Columns whose headings a new one may go on from. */
const MOST_HEADINGS = 20

/**
 * Whether the heading over a cell goes on from one of those before it, as April does from March, and Test 3 from Test 2 with
 * an exam between. A discount or a note does not.
 */
function continuesHeadings(sheet: Sheet, r: number, c: number): boolean {
  const goesOn = (row: number) => {
    const own = sheet.cell(row, c)?.v
    if (own === undefined) return false
    if (seriesOf([c - 2, c - 1].map(at => sheet.cell(row, at)))?.(1) === own) return true
    // Numbers go on from each other by chance.
    const least = typeof own === 'string' ? Math.max(0, c - MOST_HEADINGS) : c - 1
    for (let at = c - 1; at >= least && isFilled(sheet.cell(row, at)); at--)
      if (seriesOf([sheet.cell(row, at)])?.(1) === own) return true
    return false
  }
  let top = r
  while (top > 0 && isFilled(sheet.cell(top - 1, c))) top--
  // Weights may stand above the headings.
  return (
    top < r &&
    (goesOn(top) || (top + 1 < r && typeof sheet.cell(top + 1, c)?.v === 'string' && goesOn(top + 1)))
  )
}

/** Gives a new column, of which a row was written, the totals that the columns beside it have below, perhaps under an empty row. */
function continueTotal(sheet: Sheet, r: number, c: number): void {
  let isApart = false
  for (let row = r + 1; row <= r + MOST_SUMMED; row++) {
    const [before, after] = [c - 1, c + 1].map(at => sheet.cell(row, at))
    if (!isFilled(before)) {
      if (isApart) return
      isApart = true
      continue
    }
    const f = before!.f && moveFormula(before!.f, 0, 1)
    const own = sheet.cell(row, c)
    if (!f || !after?.f || moveFormula(after.f, 0, -1) !== f || isFilled(own)) continue
    sheet.cells.set(key(row, c), { ...own, ...(before!.s && { s: before!.s }), f })
  }
}
