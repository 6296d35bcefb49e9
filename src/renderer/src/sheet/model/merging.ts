// Merging: cells are stored by their row and column, so a device that moves them and one that edits them at the
// same time would write over each other. Whoever receives a move that did not know of cells here puts them right.

import * as Y from 'yjs'
import { unkey } from './address'
import {
  backward,
  carried,
  followAll,
  forward,
  type LoggedMove,
  type Move,
  moveLog,
  netMoves,
  touches,
  traceAll,
} from './moves'
import { sameValue } from './plain'
import { shiftCells } from './positions'
import type { CellKey, CellRecord } from './records'
import type { Sheet, Workbook } from './workbook'

/** The origin of what is put right: no step of anyone's, so it is never undone. */
const MERGE = 'merge'

export function watchMoves(book: Workbook): void {
  const log = moveLog(book.ydoc)
  book.ydoc.on('afterTransaction', (change: Y.Transaction) => {
    if (change.local) return
    for (const id of change.changed.get(log as Y.AbstractType<any>) ?? []) {
      const sheet = id && book.sheet(id)
      if (sheet) receive(book, sheet, log, change)
    }
  })
}

type Writes = Map<Sheet, Map<CellKey, CellRecord | null>>

function receive(book: Workbook, sheet: Sheet, log: Y.Map<LoggedMove[]>, change: Y.Transaction): void {
  const chain = new Arrived(change)
  const last = log._map.get(sheet.id)
  const theirs = contentOf<LoggedMove[]>(chain.newest(last)) ?? []
  const mine = contentOf<LoggedMove[]>(chain.before(last)) ?? []
  const unknownHere = since(theirs, mine)
  const unknownThere = since(mine, theirs)
  if (!unknownHere.length) return
  // Steps of before would put cells back where others stand now.
  book.undo.forget(sheet)
  if (!unknownThere.length) {
    const { writes, homeless } = unseenCells(book, sheet, unknownHere, chain)
    write(book, writes)
    rehome(book, sheet, netMoves(unknownHere), homeless)
  } else if (last && !chain.isNew(last)) {
    // Both sides moved cells. The side whose log stands settles it; the other receives the outcome.
    settle(book, sheet, netMoves(unknownThere), unknownHere, chain)
  }
}

/** The moves after the last one that the other list knows too. */
function since(list: readonly LoggedMove[], other: readonly LoggedMove[]): LoggedMove[] {
  const known = list.findLastIndex(move => other.some(({ by, from }) => by === move.by && from === move.from))
  return list.slice(known + 1)
}

/** What one change from elsewhere brought, read before the document forgets what it replaced. */
class Arrived {
  private readonly change: Y.Transaction

  constructor(change: Y.Transaction) {
    this.change = change
  }

  isNew(item: Y.Item): boolean {
    return item.id.clock >= (this.change.beforeState.get(item.id.client) ?? 0)
  }

  /** Entries of one key hang together from the oldest to the one that counts. */
  before(item: Y.Item | null | undefined): Y.Item | null {
    let at = item ?? null
    while (at && this.isNew(at)) at = at.left
    // One that was deleted earlier held nothing when the change arrived.
    return at && (!at.deleted || Y.isDeleted(this.change.deleteSet, at.id)) ? at : null
  }

  newest(item: Y.Item | null | undefined): Y.Item | null {
    let at = item ?? null
    while (at && !this.isNew(at)) at = at.left
    return at
  }

  /** Whether the device that sent the change knew the cell that stood here. */
  knew(here: Y.Item, theirs: Y.Item | null): boolean {
    if (!theirs) return here.deleted
    let first = theirs
    while (first.left && this.isNew(first.left)) first = first.left
    const { origin } = first
    return (
      !!origin &&
      origin.client === here.lastId.client &&
      origin.clock >= here.id.clock &&
      origin.clock <= here.lastId.clock
    )
  }
}

function contentOf<T>(item: Y.Item | null): T | null {
  return item?.content instanceof Y.ContentAny ? (item.content.arr.at(-1) as T) : null
}

/** By what an item holds now: one item may carry several writes of its key, one after the other. */
const belongsTo = (moves: readonly LoggedMove[], { lastId }: Y.Item) => wroteAt(moves, lastId)

const wroteAt = (moves: readonly LoggedMove[], { client, clock }: Y.ID) =>
  moves.some(({ by, from, to }) => client === by && clock >= from && clock < to)

/** What the sender left at a key: nothing when a later move of its own took the cell away. */
function standing(
  moves: readonly LoggedMove[],
  item: Y.Item | null,
  k: CellKey,
  onSheet: boolean,
): CellRecord | null {
  const last = onSheet && item ? moves.findLast(move => touches(move, k)) : undefined
  return last && item!.id.client === last.by && item!.lastId.clock < last.from ? null : contentOf(item)
}

type Homeless = Map<CellKey, CellRecord>

/** Cells that the sender of the moves did not know go where the moves take them. */
function unseenCells(book: Workbook, sheet: Sheet, moves: readonly LoggedMove[], chain: Arrived) {
  const writes: Writes = new Map()
  const homeless: Homeless = new Map()
  const net = netMoves(moves)
  for (const on of book.sheets()) {
    const vacated = new Map<CellKey, CellRecord | null>()
    const placed = new Map<CellKey, CellRecord | null>()
    on.cells._map.forEach((item, k) => {
      const here = chain.before(item)
      const theirs = chain.newest(item)
      if (!here) {
        // Typed and taken back here: that emptied cell would win over the one that was moved there.
        const lost = theirs?.deleted && theirs.right ? standing(moves, theirs, k, on === sheet) : null
        if (lost) vacated.set(k, lost)
        return
      }
      if (chain.knew(here, theirs)) return
      const to = on === sheet ? followAll(net, k) : k
      if (to !== k) vacated.set(k, standing(moves, theirs, k, on === sheet))
      const record = contentOf<CellRecord>(here)
      if (to === null && record) homeless.set(k, record)
      if (to === null) return
      const there = to === k ? theirs : chain.newest(on.cells._map.get(to))
      // What the other device typed there after its move stays.
      if (there && !belongsTo(moves, there)) return
      placed.set(to, carried(record, net, sheet, on, k))
    })
    writes.set(on, new Map([...vacated, ...placed]))
  }
  return { writes, homeless }
}

/** What was typed in rows or columns while another device deleted them gets rows or columns of its own there. */
function rehome(book: Workbook, sheet: Sheet, moves: readonly Move[], cells: Homeless): void {
  const byMove = new Map<number, [CellKey, CellRecord][]>()
  for (const [k, record] of cells) {
    let at: CellKey = k
    const i = moves.findIndex(move => {
      const next = forward(move, at)
      at = next ?? at
      return next === null
    })
    byMove.set(i, [...(byMove.get(i) ?? []), [at, record]])
  }
  const since: Move[] = []
  for (const [i, lost] of byMove) {
    const move = moves[i]
    const axis = move.kind === 'shift' ? move.axis : 'rows'
    const indexOf = (k: CellKey) => unkey(k)[axis === 'rows' ? 0 : 1]
    const lines = [...new Set(lost.map(([k]) => indexOf(k)))].sort((a, b) => a - b)
    const gap = move.kind === 'shift' ? move.at : move.range.top + move.order.length
    const later = followAll([...moves.slice(i + 1), ...since], axis === 'rows' ? `${gap},0` : `0,${gap}`)
    const start = later === null ? gap : indexOf(later)
    book.ydoc.transact(() => {
      if (!shiftCells(book, sheet, axis, start, lines.length)) return
      for (const [k, record] of lost) {
        const line = start + lines.indexOf(indexOf(k))
        const [r, c] = unkey(k)
        sheet.cells.set(axis === 'rows' ? `${line},${c}` : `${r},${line}`, record)
      }
    }, MERGE)
    since.push({ kind: 'shift', axis, at: start, count: lines.length })
  }
}

/**
 * Here cells were moved, and there too. This side's order stands; rows and columns that were inserted there
 * are inserted again, and what was typed there is put where it belongs now.
 */
function settle(
  book: Workbook,
  sheet: Sheet,
  mine: readonly LoggedMove[],
  theirs: readonly LoggedMove[],
  chain: Arrived,
): void {
  const typed = typedThere(sheet, theirs, chain)
  const writes: Writes = new Map()
  for (const on of book.sheets()) {
    const back = new Map<CellKey, CellRecord | null>()
    on.cells._map.forEach((item, k) => {
      const here = chain.before(item)
      const there = chain.newest(item)
      if (there ? on === sheet || belongsTo(theirs, there) : here?.deleted) back.set(k, contentOf(here))
    })
    writes.set(on, back)
  }
  write(book, writes)

  const inserted: Move[] = []
  const anew = new Map<LoggedMove, Move>()
  const net = netMoves(theirs)
  net.forEach((move, i) => {
    if (move.kind !== 'shift' || move.count < 0) return
    const start = move.axis === 'rows' ? `${move.at},0` : `0,${move.at}`
    const old = traceAll(net.slice(0, i), start)
    const now = old && followAll([...mine, ...inserted], old)
    const at = now ? unkey(now)[move.axis === 'rows' ? 0 : 1] : move.at
    const again: Move = { kind: 'shift', axis: move.axis, at, count: move.count }
    book.ydoc.transact(() => shiftCells(book, sheet, move.axis, at, move.count), MERGE)
    inserted.push(again)
    anew.set(move, again)
  })

  const placed = new Map<CellKey, CellRecord | null>()
  const homeless: Homeless = new Map()
  for (const { k, record, moved } of typed) {
    const [from, to] = placeNow(k, mine, moved, inserted, anew)
    if (to !== null) placed.set(to, record)
    else if (from !== null) homeless.set(from, record)
  }
  write(book, new Map([[sheet, placed]]))
  rehome(book, sheet, [...mine, ...inserted], homeless)
}

interface Typed {
  k: CellKey
  record: CellRecord
  /** The moves that the other device had made by then. */
  moved: LoggedMove[]
}

/** What the other device typed between its moves, as far as it still stands there. */
function typedThere(sheet: Sheet, theirs: readonly LoggedMove[], chain: Arrived): Typed[] {
  const found: (Typed & { clock: number })[] = []
  const { _map: cells } = sheet.cells
  for (const [k, last] of cells) {
    for (let item: Y.Item | null = last; item; item = item.left) {
      if (!chain.isNew(item) || !(item.content instanceof Y.ContentAny)) continue
      const { client, clock } = item.id
      item.content.arr.forEach((record: CellRecord, i) => {
        const write = { client, clock: clock + i }
        const later = theirs.findIndex(({ by, from }) => by === client && from > write.clock)
        const moved = netMoves(later < 0 ? theirs : theirs.slice(0, later))
        // What a move brought along was there before, unless it fills rows that the move itself brought back.
        if (wroteAt(theirs, write as Y.ID) && traceAll(moved, k) !== null) return
        const end = later < 0 ? k : followAll(netMoves(theirs.slice(later)), k)
        const stands = end !== null && contentOf<CellRecord>(chain.newest(cells.get(end)))
        if (stands && (record.f ? stands.f : sameValue(stands, record))) {
          found.push({ k, record, moved, clock: write.clock })
        }
      })
    }
  }
  return found.sort((a, b) => a.clock - b.clock)
}

/** Where a cell of the other side stood before all moves, if it did, and where it stands after they are settled. */
function placeNow(
  k: CellKey,
  mine: readonly Move[],
  theirs: readonly LoggedMove[],
  inserted: readonly Move[],
  anew: ReadonlyMap<LoggedMove, Move>,
): [CellKey | null, CellKey | null] {
  let at: CellKey = k
  for (let i = theirs.length - 1; i >= 0; i--) {
    const before = backward(theirs[i], at)
    if (before !== null) {
      at = before
      continue
    }
    // In a row or column that this move inserted: the same place in the one inserted here.
    const move = theirs[i]
    const again = anew.get(move)
    if (move.kind !== 'shift' || again?.kind !== 'shift') return [null, null]
    const [r, c] = unkey(at)
    const offset = (move.axis === 'rows' ? r : c) - move.at
    const row = move.axis === 'rows' ? again.at + offset : r
    const col = move.axis === 'cols' ? again.at + offset : c
    return [null, followAll(inserted.slice(inserted.indexOf(again) + 1), `${row},${col}`)]
  }
  const own = followAll(mine, at)
  return [at, own && followAll(inserted, own)]
}

function write(book: Workbook, writes: Writes): void {
  book.ydoc.transact(() => {
    for (const [{ cells }, records] of writes) {
      for (const [k, record] of records) {
        if (!record) {
          if (cells.has(k)) cells.delete(k)
        } else if (!sameValue(cells.get(k), record)) {
          cells.set(k, record)
        }
      }
    }
  }, MERGE)
}
