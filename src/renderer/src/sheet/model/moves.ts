// Moves: where cells went when rows or columns came or went or were sorted, kept for undo and for other devices.

import * as Y from 'yjs'
import { key, unkey } from './address'
import { sameValue } from './plain'
import { type CellKey, type CellRange, type CellRecord, MAX_ROWS } from './records'
import { orderFormula, shiftFormula } from './references'
import { type Shift, shiftIndex } from './shift'
import type { Sheet } from './workbook'

export type Move =
  | ({ kind: 'shift' } & Shift)
  /** Rows of a block in a new order: at place i now stands the row that stood at place `order[i]`. */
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
    map = new Map(order.map((from, to) => [from, to]))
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
export const NO_MOVE: Move = { kind: 'shift', axis: 'rows', at: MAX_ROWS, count: 0 }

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
    back[from] = to
  })
  return { ...move, order: back }
}

/** A move as other devices read it: who made it, and which of that device's changes belong to it. */
export type LoggedMove = Move & {
  by: number
  from: number
  to: number
  /** By device, the clock below which its cells have been put right for the moves so far. */
  seen?: Record<number, number>
}

/**
 * How many moves of a sheet the document remembers, and how many rows their orders may hold together. The latest
 * order stays whatever its length.
 */
export const LOG_LENGTH = 20
const LOG_ROWS = 200_000

/** The latest moves by sheet id: beside the workbook's own maps, so that undo leaves it alone. */
export function moveLog(doc: Y.Doc): Y.Map<LoggedMove[]> {
  return doc.getMap('moves')
}

/** How far the changes of this device are counted. */
export function ownClock(doc: Y.Doc): number {
  return Y.getState(doc.store, doc.clientID)
}

export function logMove(
  doc: Y.Doc,
  sheetId: string,
  move: Move & Pick<LoggedMove, 'seen'>,
  from: number,
): void {
  const log = moveLog(doc)
  const moves = [...(log.get(sheetId) ?? []), { ...move, by: doc.clientID, from, to: ownClock(doc) }]
  let rows = 0
  const kept = moves.slice(-LOG_LENGTH).toReversed()
  const rowsOf = (each: Move) => (each.kind === 'order' ? each.order.length : 0)
  const most = Math.max(LOG_ROWS, kept.map(rowsOf).find(Boolean) ?? 0)
  const end = kept.findIndex(each => (rows += rowsOf(each)) > most)
  // Without its mark, a device that knows a move would take it for one that this device has never seen.
  const markOf = ({ by, from, to }: LoggedMove) => ({ ...NO_MOVE, by, from, to })
  log.set(sheetId, kept.map((each, i) => (end < 0 || i < end ? each : markOf(each))).toReversed())
}

/** Tells of every move that is written down from now on, this window's and others'. Returns how to stop. */
export function onMove(
  doc: Y.Doc,
  listener: (sheetId: string, move: LoggedMove, transaction: Y.Transaction) => void,
): () => void {
  const log = moveLog(doc)
  const nameOf = ({ by, from, to }: LoggedMove) => `${by} ${from} ${to}`
  const known = new Set([...log.values()].flat().map(nameOf))
  const observer = ({ keysChanged }: Y.YMapEvent<LoggedMove[]>, transaction: Y.Transaction) => {
    for (const id of keysChanged) {
      for (const move of log.get(id) ?? []) {
        if (known.has(nameOf(move))) continue
        known.add(nameOf(move))
        if (!isIdle(move)) listener(id, move, transaction)
      }
    }
  }
  log.observe(observer)
  return () => log.unobserve(observer)
}

/** For a sheet that is no more. */
export function forgetMoves(doc: Y.Doc, sheetId: string): void {
  const log = moveLog(doc)
  if (log.has(sheetId)) log.delete(sheetId)
}
