// Moves: where cells went when rows or columns came or went or were sorted, kept for undo and for other devices.

import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync/delivery'
import { key, unkey } from '../address'
import { type CellKey, type CellRange, MAX_ROWS } from '../records'
import { type Axis, type Shift, shiftIn, shiftKey } from '../shift'
import { type Birth, fallenIn } from './births'

/** An entry of a sheet's map that comes back with a deletion of somebody else (`undo/crossing.ts`). */
export interface Owed {
  part: string
  k: string
  value: unknown
  gone: { axis: Axis; deletion: string; nth: number }
}

export type ShiftMove = { kind: 'shift'; owed?: readonly Owed[] } & Shift

/** Rows of a block in a new order: at place i now stands the row that stood at place `order[i]`, none where that is missing. */
export interface OrderMove {
  kind: 'order'
  range: CellRange
  order: readonly number[]
  /**
   * Deletions whose rows change places too, as they are made before the order and as behind it, and the columns of the block
   * while all are there (`goneRows.ts`).
   */
  gone?: { before: readonly Shift[]; after: readonly Shift[]; left: number; right: number }
}

export type Move = ShiftMove | OrderMove

export const isOfRows = (move: Move): boolean => move.kind === 'order' || move.axis === 'rows'

/** Null when the cell is gone. */
export function forward(move: Move, k: CellKey): CellKey | null {
  const [r, c] = unkey(k)
  if (move.kind === 'shift') return shiftKey(k, move)
  if (!within(move, r, c)) return k
  const place = placeIn(move, r)
  return place === undefined ? null : key(place, c)
}

/** The row to which an order brings a row of its block; undefined for one that is gone or stands beside it. */
export function placeIn({ range, order }: OrderMove, row: number): number | undefined {
  const place = placesOf(order).get(row - range.top)
  return place === undefined ? undefined : range.top + place
}

/** Where the cell came from; null when it is new. */
export function backward(move: Move, k: CellKey): CellKey | null {
  const [r, c] = unkey(k)
  if (move.kind === 'shift') return shiftKey(k, { ...move, count: -move.count })
  const { range, order } = move
  if (!within(move, r, c)) return k
  const from = order[r - range.top]
  return from === undefined ? null : key(range.top + from, c)
}

function within({ range }: { range: CellRange }, r: number, c: number): boolean {
  return r >= range.top && r <= range.bottom && c >= range.left && c <= range.right
}

/** Whether the move writes the cell at this key anew. */
export function touches(move: Move, k: CellKey): boolean {
  const [r, c] = unkey(k)
  return move.kind === 'shift' ? (move.axis === 'rows' ? r : c) >= shiftIn(move, c, c).at : within(move, r, c)
}

const places = new WeakMap<readonly number[], Map<number, number>>()
function placesOf(order: readonly number[]): Map<number, number> {
  let map = places.get(order)
  if (!map) {
    map = new Map()
    for (let to = 0; to < order.length; to++) if (order[to] !== undefined) map.set(order[to], to)
    places.set(order, map)
  }
  return map
}

/** Through several moves, one after the other. */
export function followAll(moves: readonly Move[], k: CellKey): CellKey | null {
  let at: CellKey | null = k
  for (const move of moves) if (at !== null) at = forward(move, at)
  return at
}

export function traceAll(moves: readonly Move[], k: CellKey): CellKey | null {
  let at: CellKey | null = k
  for (const move of moves.toReversed()) if (at !== null) at = backward(move, at)
  return at
}

/** Where a cell stood before the moves; otherwise the one that brought its row or column. */
export function traced(moves: readonly Move[], k: CellKey): { at: CellKey } | { by: Move } {
  let at = k
  for (const move of moves.toReversed()) {
    const from = backward(move, at)
    if (from === null) return { by: move }
    at = from
  }
  return { at }
}

/** A move that moves nothing: it only marks writes, by its entry in the log. */
export const NO_MOVE = { kind: 'shift', axis: 'rows', at: MAX_ROWS, count: 0 } satisfies Move

export const isIdle = (move: Move): boolean => move.kind === 'shift' && !move.count

export function inverse<M extends Move>(move: M): M
export function inverse(move: Move): Move {
  if (move.kind === 'shift') return { ...move, count: -move.count }
  const { gone } = move
  const back: number[] = []
  move.order.forEach((from, to) => {
    if (from !== undefined) back[from] = to
  })
  return { ...move, order: back, ...(gone && { gone: { ...gone, before: gone.after, after: gone.before } }) }
}

/** Writes of one device, from one clock to another. */
interface WriteRange {
  by: number
  from: number
  to: number
}

/** A move as other devices read it: who made it, and which of that device's changes belong to it. */
export type LoggedMove = Move &
  WriteRange & {
    /** The writes of moves for which this one stands since two copies became one. */
    earlier?: WriteRange[]
    /**
     * Entries that had given way without their writers having seen why: in a map of cells that it replaced, or where two copies
     * became one.
     */
    lacks?: Birth[]
    /** Entries that went on purpose where two copies became one, though others who had not seen them wrote in their places. */
    drops?: Birth[]
    /** When it was made, in milliseconds. */
    time?: number
    /** How the cells were moved is not known any more. */
    isCut?: boolean
    /** Nothing was moved on this sheet before. */
    isFirst?: boolean
  }

/** What tells a logged move from all others. Of those that a merge writes down, `from` alone may be that of a later one. */
export const nameOfMove = ({ by, from, to }: LoggedMove): string => `${by} ${from} ${to}`

/** The write that has told of a move: whoever has heard of that knows the move. */
export const toldBy = ({ by, to }: LoggedMove): Birth => ({ client: by, clock: to })

/** The origin of what is put right: no step of anyone's, so it is never undone. */
export const MERGE = 'merge'

/**
 * How many moves of a sheet the document remembers: what an office moves in the hour that somebody is away. The log is written
 * anew with each of them, so the rows in their orders are counted too; the latest order stays whatever its length.
 */
export const LOG_LENGTH = 200
const LOG_ROWS = 20_000
/** So many are remembered in long lists too. */
const LATEST = 20
const LATEST_ROWS = 150_000

/** The latest moves by sheet: beside the workbook's own maps, so that undo leaves it alone. */
export function moveLog(doc: Y.Doc): Y.Map<LoggedMove[]> {
  return doc.getMap('moves')
}

/** How far the changes of this device are counted. */
export function ownClock(doc: Y.Doc): number {
  return Y.getState(doc.store, doc.clientID)
}

/** Earlier versions gave each new map of cells a log of its own. */
const olderName = (sheetId: string, { id }: Y.Item) => `${sheetId} ${id.client} ${id.clock}`

/** Where the log may stand that goes with a map of cells: the first of these that holds one. */
export const logEntries = (doc: Y.Doc, sheetId: string, map: Y.Item): (Y.Item | undefined)[] =>
  [olderName(sheetId, map), sheetId].map(name => moveLog(doc)._map.get(name))

export function movesOf(doc: Y.Doc, sheetId: string): readonly LoggedMove[] {
  const map = doc.getMap<Y.Map<unknown>>('sheets').get(sheetId)?._map.get('cells')
  return (map && moveLog(doc).get(olderName(sheetId, map))) ?? moveLog(doc).get(sheetId) ?? []
}

/**
 * Those that the running transaction has written down. A merge writes moves of this device down anew, by later clocks: they
 * are told by `tellMoves`.
 */
export function movesInWork(doc: Y.Doc, sheetId: string): LoggedMove[] {
  const start = doc._transaction?.beforeState.get(doc.clientID) ?? 0
  return movesOf(doc, sheetId).filter(({ by, to }) => by === doc.clientID && to >= start)
}

/**
 * All moves that either side has logged, on any sheet. To be asked in `afterTransaction`: later the document has forgotten what
 * a change replaced.
 */
export function allMoves(doc: Y.Doc): LoggedMove[] {
  const moves: LoggedMove[] = []
  for (const last of moveLog(doc)._map.values())
    for (let at: Y.Item | null = last; at; at = at.left)
      if (at.content instanceof Y.ContentAny) moves.push(...(at.content.arr.at(-1) as LoggedMove[]))
  return moves
}

/** Whether a logged move has made this write. */
export const isMoving = (moves: readonly LoggedMove[], { client, clock }: Birth): boolean =>
  moves.some(move =>
    [move, ...(move.earlier ?? [])].some(({ by, from, to }) => client === by && clock >= from && clock < to),
  )

/** The move alone: one from the log has more. */
const plainMove = (move: Move): Move => {
  if (move.kind === 'order') {
    const { range, order, gone } = move
    return { kind: 'order', range, order, ...(gone && { gone }) }
  }
  const { axis, at, count, lines, deletion, nth, ahead, unheard, sorted, beside, owed } = move
  return {
    ...{ kind: 'shift', axis, at, count },
    ...(lines && { lines }),
    ...(deletion && { deletion }),
    ...(nth && { nth }),
    ...(ahead && { ahead }),
    ...(unheard && { unheard }),
    ...(sorted && { sorted }),
    ...(beside && { beside }),
    ...(owed && { owed }),
  }
}

/** Writes a move down, which began to write at the clock `from`. */
export function logMove(doc: Y.Doc, sheetId: string, move: Move, from: number): void {
  const logged: LoggedMove = {
    ...plainMove(move),
    ...{ by: doc.clientID, from, to: ownClock(doc), time: Date.now() },
  }
  const lacks = fallenIn(doc)
  if (lacks) logged.lacks = lacks
  writeMoves(doc, sheetId, [...movesOf(doc, sheetId), logged])
}

/** Whether a log holds all that was ever moved on its sheet. Earlier versions kept 20 moves, and did not mark the first. */
export const isFromStart = (moves: readonly LoggedMove[]): boolean => moves.length < 20 || !!moves[0].isFirst

/** What was moved between two states of a sheet, as their logs tell it; null where they do not reach back far enough. */
export function movedSince(before: readonly LoggedMove[], now: readonly LoggedMove[]): LoggedMove[] | null {
  const had = new Set(before.map(nameOfMove))
  const known = now.findLastIndex(move => had.has(nameOfMove(move)))
  const moves = now.slice(known + 1)
  const isWhole = known >= 0 || (isFromStart(now) && isFromStart(before))
  return isWhole && !moves.some(({ isCut }) => isCut) ? moves : null
}

export function writeMoves(doc: Y.Doc, sheetId: string, all: readonly LoggedMove[]): void {
  const isWhole = isFromStart(all)
  // Moves that a merge writes down again come with the marks that they had.
  const moves = all.map((move, i) => {
    const isFirst = isWhole && !i
    return isFirst === !!move.isFirst ? move : { ...move, isFirst }
  })
  let rows = 0
  const kept = moves.slice(-LOG_LENGTH).toReversed()
  const goneIn = ({ gone }: OrderMove) => gone?.after.reduce((sum, { count }) => sum - 2 * count, 0) ?? 0
  const rowsOf = (each: Move) => (each.kind === 'order' ? each.order.length + goneIn(each) : 0)
  const most = Math.max(LATEST_ROWS, kept.map(rowsOf).find(Boolean) ?? 0)
  const end = kept.findIndex((each, i) => (rows += rowsOf(each)) > (i < LATEST ? most : LOG_ROWS))
  // Without its mark, a device that knows a move would take it for one that this device has never seen.
  const markOf = ({ by, from, to, earlier, lacks, drops }: LoggedMove): LoggedMove => ({
    ...NO_MOVE,
    by,
    from,
    to,
    ...(earlier && { earlier }),
    ...(lacks && { lacks }),
    ...(drops && { drops }),
    isCut: true,
  })
  const list = kept.map((each, i) => (end < 0 || i < end ? each : markOf(each))).toReversed()
  forgetMoves(doc, sheetId, name => name !== sheetId)
  moveLog(doc).set(sheetId, list)
}

const SEEN_HERE = Symbol('seenHere')

/** Writes down a move by which this window's own cells stay, and those of others come in beside them, as `seen` says. */
export function movingOthers(doc: Y.Doc, seen: Move, origin: unknown, change: () => void): void {
  doc.transact(({ meta }) => {
    meta.set(SEEN_HERE, seen)
    change()
  }, origin)
}

/** Writes down a move that is one for others alone: in this window all stands where it belongs. */
export const logForOthers = (doc: Y.Doc, sheetId: string, move: Move): void =>
  movingOthers(doc, NO_MOVE, MERGE, () => logMove(doc, sheetId, move, ownClock(doc)))

/** What the running transaction, of `movingOthers`, is for this window. */
export const seenHere = (doc: Y.Doc): Move | undefined => doc._transaction?.meta.get(SEEN_HERE)

/** Whether the user of this window made the moves of a transaction. */
export const isMovedHere = ({ local, meta }: Y.Transaction): boolean => local && !meta.has(SEEN_HERE)

interface MoveWatcher {
  tell: (sheetId: string, move: Move, transaction: Y.Transaction) => void
  known: Set<string>
}

const watchers = new WeakMap<Y.Doc, Set<MoveWatcher>>()

/**
 * Tells of every move that is written down from now on, as this window sees it. Returns how to stop. Where two copies become
 * one, the log leads from the server's to what stands: what that moves here, `tellMoves` says.
 */
export function onMove(doc: Y.Doc, tell: MoveWatcher['tell']): () => void {
  const log = moveLog(doc)
  const known = new Set([...log.values()].flat().map(nameOfMove))
  const observer = ({ keysChanged }: Y.YMapEvent<LoggedMove[]>, transaction: Y.Transaction) => {
    const isJoining = !!deliveryOf(transaction)?.stateVector
    for (const name of keysChanged) {
      const [id] = name.split(' ')
      for (const move of log.get(name) ?? []) {
        if (known.has(nameOfMove(move))) continue
        known.add(nameOfMove(move))
        const seen: Move = { ...move, ...transaction.meta.get(SEEN_HERE) }
        if (!isIdle(seen) && !isJoining) tell(id, seen, transaction)
      }
    }
  }
  const watcher = { tell, known }
  const all = watchers.get(doc) ?? new Set()
  watchers.set(doc, all.add(watcher))
  log.observe(observer)
  return () => {
    all.delete(watcher)
    log.unobserve(observer)
  }
}

/** Tells what was moved in this window when its copy of a sheet and the server's became one. */
export function tellMoves(
  doc: Y.Doc,
  sheetId: string,
  moves: readonly Move[],
  transaction: Y.Transaction,
): void {
  for (const { tell, known } of [...(watchers.get(doc) ?? [])]) {
    for (const move of movesOf(doc, sheetId)) known.add(nameOfMove(move))
    for (const move of moves) if (!isIdle(move)) tell(sheetId, move, transaction)
  }
}

/** For a sheet that is no more. */
export function forgetMoves(doc: Y.Doc, sheetId: string, isOver = (_name: string) => true): void {
  const log = moveLog(doc)
  for (const name of [...log.keys()]) if (name.split(' ')[0] === sheetId && isOver(name)) log.delete(name)
}
