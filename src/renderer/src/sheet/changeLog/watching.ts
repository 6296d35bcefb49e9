// Which changes of this window are edits of cells, to be logged.

import type * as Y from 'yjs'
import { cellName, unkey } from '../model/address'
import type { CellKey, CellRecord } from '../model/records'
import { cellToEntry } from '../model/text/entry'
import {
  carried,
  followAll,
  LOG_LENGTH,
  type LoggedMove,
  MERGE,
  onMove,
  traceAll,
} from '../model/together/moves'
import { replacedCells } from '../model/together/renewal'
import { changedIn, valueBefore } from '../model/undo/edits'
import { isReverting } from '../model/undo/ownChanges'
import type { Sheet, Workbook } from '../model/workbook'
import { appendChanges, type ChangeEntry } from './log'

/** Of one transaction, the last ones are logged. */
const MOST_EDITS = 500
const NOBODYS_EDITS = new Set<unknown>(['seed', 'revert', MERGE])

interface Edit {
  sheet: Sheet
  k: CellKey
  before: string
  after: string
}

/** The moves of one transaction, by sheet. */
type Moves = Map<Sheet, LoggedMove[]>

/** Returns how to stop. */
export function watchChanges(book: Workbook, author: () => string): () => void {
  const moved = new WeakMap<Y.Transaction, Moves>()
  const stopMoves = onMove(book.ydoc, (sheetId, move, transaction) => {
    const sheet = book.sheet(sheetId)
    const moves: Moves = moved.get(transaction) ?? new Map()
    if (sheet) moved.set(transaction, moves.set(sheet, [...(moves.get(sheet) ?? []), move]))
  })
  const log = (transaction: Y.Transaction) => {
    if (!transaction.local || NOBODYS_EDITS.has(transaction.origin) || isReverting(book)) return
    const entries: ChangeEntry[] = []
    const at = Date.now()
    for (const { sheet, k, ...texts } of lastEditsFirst(book, transaction, moved.get(transaction))) {
      const [r, c] = unkey(k)
      const place = { sheetId: sheet.id, sheet: sheet.name, cell: cellName(r, c), r, c }
      if (entries.push({ ...place, ...texts, author: author(), at }) === MOST_EDITS) break
    }
    appendChanges(book, entries.reverse())
  }
  book.ydoc.on('afterTransaction', log)
  return () => {
    stopMoves()
    book.ydoc.off('afterTransaction', log)
  }
}

/** A cell is compared with the one that inserted and deleted rows and columns brought to its place. */
function* lastEditsFirst(
  book: Workbook,
  transaction: Y.Transaction,
  moves: Moves = new Map(),
): Generator<Edit> {
  // With more moves than the document remembers, nobody can tell where a cell came from.
  if ([...moves.values()].some(list => list.length >= LOG_LENGTH)) return
  const shifts = [...moves].map(([sheet, list]) => ({
    sheet,
    list: list.filter(({ kind }) => kind === 'shift'),
  }))
  const onlyShifts = isOneShift(transaction, [...moves.values()].flat())
  for (const sheet of book.sheets().reverse()) {
    const own = shifts.find(each => each.sheet === sheet)?.list ?? []
    const removes = own.some(move => move.kind === 'shift' && move.count < 0)
    if (onlyShifts && !removes) continue
    const replaced = replacedCells(sheet, transaction)
    const stoodAt = (k: CellKey) => valueBefore(replaced ?? sheet.cells, k, transaction)
    const keys = replaced
      ? [...new Set([...replaced._map.keys(), ...sheet.cells.keys()])]
      : changedIn(transaction, sheet.cells)
    const broughtTo = (k: CellKey) => {
      const from = own.length ? traceAll(own, k) : k
      if (from === null) return null
      return shifts.reduce((cell, each) => carried(cell, each.list, each.sheet, sheet, from), stoodAt(from))
    }
    for (const k of keys.reverse()) {
      const written = !onlyShifts && difference(broughtTo(k), sheet.cells.get(k))
      if (written) yield { sheet, k, ...written }
      const removed = removes && followAll(own, k) === null && difference(stoodAt(k), undefined)
      if (removed) yield { sheet, k, ...removed }
    }
  }
}

/** Then no cell needs comparing, and there may be a million. Writing the move down takes one tick of the clock. */
function isOneShift(
  { origin, beforeState, afterState }: Y.Transaction,
  moves: readonly LoggedMove[],
): boolean {
  if (origin !== null || moves.length !== 1) return false
  const [{ kind, by, from, to }] = moves
  return kind === 'shift' && from === (beforeState.get(by) ?? 0) && to + 1 === afterState.get(by)
}

function difference(old: CellRecord | null, now: CellRecord | undefined) {
  if (old?.v === now?.v && old?.f === now?.f) return null
  const [before, after] = [cellToEntry(old ?? undefined), cellToEntry(now)]
  return before === after ? null : { before, after }
}
