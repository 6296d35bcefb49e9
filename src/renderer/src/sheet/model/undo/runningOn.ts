// Running on: others have put a list in order, or deleted rows of it, since a step was made that is taken back or repeated. Its running
// columns go on through the rows that come with that, and over those that go.

import { unkey } from '../address'
import { latestMoves } from '../lists/begunRows'
import { formTest, isSameColumn, keepRunning, type RunningColumn, runningBefore } from '../lists/keptRunning'
import { type CellKey, type CellRecord, MAX_ROWS } from '../records'
import { neighboursRead } from '../references'
import { movesOf, traceAll } from '../together/moves'
import type { Sheet, Workbook } from '../workbook'
import { type Edit, movesOn, type SheetMove } from './edits'

/** Whether an edit had turned a column with its list, as a balance is that has the newest record first from then on. */
function hasTurned(
  { id, name }: Sheet,
  { range, side, usual }: RunningColumn,
  { moves, maps }: Edit,
): boolean {
  if (!movesOn(moves, id).some(({ kind }) => kind === 'order')) return false
  const cells = maps.find(({ path }) => path[0] === id && path[1] === 'cells')
  const list = { ...range, top: 0, bottom: MAX_ROWS }
  let sides = 0
  for (const { from, before } of cells?.writes ?? []) {
    const { f } = (before ?? {}) as CellRecord
    const was = from && f && isSameColumn(f, usual.f) && neighboursRead(f, name, list, unkey(from)[0])
    if (was) sides += was === side ? 1 : -1
  }
  return sides < 0
}

/** Whether an edit had deleted a formula that somebody had written in such a column by hand: it comes back as it was. */
function hasOwnFormula(sheet: Sheet, column: RunningColumn, { maps }: Edit): boolean {
  const cells = maps.find(({ path }) => path[0] === sheet.id && path[1] === 'cells')
  const isOfColumn = formTest([column])
  return !!cells?.writes.some(({ from, to, before }) => {
    const { f } = (before ?? {}) as CellRecord
    if (!f || !from || to) return false
    return !isOfColumn({ r: unkey(from)[0], f }) && isSameColumn(f, column.usual.f)
  })
}

/** To be called before the edits are taken back; what it hands out, with what that has moved. */
export function runningOn(book: Workbook, edits: readonly Edit[]): (moves: readonly SheetMove[]) => void {
  const before = book.sheets().flatMap(sheet => {
    const { columns, since } = runningBefore(sheet, sheet.cells, latestMoves(movesOf(book.ydoc, sheet.id)))
    return columns.map(column => {
      const isTurned = edits.some(edit => hasTurned(sheet, column, edit))
      const hasOwn = edits.some(edit => hasOwnFormula(sheet, column, edit))
      return { sheet, column, since, isTurned, hasOwn }
    })
  })
  return moves => {
    for (const { sheet, column, since, isTurned, hasOwn } of before) {
      const own = movesOn(moves, sheet.id)
      const isUntouched = (k: CellKey) => !hasOwn || traceAll(own, k) !== null
      if (own.length) keepRunning(sheet, column, [...since, ...own], isTurned, isUntouched)
    }
  }
}
