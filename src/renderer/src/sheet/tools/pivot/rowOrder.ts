// The order of a PivotTable's rows. Notes that stand beside them go along.

import { recordsHere, type SheetController, span } from '../../commands'
import { overlaps } from '../../model/address'
import { wholeList } from '../../model/lists/lists'
import { reorderRows } from '../../model/lists/sorting'
import type { CellRange, PivotDef } from '../../model/records'
import type { Sheet, Workbook } from '../../model/workbook'
import { computePivot, pivotOf, pivotSource, pivotsOf } from '../../pivot'
import { canTradePlaces } from '../sorting'
import { updatePivot } from './refreshing'

/** The tables and PivotTables of a sheet, and what PivotTables read there. */
function listsOn(book: Workbook, sheet: Sheet): CellRange[] {
  const tables = [...(sheet.peek('tables')?.values() ?? [])].map(({ range }) => range)
  const outputs = pivotsOf(sheet).flatMap(({ def }) => def.out ?? [])
  const sources = book
    .sheets()
    .flatMap(on => pivotsOf(on).map(({ def }) => pivotSource(book, on, def.source)))
    .flatMap(source => (source?.sheet === sheet ? source.range : []))
  return [...tables, ...outputs, ...sources]
}

/** A PivotTable with the notes beside it, as far as the next list. They end with its rows: what goes on is a list of its own. */
function withNotes(book: Workbook, sheet: Sheet, out: CellRange, list: CellRange): CellRange {
  if (list.top < out.top || list.bottom > out.bottom) return out
  const others = listsOn(book, sheet).filter(other => overlaps(other, list) && !overlaps(other, out))
  const before = others.filter(({ right }) => right < out.left).map(({ right }) => right + 1)
  const after = others.filter(({ left }) => left > out.right).map(({ left }) => left - 1)
  return {
    ...out,
    left: Math.max(Math.min(list.left, out.left), ...before),
    right: Math.min(Math.max(list.right, out.right), ...after),
  }
}

/** The columns that only count the rows, 1, 2, 3: places, and no notes. */
const placesIn = (sheet: Sheet, { top, left, bottom, right }: CellRange): number[] =>
  span(left, right).filter(c => span(top, bottom).every(r => sheet.cell(r, c)?.v === r - top + 1))

/** False when it can't be put in that order; the user is told. */
export function sortPivot(
  ctl: SheetController,
  id: string,
  sort: PivotDef['sort'],
  list: CellRange = wholeList(recordsHere(ctl).whole),
): boolean {
  const { book, calc, sheet } = ctl
  // Its source may have brought other rows.
  if (!updatePivot(ctl, sheet, id, {})) return false
  const def = pivotOf(sheet, id)!
  const [now, next] = [def, { ...def, sort }].map(each => computePivot(book, calc, sheet, each))
  if (typeof now === 'string' || typeof next === 'string') return false
  const lineAt = new Map(now.lines.map((line, i) => [line, i]))
  const order = next.lines.map(line => lineAt.get(line)!)
  const { top } = def.out!
  const rows = { ...withNotes(book, sheet, def.out!, list), top: top + 1, bottom: top + order.length }
  const places = placesIn(sheet, rows)
  if (!canTradePlaces(ctl, rows) || !reorderRows(book, sheet, rows, order)) return false
  for (const c of places)
    for (const i of order.keys())
      book.setCell(sheet, rows.top + i, c, { ...sheet.cell(rows.top + i, c), v: i + 1 })
  return updatePivot(ctl, sheet, id, { sort })
}
