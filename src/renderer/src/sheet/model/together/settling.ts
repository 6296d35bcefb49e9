// Settling: what stands in a sheet when two copies of it have become one, and where the rest goes.

import * as Y from 'yjs'
import { unkey } from '../address'
import { shiftMerged } from '../positions'
import type { CellKey, CellRecord } from '../records'
import { placeAfter, type Shift } from '../shift'
import type { Sheet, Workbook } from '../workbook'
import { type Birth, BirthList, Births, forgetBirths, noteFallen } from './births'
import { fallenOf } from './lineage'
import { lineIn } from './lines'
import {
  followAll,
  forward,
  isMoving,
  type LoggedMove,
  logMove,
  MERGE,
  type Move,
  movesOf,
  NO_MOVE,
  ownClock,
  type ShiftMove,
} from './moves'
import type { Cells } from './renewal'
import { type Joined, noteJoined, wordIn } from './replaced'
import { writeLooks } from './returned'

/** What is to stand in a cell, and since when; without a birth it is new. */
export interface Placed {
  record: CellRecord
  birth: Birth | null
  /** It had been deleted, and comes back: it is new, but nobody's news. */
  isBack?: boolean
  /** It is still the word that it was. */
  was?: Birth
  /** It was put together out of these. */
  joined?: Joined
}

export type Writes = Map<CellKey, Placed | null>

export function writeCells({ ydoc }: Workbook, { id, cells }: Sheet, writes: Writes): void {
  if (!writes.size) return
  ydoc.transact(() => {
    const start = ownClock(ydoc)
    const list = new BirthList()
    const words: [number, Birth][] = []
    for (const [k, placed] of writes) {
      if (placed) {
        const { birth, isBack, joined, was = joined && wordIn(joined, placed.record) } = placed
        if (was && !birth) words.push([ownClock(ydoc), was])
        list.add(birth ?? { client: ydoc.clientID, clock: ownClock(ydoc), isBack })
        cells.set(k, placed.record)
      } else if (cells.has(k)) cells.delete(k)
    }
    if ([...writes.values()].some(placed => placed?.birth || placed?.isBack)) list.write(ydoc, id, start)
    writeLooks(ydoc, id, words)
  }, MERGE)
  for (const [k, placed] of writes)
    if (placed?.joined) noteJoined(ydoc, cells._map.get(k)!.lastId, placed.record, placed.joined)
}

/** All cells of a sheet, in a map of their own: of the old one nothing stays in the document. */
export function renewCells(
  { ydoc }: Workbook,
  { id, map }: Sheet,
  placed: ReadonlyMap<CellKey, Placed>,
): void {
  ydoc.transact(() => {
    const records = [...placed].map(([k, { record }]): [CellKey, CellRecord] => [k, record])
    const from = ownClock(ydoc)
    noteFallen(ydoc, fallenOf(map.get('cells') as Cells, new Births(ydoc, id), movesOf(ydoc, id)))
    const cells = map.set('cells', new Y.Map(records))
    const list = new BirthList()
    for (const [k, item] of cells._map) list.add(placed.get(k)!.birth ?? item.id)
    forgetBirths(ydoc, id)
    list.write(ydoc, id, cells._item!.id.clock + 1)
    logMove(ydoc, id, NO_MOVE, from)
  }, MERGE)
}

/**
 * Gives new rows or columns to cells whose own are gone: the moves say where those were. The records are as they are to stand.
 * Answers the insertions.
 */
export function rehome(
  book: Workbook,
  sheet: Sheet,
  moves: readonly Move[],
  cells: ReadonlyMap<CellKey, Placed>,
): Move[] {
  const byMove = new Map<number, [CellKey, Placed][]>()
  for (const [k, placed] of cells) {
    let at: CellKey = k
    const i = moves.findIndex(move => {
      const next = forward(move, at)
      at = next ?? at
      return next === null
    })
    byMove.set(i, [...(byMove.get(i) ?? []), [at, placed]])
  }
  const since: Move[] = []
  for (const [i, lost] of byMove) {
    const move = moves[i]
    const axis = move.kind === 'shift' ? move.axis : 'rows'
    const lines = [...new Set(lost.map(([k]) => lineIn(k, axis)))].sort((a, b) => a - b)
    const gap = move.kind === 'shift' ? gapOf(move, lines[0]) : move.range.top + move.order.length
    const at = followAll([...moves.slice(i + 1), ...since], axis === 'rows' ? `${gap},0` : `0,${gap}`)
    const start = at === null ? gap : lineIn(at, axis)
    const inserted: ShiftMove = { kind: 'shift', axis, at: start, count: lines.length }
    // Its place beside the list was chosen with it.
    if (move.kind === 'shift' && move.beside && !move.deletion) inserted.beside = move.beside
    const place = () => {
      if (!shiftMerged(book, sheet, inserted)) return
      const writes = lost.map(([k, placed]): [CellKey, Placed] => {
        const line = start + lines.indexOf(lineIn(k, axis))
        const [r, c] = unkey(k)
        return [axis === 'rows' ? `${line},${c}` : `${r},${line}`, placed]
      })
      writeCells(book, sheet, new Map(writes))
    }
    book.ydoc.transact(() => book.moving(sheet, inserted, place), MERGE)
    since.push(inserted)
  }
  return since
}

const gapOf = (shift: Shift, line: number) => (shift.count < 0 ? placeAfter(line, shift) : shift.at)

/** By what an item holds now: one item may carry several writes of its key, one after the other. */
export const belongsTo = (moves: readonly LoggedMove[], { lastId }: Y.Item) => isMoving(moves, lastId)
