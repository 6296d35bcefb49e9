// Which changes of this window are edits of cells, to be logged.

import type * as Y from 'yjs'
import { cellName, inRange, key, unkey } from '../model/address'
import type { CellKey, CellRecord } from '../model/records'
import { cellToEntry } from '../model/text/entry'
import { carried } from '../model/together/carried'
import { followAll, LOG_LENGTH, type Move, onMove, traceAll } from '../model/together/moves'
import { replacedCells } from '../model/together/renewal'
import { changedIn, type Edit, type MapWrites, valueBefore } from '../model/undo/edits'
import { isReverting } from '../model/undo/ownChanges'
import type { Sheet, Workbook } from '../model/workbook'
import { appendChanges, type ChangeEntry } from './log'

/** Of one transaction, the last ones are logged. */
const MOST_EDITS = 500

interface CellEdit {
  sheet: Sheet
  k: CellKey
  before: string
  after: string
}

type OrderMove = Extract<Move, { kind: 'order' }>

/** The moves of one transaction, by sheet. */
type Moves = Map<Sheet, Move[]>

/** Returns how to stop. */
export function watchChanges(book: Workbook, author: () => string): () => void {
  const moved = new WeakMap<Y.Transaction, Moves>()
  const stopMoves = onMove(book.ydoc, (sheetId, move, transaction) => {
    const sheet = book.sheet(sheetId)
    const moves: Moves = moved.get(transaction) ?? new Map()
    if (sheet) moved.set(transaction, moves.set(sheet, [...(moves.get(sheet) ?? []), move]))
  })
  const stopEdits = book.undo.onEdit((edit, transaction) => {
    if (isReverting(book)) return
    const entries: ChangeEntry[] = []
    const at = Date.now()
    for (const { sheet, k, ...texts } of lastEditsFirst(book, edit, transaction, moved.get(transaction))) {
      const [r, c] = unkey(k)
      const place = { sheetId: sheet.id, sheet: sheet.name, cell: cellName(r, c), r, c }
      if (entries.push({ ...place, ...texts, author: author(), at }) === MOST_EDITS) break
    }
    appendChanges(book, entries.reverse())
  })
  return () => {
    stopMoves()
    stopEdits()
  }
}

/** A cell is compared with the one that inserted and deleted rows and columns brought to its place. */
function* lastEditsFirst(
  book: Workbook,
  { maps }: Edit,
  transaction: Y.Transaction,
  moves: Moves = new Map(),
): Generator<CellEdit> {
  // With more moves than the document remembers, nobody can tell where a cell came from.
  if ([...moves.values()].some(list => list.length >= LOG_LENGTH)) return
  const shifts = [...moves].map(([sheet, list]) => ({
    sheet,
    list: list.filter(({ kind }) => kind === 'shift'),
  }))
  for (const sheet of book.sheets().reverse()) {
    const own = shifts.find(each => each.sheet === sheet)?.list ?? []
    const removes = own.some(move => move.kind === 'shift' && move.count < 0)
    const replaced = replacedCells(sheet, transaction)
    const stoodAt = (k: CellKey) => valueBefore(replaced ?? sheet.cells, k, transaction)
    const orders = moves.get(sheet)?.filter(move => move.kind === 'order') ?? []
    const written = maps.find(({ path }) => path[0] === sheet.id && path[1] === 'cells')
    const keys = !orders.length
      ? writtenIn(written)
      : replaced
        ? placesIn(orders, written)
        : changedIn(transaction, sheet.cells).reverse()
    const broughtTo = (k: CellKey) => {
      const from = own.length ? traceAll(own, k) : k
      if (from === null) return null
      return shifts.reduce((cell, each) => carried(cell, each.list, each.sheet, sheet, from), stoodAt(from))
    }
    for (const k of keys) {
      const written = difference(broughtTo(k), sheet.cells.get(k))
      if (written) yield { sheet, k, ...written }
      const removed = removes && followAll(own, k) === null && difference(stoodAt(k), undefined)
      if (removed) yield { sheet, k, ...removed }
    }
  }
}

/** Cells that merely went along with their row or column, of which there may be a million, are not among them. */
function* writtenIn({ writes }: Pick<MapWrites, 'writes'> = { writes: [] }): Generator<CellKey> {
  const seen = new Set<CellKey>()
  for (let i = writes.length - 1; i >= 0; i--) {
    const k = writes[i].to ?? writes[i].from
    if (k === null || seen.has(k)) continue
    seen.add(k)
    yield k
  }
}

/** A sort is an edit of each place whose cell it changed. Only the last ones are asked for. */
function* placesIn(orders: readonly OrderMove[], written: MapWrites | undefined): Generator<CellKey> {
  const isSorted = (r: number, c: number) => orders.some(({ range }) => inRange(range, r, c))
  for (const k of writtenIn(written)) if (!isSorted(...unkey(k))) yield k
  for (const [i, { range }] of orders.entries())
    for (let r = range.bottom; r >= range.top; r--)
      for (let c = range.right; c >= range.left; c--)
        if (!orders.slice(0, i).some(other => inRange(other.range, r, c))) yield key(r, c)
}

function difference(old: CellRecord | null, now: CellRecord | undefined) {
  if (old?.v === now?.v && old?.f === now?.f) return null
  const [before, after] = [cellToEntry(old ?? undefined), cellToEntry(now)]
  return before === after ? null : { before, after }
}
