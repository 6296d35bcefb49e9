// Moves: where cells went when rows or columns came or went or were sorted, kept for undo and for other devices.

import * as Y from 'yjs'
import { key, unkey } from '../address'
import { sameValue } from '../plain'
import { type CellKey, type CellRange, type CellRecord, MAX_ROWS } from '../records'
import { orderFormula, shiftFormula } from '../references'
import { type Shift, shiftIndex } from '../shift'
import type { Sheet } from '../workbook'
import type { Birth } from './births'
import { sessionWrites } from './sessionWrites'

export type Move =
  | ({
      kind: 'shift'
      /**
       * Inserted rows or columns that had been deleted, and come in again with what somebody else wrote in them
       * meanwhile: where they had been.
       */
      home?: readonly number[]
    } & Shift)
  /** Rows of a block in a new order: at place i now stands the row that stood at place `order[i]`, none where that is missing. */
  | { kind: 'order'; range: CellRange; order: readonly number[] }

/** Null when the cell is gone. */
export function forward(move: Move, k: CellKey): CellKey | null {
  const [r, c] = unkey(k)
  if (move.kind === 'shift') return shifted(move, r, c)
  const { range, order } = move
  if (!within(move, r, c)) return k
  const place = placesOf(order).get(r - range.top)
  return place === undefined ? null : key(range.top + place, c)
}

/** Where the cell came from; null when it is new. */
export function backward(move: Move, k: CellKey): CellKey | null {
  const [r, c] = unkey(k)
  if (move.kind === 'shift') return shifted({ ...move, count: -move.count }, r, c)
  const { range, order } = move
  if (!within(move, r, c)) return k
  const from = order[r - range.top]
  return from === undefined ? null : key(range.top + from, c)
}

function shifted(shift: Shift, r: number, c: number): CellKey | null {
  const i = shiftIndex(shift.axis === 'rows' ? r : c, shift)
  if (i === null) return null
  return shift.axis === 'rows' ? key(i, c) : key(r, i)
}

function within({ range }: { range: CellRange }, r: number, c: number): boolean {
  return r >= range.top && r <= range.bottom && c >= range.left && c <= range.right
}

/** Whether the move writes the cell at this key anew. */
export function touches(move: Move, k: CellKey): boolean {
  const [r, c] = unkey(k)
  return move.kind === 'shift' ? (move.axis === 'rows' ? r : c) >= move.at : within(move, r, c)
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

/** A move that moves nothing: it only marks writes, by its entry in the log. */
export const NO_MOVE = { kind: 'shift', axis: 'rows', at: MAX_ROWS, count: 0 } satisfies Move

const isIdle = (move: Move) => move.kind === 'shift' && !move.count

/** The moves without those that were taken back at once: a row deleted and restored never went. */
export function netMoves<M extends Move>(moves: readonly M[]): M[] {
  const net: M[] = []
  for (const move of moves) {
    if (isIdle(move)) continue
    const last = net.at(-1)
    const undone = last?.kind === 'shift' && move.kind === 'shift' && last.axis === move.axis
    const isSame = undone && last.at === move.at && sameValue(last.lines, move.lines)
    if (isSame && last.count === -move.count) net.pop()
    else net.push(move)
  }
  return net
}

/** What a record's formula says after moves that it did not take part in, on the sheet that changed or another. */
export function carried(
  record: CellRecord | null,
  moves: readonly Move[],
  sheet: Sheet,
  on: Sheet,
  from: CellKey,
): CellRecord | null {
  if (!record?.f) return record
  let { f } = record
  let at: CellKey | null = from
  for (const move of moves) {
    if (move.kind === 'shift') {
      f = shiftFormula(f, sheet.name, on === sheet, move)
    } else if (on === sheet && at !== null) {
      const next = forward(move, at)
      if (next !== null) f = orderFormula(f, sheet.name, move.range, unkey(at)[0], unkey(next)[0])
    }
    if (on === sheet && at !== null) at = forward(move, at)
  }
  return f === record.f ? record : { ...record, f }
}

export function inverse(move: Move): Move {
  if (move.kind === 'shift') return { ...move, count: -move.count }
  const back: number[] = []
  move.order.forEach((from, to) => {
    if (from !== undefined) back[from] = to
  })
  return { ...move, order: back }
}

/** How a step put all cells of a sheet into a new map. */
export interface Renewal {
  map: string
  /** The maps whose cells it took over. */
  of: string[]
  /** The state vector of its device: what that wrote, the new map holds or has dropped on purpose. */
  knew: Uint8Array
  /** Those of them that gave way to its cells without their writer knowing of these: he brings them again. */
  lacks?: Birth[]
}

/** A move as other devices read it: who made it, and which of that device's changes belong to it. */
export type LoggedMove = Move & {
  by: number
  from: number
  to: number
  /** By device, the clock below which its cells have been put right for the moves so far. */
  seen?: Record<number, number>
  renewal?: Renewal
  /** No user made it: it puts right what had crossed. */
  isMerge?: true
}

/** The origin of what is put right: no step of anyone's, so it is never undone. */
export const MERGE = 'merge'

/**
 * How many moves of a sheet the document remembers, and how many rows their orders may hold together. The latest
 * order stays whatever its length.
 */
export const LOG_LENGTH = 20
const LOG_ROWS = 150_000

/** The latest moves by sheet, see `logName`: beside the workbook's own maps, so that undo leaves it alone. */
export function moveLog(doc: Y.Doc): Y.Map<LoggedMove[]> {
  return doc.getMap('moves')
}

/** How far the changes of this device are counted. */
export function ownClock(doc: Y.Doc): number {
  return Y.getState(doc.store, doc.clientID)
}

/** The name of a map of cells, the same on every device. */
export const mapName = ({ id }: Y.Item) => `${id.client} ${id.clock}`

const cellsItem = (doc: Y.Doc, sheetId: string) =>
  doc.getMap<Y.Map<unknown>>('sheets').get(sheetId)?._map.get('cells') ?? null

/**
 * Under which name the log has the moves of a sheet while its cells stand in this map. Each renewed map has a log of its
 * own, which goes on from the one before: two devices that renew the cells at once both leave theirs.
 */
export function logName(doc: Y.Doc, sheetId: string, map = cellsItem(doc, sheetId)): string {
  const own = map && `${sheetId} ${mapName(map)}`
  return own && moveLog(doc)._map.has(own) ? own : sheetId
}

export const movesOf = (doc: Y.Doc, sheetId: string): readonly LoggedMove[] =>
  moveLog(doc).get(logName(doc, sheetId)) ?? []

/** The move alone: one from the log has more. */
const plainMove = (move: Move): Move => {
  if (move.kind === 'order') return { kind: 'order', range: move.range, order: move.order }
  const { axis, at, count, lines, home } = move
  return { kind: 'shift', axis, at, count, ...(lines && { lines }), ...(home && { home }) }
}

export interface MoveNotes extends Pick<LoggedMove, 'seen'> {
  /** The moves before it, where they are others than those in the log. */
  earlier?: readonly LoggedMove[]
  /** A map whose cells the step took over beside those of the one before. */
  alsoOf?: Y.Item
  /** The state vector of what went into a new map, where that is less than the document holds. */
  knew?: Uint8Array
}

/** Writes a move down, which began to write at the clock `from`. */
export function logMove(
  doc: Y.Doc,
  sheetId: string,
  move: Move,
  from: number,
  { seen, earlier, alsoOf, knew = Y.encodeStateVector(doc) }: MoveNotes = {},
): void {
  const log = moveLog(doc)
  const map = cellsItem(doc, sheetId)
  const isNew = ({ id }: Y.Item) => id.client === doc.clientID && id.clock >= from
  let replaced: Y.Item | null = null
  if (map && isNew(map)) for (replaced = map; replaced && isNew(replaced); ) replaced = replaced.left
  const name = replaced ? `${sheetId} ${mapName(map!)}` : logName(doc, sheetId)
  const before = logName(doc, sheetId, replaced ?? map)
  const of = [replaced, alsoOf].filter(each => !!each).map(mapName)
  const { list: lacks } = sessionWrites(doc).strays
  const renewal = replaced && { map: mapName(map!), of, knew, ...(lacks.length && { lacks: [...lacks] }) }
  const logged: LoggedMove = { ...plainMove(move), by: doc.clientID, from, to: ownClock(doc) }
  if (seen) logged.seen = seen
  if (renewal) logged.renewal = renewal
  if (doc._transaction?.origin === MERGE) logged.isMerge = true
  const moves = [...(log.get(name) ?? earlier ?? log.get(before) ?? []), logged]
  if (before !== name && log.has(before)) log.delete(before)
  let rows = 0
  const latest = moves.findLastIndex(each => each.renewal)
  const kept = moves.filter((_, i) => i >= moves.length - LOG_LENGTH || i === latest).toReversed()
  const rowsOf = (each: Move) => (each.kind === 'order' ? each.order.length : 0)
  const most = Math.max(LOG_ROWS, kept.map(rowsOf).find(Boolean) ?? 0)
  const end = kept.findIndex(each => (rows += rowsOf(each)) > most)
  // Without its mark, a device that knows a move would take it for one that this device has never seen.
  const markOf = ({ by, from, to, renewal }: LoggedMove) => ({
    ...NO_MOVE,
    by,
    from,
    to,
    ...(renewal && { renewal }),
  })
  log.set(name, kept.map((each, i) => (end < 0 || i < end ? each : markOf(each))).toReversed())
}

const SEEN_HERE = Symbol('seenHere')

/** Writes down a move by which this window's own cells stay, and those of others come in beside them, as `seen` says. */
export function movingOthers(doc: Y.Doc, seen: Move, origin: unknown, change: () => void): void {
  doc.transact(({ meta }) => {
    meta.set(SEEN_HERE, seen)
    change()
  }, origin)
}

/** What the running transaction, of `movingOthers`, is for this window. */
export const seenHere = (doc: Y.Doc): Move | undefined => doc._transaction?.meta.get(SEEN_HERE)

/** Whether the user of this window made the moves of a transaction. */
export const isMovedHere = ({ local, meta }: Y.Transaction): boolean => local && !meta.has(SEEN_HERE)

/** Tells of every move that is written down from now on, as this window sees it. Returns how to stop. */
export function onMove(
  doc: Y.Doc,
  listener: (sheetId: string, move: LoggedMove, transaction: Y.Transaction) => void,
): () => void {
  const log = moveLog(doc)
  const nameOf = ({ by, from, to }: LoggedMove) => `${by} ${from} ${to}`
  const known = new Set([...log.values()].flat().map(nameOf))
  const observer = ({ keysChanged }: Y.YMapEvent<LoggedMove[]>, transaction: Y.Transaction) => {
    for (const name of keysChanged) {
      const [id] = name.split(' ')
      for (const move of log.get(name) ?? []) {
        if (known.has(nameOf(move))) continue
        known.add(nameOf(move))
        if (!isIdle(move)) listener(id, { ...move, ...transaction.meta.get(SEEN_HERE) }, transaction)
      }
    }
  }
  log.observe(observer)
  return () => log.unobserve(observer)
}

/** For a sheet that is no more. */
export function forgetMoves(doc: Y.Doc, sheetId: string): void {
  const log = moveLog(doc)
  for (const name of [...log.keys()]) if (name.split(' ')[0] === sheetId) log.delete(name)
}
