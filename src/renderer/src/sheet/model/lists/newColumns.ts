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
      const f = rewriteRefs(cell.f!, reference => {
        const { context, range } = reference
        const isRow = !context?.length && range.top === r && range.bottom === r && !range.$right
        const isBefore = range.right === left - 1 && Number(range.left) < left - 1
        return isRow && isBefore ? { ...reference, range: { ...range, right } } : reference
      })
      if (f === cell.f) continue
      sheet.cells.set(key(r, c), { ...cell, f })
      isSummed = true
    }
    if (isSummed && left === right) continueTotal(sheet, r, left)
  }
}

/** Whether the heading over a cell goes on from those before it, as April from March. A discount or a note does not. */
function continuesHeadings(sheet: Sheet, r: number, c: number): boolean {
  let top = r
  while (top > 0 && isFilled(sheet.cell(top - 1, c))) top--
  const [own, last, other] = [c, c - 1, c - 2].map(at => sheet.cell(top, at))
  return (
    top < r &&
    own?.v !== undefined &&
    [[last], [other, last]].some(headings => seriesOf(headings)?.(1) === own.v)
  )
}

/** Gives a new column, of which a row was written, the total that the columns beside it have below. */
function continueTotal(sheet: Sheet, r: number, c: number): void {
  for (let row = r + 1; row <= r + MOST_SUMMED && isFilled(sheet.cell(row, c - 1)); row++) {
    const [before, after] = [c - 1, c + 1].map(at => sheet.cell(row, at))
    const f = before?.f && moveFormula(before.f, 0, 1)
    if (!f || !after?.f || moveFormula(after.f, 0, -1) !== f) continue
    const own = sheet.cell(row, c)
    if (!isFilled(own)) sheet.cells.set(key(row, c), { ...own, ...(before.s && { s: before.s }), f })
    return
  }
}
