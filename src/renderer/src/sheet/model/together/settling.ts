// Settling: what stands in a sheet when two copies of it have become one, and where the rest goes.

import * as Y from 'yjs'
import { unkey } from '../address'
import { shiftLines } from '../positions'
import type { CellKey, CellRecord } from '../records'
import { placeAfter, type Shift } from '../shift'
import type { Sheet, Workbook } from '../workbook'
import { type Birth, BirthList, Births, fallenOf, forgetBirths, noteFallen } from './births'
import { carried } from './carried'
import { linesOf, numberOf, numbersOf, partOf, placed } from './lines'
import {
  followAll,
  forward,
  inverse,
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
import { transpose } from './transpose'

/** What is to stand in a cell, and since when; without a birth it is new. */
export interface Placed {
  record: CellRecord
  birth: Birth | null
  /** It had been deleted, and comes back: it is new, but nobody's news. */
  isBack?: boolean
}

export type Writes = Map<CellKey, Placed | null>

export function writeCells({ ydoc }: Workbook, { id, cells }: Sheet, writes: Writes): void {
  if (!writes.size) return
  ydoc.transact(() => {
    const start = ownClock(ydoc)
    const list = new BirthList()
    for (const [k, placed] of writes) {
      if (placed) {
        const { birth, isBack } = placed
        list.add(birth ?? { client: ydoc.clientID, clock: ownClock(ydoc), isBack })
        cells.set(k, placed.record)
      } else if (cells.has(k)) cells.delete(k)
    }
    if ([...writes.values()].some(placed => placed?.birth || placed?.isBack)) list.write(ydoc, id, start)
  }, MERGE)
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

/** Gives rows or columns of their own to cells whose own are gone: the moves say where those were. Answers the insertions. */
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
    const indexOf = (k: CellKey) => unkey(k)[axis === 'rows' ? 0 : 1]
    const lines = [...new Set(lost.map(([k]) => indexOf(k)))].sort((a, b) => a - b)
    const later = [...moves.slice(i + 1), ...since]
    const gap = move.kind === 'shift' ? gapOf(move, lines[0]) : move.range.top + move.order.length
    const at = followAll(later, axis === 'rows' ? `${gap},0` : `0,${gap}`)
    const back = returnOf(move, lines, later)
    const start = at === null ? gap : indexOf(at)
    const inserted: ShiftMove = back ?? { kind: 'shift', axis, at: start, count: lines.length }
    const numbers = back ? numbersOf(back) : lines
    const placeOf = (line: number) =>
      linesOf(inserted)[numbers.indexOf(back ? numberOf(move as Shift, line) : line)]
    const place = () => {
      if (!shiftLines(book, sheet, inserted)) return
      const writes = lost.map(([k, lost]): [CellKey, Placed] => {
        const line = placeOf(indexOf(k))
        const [r, c] = unkey(k)
        // A formula names again what comes back with it.
        const record = back ? carried(lost.record, [...since, back], sheet, sheet, k)! : lost.record
        return [axis === 'rows' ? `${line},${c}` : `${r},${line}`, { ...lost, record }]
      })
      writeCells(book, sheet, new Map(writes))
    }
    book.ydoc.transact(() => book.moving(sheet, inserted, place), MERGE)
    since.push(inserted)
  }
  return since
}

/** What brings some rows or columns of a deletion back, where they stand after the moves since; null for other moves. */
function returnOf(move: Move, lines: readonly number[], later: readonly Move[]): ShiftMove | null {
  if (move.kind !== 'shift' || move.count > 0 || !move.deletion) return null
  const rest = partOf(move, line => !lines.includes(line))
  let own: Move = placed(
    partOf(move, line => lines.includes(line)),
    lines.map(line => placeAfter(line, rest)),
  )
  for (const next of later) {
    const turned = transpose(own, next)
    if (!turned) return null
    own = turned.earlier
  }
  return own.kind === 'shift' && own.count === -lines.length ? inverse(own) : null
}

const gapOf = (shift: Shift, line: number) => (shift.count < 0 ? placeAfter(line, shift) : shift.at)

/** By what an item holds now: one item may carry several writes of its key, one after the other. */
export const belongsTo = (moves: readonly LoggedMove[], { lastId }: Y.Item) => isMoving(moves, lastId)
