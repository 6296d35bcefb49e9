// Settling: cells that were written while their rows or columns moved on another device are put where they belong.

import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync/delivery'
import { key, unkey } from '../address'
import { sameValue } from '../plain'
import { shiftCells, shiftLines } from '../positions'
import type { CellKey, CellRecord } from '../records'
import { rewriteRefs } from '../references'
import { placeAfter, type Shift, scattered } from '../shift'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, BirthList, Births } from './births'
import { settleOwn } from './contested'
import {
  backward,
  carried,
  followAll,
  forward,
  type LoggedMove,
  MERGE,
  type Move,
  netMoves,
  ownClock,
  touches,
  traceAll,
} from './moves'
import { announceReturned } from './returned'
import { sessionWrites } from './sessionWrites'

export type Writes = Map<Sheet, Map<CellKey, CellRecord | null>>

export type Homeless = Map<CellKey, CellRecord>

/** The moves after the last one that the other list knows too. */
export function since(list: readonly LoggedMove[], other: readonly LoggedMove[]): LoggedMove[] {
  const known = list.findLastIndex(move => other.some(({ by, from }) => by === move.by && from === move.from))
  return list.slice(known + 1)
}

/** By what an item holds now: one item may carry several writes of its key, one after the other. */
export const belongsTo = (moves: readonly LoggedMove[], { lastId }: Y.Item) => wroteAt(moves, lastId)

export const wroteAt = (moves: readonly LoggedMove[], { client, clock }: Y.ID) =>
  moves.some(({ by, from, to }) => client === by && clock >= from && clock < to)

/** What the sender left at a key: nothing when a later move of its own took the cell away. */
export function standing(
  chain: Arrival,
  moves: readonly LoggedMove[],
  item: Y.Item | null,
  k: CellKey,
  onSheet: boolean,
): CellRecord | null {
  const last = onSheet && item ? moves.findLast(move => touches(move, k)) : undefined
  return last && item!.id.client === last.by && item!.lastId.clock < last.from ? null : chain.content(item)
}

/** Cells that the sender of the moves did not know go where the moves take them. */
export function unseenCells(
  book: Workbook,
  sheet: Sheet,
  moves: readonly LoggedMove[],
  chain: Arrival,
  sheets = book.sheets(),
) {
  const writes: Writes = new Map()
  const homeless: Homeless = new Map()
  const net = netMoves(moves)
  const { strays } = sessionWrites(book.ydoc)
  const delivery = deliveryOf(chain.change)
  const { clientID } = book.ydoc
  // Each carries what he wrote himself, or it would come twice; whoever has just joined may find that its writer has left.
  const isOwn = ({ client }: Birth) => client === clientID || !delivery || !!delivery.stateVector
  for (const on of sheets) {
    const births = new Births(book.ydoc, on.id, chain.change)
    const vacated = new Map<CellKey, CellRecord | null>()
    const placed = new Map<CellKey, CellRecord | null>()
    on.cells._map.forEach((item, k) => {
      const here = chain.before(item)
      const theirs = chain.newest(item)
      if (!here) {
        // Typed and taken back here: that emptied cell would win over the one that was moved there.
        const lost = theirs?.deleted && theirs.right ? standing(chain, moves, theirs, k, on === sheet) : null
        if (lost) vacated.set(k, lost)
        return
      }
      const isSeen =
        on === sheet && moves.some(({ seen }) => here.lastId.clock < (seen?.[here.id.client] ?? 0))
      if (isSeen || chain.knew(here, theirs) || !isOwn(births.find(here.lastId))) return
      const to = on === sheet ? followAll(net, k) : k
      if (to !== k) vacated.set(k, standing(chain, moves, theirs, k, on === sheet))
      if (theirs && vacated.get(k)) stems.set(vacated.get(k)!, theirs.lastId)
      const record = chain.content(here)
      if (to === null && record) homeless.set(k, record)
      if (to === null) return
      const there = to === k ? theirs : chain.newest(on.cells._map.get(to))
      // What the other device typed there after its move stays.
      if (there && !belongsTo(moves, there)) return
      const own = carried(record, net, sheet, on, k)
      const other = there && chain.content(there)
      // Two changed this cell, and neither knew of the other.
      const isContested =
        own && other && to !== k && (strays.has(births.find(there.lastId)) || chain.isUnheard(births))
      placed.set(to, isContested ? settleOwn(book, on, to, here, own, other) : own)
    })
    writes.set(on, new Map([...vacated, ...placed]))
  }
  return { writes, homeless }
}

const gapOf = (shift: Shift, line: number) => (shift.count < 0 ? placeAfter(line, shift) : shift.at)

/**
 * What was typed in rows or columns while another device deleted them gets rows or columns of its own there. Answers
 * their insertions.
 */
export function rehome(book: Workbook, sheet: Sheet, moves: readonly Move[], cells: Homeless): Move[] {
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
    const gap = move.kind === 'shift' ? gapOf(move, lines[0]) : move.range.top + move.order.length
    const later = followAll([...moves.slice(i + 1), ...since], axis === 'rows' ? `${gap},0` : `0,${gap}`)
    const start = later === null ? gap : indexOf(later)
    const inserted: Move = { kind: 'shift', axis, at: start, count: lines.length, home: lines }
    const place = () => {
      if (!shiftCells(book, sheet, axis, start, lines.length)) return
      for (const [k, record] of lost) {
        const line = start + lines.indexOf(indexOf(k))
        const [r, c] = unkey(k)
        sheet.cells.set(axis === 'rows' ? `${line},${c}` : `${r},${line}`, record)
      }
    }
    book.ydoc.transact(() => book.moving(sheet, inserted, place), MERGE)
    since.push(inserted)
  }
  return since
}

export function takeBackCells(
  book: Workbook,
  sheets: readonly Sheet[],
  moved: Sheet,
  theirs: readonly LoggedMove[],
  chain: Arrival,
): void {
  const writes: Writes = new Map()
  for (const on of sheets) {
    const back = new Map<CellKey, CellRecord | null>()
    on.cells._map.forEach((item, k) => {
      const here = chain.before(item)
      const there = chain.newest(item)
      if (there ? on === moved || belongsTo(theirs, there) : here?.deleted) back.set(k, chain.content(here))
    })
    writes.set(on, back)
  }
  write(book, writes)
}

export interface Typed {
  k: CellKey
  record: CellRecord
  /** The moves that the other device had made by then. */
  moved: LoggedMove[]
  /** It only came back there by an undo, and takes no cell that stands here. */
  isBack?: boolean
}

/** The cells stand as they did here; the rest follows. */
export function settleMoves(
  book: Workbook,
  sheet: Sheet,
  mine: readonly LoggedMove[],
  theirs: readonly LoggedMove[],
  chain: Arrival,
  typed: readonly Typed[],
): void {
  takeBackRecords(book, theirs, chain)

  const inserted: Move[] = []
  const anew = new Map<LoggedMove, Move>()
  const net = netMoves(theirs)
  net.forEach((move, i) => {
    if (move.kind !== 'shift' || move.count < 0) return
    const { axis, at, count, lines } = move
    const placeHere = (line: number) => {
      const old = traceAll(net.slice(0, i), axis === 'rows' ? `${line},0` : `0,${line}`)
      const now = old && followAll([...mine, ...inserted], old)
      return now ? unkey(now)[axis === 'rows' ? 0 : 1] : line
    }
    const gaps = lines?.map((line, before) => placeHere(line - before)).sort((a, b) => a - b)
    const places = gaps?.map((gap, before) => gap + before)
    const shift = places ? scattered(axis, places, 1) : { axis, at: placeHere(at), count }
    const again: Move = { kind: 'shift', ...shift }
    book.ydoc.transact(() => shiftLines(book, sheet, shift), MERGE)
    inserted.push(again)
    anew.set(move, again)
  })

  const placed = new Map<CellKey, CellRecord | null>()
  const homeless: Homeless = new Map()
  for (const { k, record, moved, isBack } of typed) {
    const [from, to] = placeNow(k, mine, moved, inserted, anew)
    if (isBack && to !== null && sheet.cells.has(to)) continue
    const placeOf = (named: CellKey) => placeNow(named, mine, moved, inserted, anew)[1]
    const isShifted = [...mine, ...moved].every(move => move.kind === 'shift')
    if (to !== null) placed.set(to, isShifted ? withPlaces(record, sheet, placeOf) : record)
    else if (from !== null) homeless.set(from, record)
  }
  write(book, new Map([[sheet, placed]]))
  const standing = [...mine, ...inserted]
  standing.push(...rehome(book, sheet, standing, homeless))
  announceReturned(book, sheet, net, standing)
}

/** Tables, merged areas, row heights and the like stand again as before the other side's moves, like the cells. */
export function takeBackRecords(book: Workbook, theirs: readonly LoggedMove[], chain: Arrival): void {
  book.ydoc.transact(() => {
    for (const map of book.sheets().flatMap(recordMaps).concat(book.props)) {
      const entries = [...map._map].map(([k, item]) => ({
        k,
        here: chain.before(item),
        there: chain.newest(item),
      }))
      if (!entries.some(({ there }) => there && belongsTo(theirs, there))) continue
      for (const { k, here, there } of entries) {
        const was = chain.content<unknown>(here)
        if (there ? !belongsTo(theirs, there) : !here?.deleted) continue
        if (map.get(k) instanceof Y.AbstractType) continue
        if (was === null) map.delete(k)
        else if (!sameValue(map.get(k), was)) map.set(k, was)
      }
    }
  }, MERGE)
}

/** The sheet's fields, and its maps but for the cells. */
const recordMaps = (sheet: Sheet): Y.Map<unknown>[] =>
  [sheet.map, ...sheet.map.values()].filter(
    (map): map is Y.Map<unknown> => map instanceof Y.Map && map !== sheet.cells,
  )

/** A formula names the corners of its ranges on this sheet where they stand now, as far as they still do. */
function withPlaces(record: CellRecord, sheet: Sheet, placeOf: (k: CellKey) => CellKey | null): CellRecord {
  if (!record.f) return record
  const f = rewriteRefs(record.f, reference => {
    const { context = [], range } = reference
    if (context.length && context.join('!').toLowerCase() !== sheet.name.toLowerCase()) return reference
    const { top, left, bottom, right } = range
    const first = placeOf(key(top ?? 0, left ?? 0))
    const last = placeOf(key(bottom ?? top ?? 0, right ?? left ?? 0))
    if (first === null || last === null) return reference
    const [[r1, c1], [r2, c2]] = [unkey(first), unkey(last)]
    const bound = (was: number | null | undefined, now: number) => (typeof was === 'number' ? now : was)
    const bounds = {
      top: bound(top, r1),
      left: bound(left, c1),
      bottom: bound(bottom, r2),
      right: bound(right, c2),
    }
    return { ...reference, range: { ...range, ...bounds } as typeof range }
  })
  return { ...record, f }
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
    const there = move.axis === 'rows' ? r : c
    const here = again.lines?.[move.lines!.indexOf(there)] ?? again.at + there - move.at
    const row = move.axis === 'rows' ? here : r
    const col = move.axis === 'cols' ? here : c
    return [null, followAll(inserted.slice(inserted.indexOf(again) + 1), `${row},${col}`)]
  }
  const own = followAll(mine, at)
  return [at, own && followAll(inserted, own)]
}

const isContested = (item: Y.Item | undefined, chain?: Arrival) =>
  !!item && !!chain?.newest(item.left) && !chain.isNew(item)

/** Records of others that are put back where they stood, with the entries that had brought them. */
const stems = new WeakMap<CellRecord, Y.ID>()

/** Given an arrival, a cell that it wrote too is written even if it is right: the sender may be restoring its own. */
export function write(book: Workbook, writes: Writes, chain?: Arrival): void {
  const { ydoc } = book
  ydoc.transact(() => {
    for (const [{ id, cells }, records] of writes) {
      const from = ownClock(ydoc)
      const births = new Births(ydoc, id, chain?.change)
      const list = new BirthList()
      let isStemming = false
      for (const [k, record] of records) {
        if (!record) {
          if (cells.has(k)) cells.delete(k)
        } else if (!sameValue(cells.get(k), record) || isContested(cells._map.get(k), chain)) {
          const stem = stems.get(record)
          isStemming ||= !!stem
          list.add(births.find(stem ?? { client: ydoc.clientID, clock: ownClock(ydoc) }))
          cells.set(k, record)
        }
      }
      if (isStemming) list.write(ydoc, id, from)
    }
  }, MERGE)
}
