// Making again: what others moved, made behind the moves of this device. So both stand, whoever came first.

import * as Y from 'yjs'
import { key } from '../address'
import { followOrder } from '../lists/recordOrder'
import { shiftMerged } from '../positions'
import { type CellKey, type CellRange, type CellRecord, MAX_COLS, MAX_ROWS } from '../records'
import { currentRegion, filledIn, storedIn } from '../regions'
import { moveEntries } from '../shift'
import { afterMoves } from '../undo/crossing'
import type { Sheet, Workbook } from '../workbook'
import { besideNewRows, carried, withNames } from './carried'
import { placeAlong } from './cutRecords'
import { type Columns, linesOf, partOf, shiftBehind } from './lines'
import {
  forward,
  inverse,
  isIdle,
  MERGE,
  type Move,
  type OrderMove,
  type Owed,
  type ShiftMove,
  touches,
  traceAll,
  traced,
} from './moves'
import { renamed, type SharedLines } from './oneDeletion'
import { putMoved } from './renewal'
import { crossAll, emptyApart } from './sameGap'
import { shortened, withGone, withPlaces } from './transpose'

export interface MadeAgain {
  /** What leads from the other copy to what stands now; null where that is not known. */
  path: readonly Move[] | null
  /** What was made here for it. */
  again: Move[]
  /** What both had deleted. */
  shared: SharedLines
  /** What the others moved, as if they had done it right before a deletion of this device; by the name of that. */
  met: ReadonlyMap<string, readonly Move[]>
}

/**
 * Both lists go on from `earlier`. `keptOf` picks the rows or columns in which there is something that those who deleted them had
 * not seen. `isBegun` tells of cells of this device, by where they stood before `again`, which the others never had.
 */
export function makeAgain(
  book: Workbook,
  sheet: Sheet,
  earlier: readonly Move[],
  ours: readonly Move[],
  theirs: readonly Move[],
  keptOf: (deletion: ShiftMove, again: readonly Move[]) => ReadonlySet<number>,
  cutColumns: ReadonlyMap<number, number>,
  isBegun: (k: CellKey) => boolean,
): MadeAgain {
  let path = withGone(withPlaces(emptyApart(sheet, shortened(ours)), earlier))
  const again: Move[] = []
  const shared: SharedLines = new Map()
  const met = new Map<string, Move[]>()
  const crossing: Crossing[] = []
  const others = withPlaces(shortened(theirs), earlier)
  for (const [i, move] of others.entries()) {
    const behind = crossAll(sheet, path, move, others.slice(i + 1), shared)
    if (!behind) {
      // Both put the same rows in order.
      path = shortened([inverse(move), ...path])
      continue
    }
    const before = path
    path = behind.ours.flatMap(own => renamed(own, shared))
    for (const [name, theirs] of behind.met) met.set(name, [...(met.get(name) ?? []), theirs])
    if (isIdle(behind.next)) continue
    const next = withBegun(sheet, behind.next, k => {
      const stood = traceAll(again, k)
      return stood !== null && isBegun(stood)
    })
    if (next.kind === 'order') {
      const isListed = (column: number) => {
        const then = placeAlong(
          others
            .slice(i + 1)
            .toReversed()
            .map(inverse),
          'cols',
          column,
        )
        const { left, right } = (move as OrderMove).range
        return then !== null && then >= left && then <= right
      }
      const columns = [...cutColumns].flatMap(([there, here]) =>
        isListed(there) ? (placeAlong(again, 'cols', here) ?? []) : [],
      )
      for (const order of withColumns(sheet, next, columns)) {
        again.push(order)
        reorder(book, sheet, order, newRowsIn(order, before))
      }
      continue
    }
    const { count } = next
    const lines = linesOf(next)
    const kept = count < 0 ? keptOf(next, again) : new Set<number>()
    const shift = kept.size ? partOf(next, line => !kept.has(line)) : next
    if (kept.size) {
      // They come back out of that deletion: whoever undoes it later brings only the others.
      const back = inverse(partOf(next, line => kept.has(line)))
      path.push(shiftBehind(back, shift))
    }
    if (kept.size === lines.length) continue
    if (count < 0) crossing.push(...returnedIn(sheet, before, shift, again.length))
    again.push(shift)
    book.ydoc.transact(() => shiftMerged(book, sheet, shift), MERGE)
  }
  putOwed(book, sheet, others, path)
  putOwed(book, sheet, ours, again)
  path = leavingCrossing(book, sheet, path, again, crossing)
  if (shared.size) {
    book.undo.rename(sheet.id, shared)
    const rename = () => moveEntries(sheet.cells, (k, record) => [k, withNames(record, sheet, shared)])
    book.ydoc.transact(rename, MERGE)
  }
  return { path, again, shared, met }
}

/**
 * A move with the columns that were begun right at its list: who put that in order, or moved its rows when it had been put in order
 * here, could not take them along.
 */
function withBegun(sheet: Sheet, move: Move, isBegun: (k: CellKey) => boolean): Move {
  const listOf = (shift: ShiftMove): CellRange | null => {
    const { beside } = shift
    return beside ? { ...currentRegion(sheet, linesOf(shift)[0], beside.left), ...columnsIn(beside) } : null
  }
  const list = move.kind === 'order' ? move.range : listOf(move)
  if (!list) return move
  const isNew = (c: number) => {
    const cells = c < 0 ? [] : filledIn(sheet, { ...list, left: c, right: c })
    return cells.length > 0 && cells.every(([r]) => isBegun(key(r, c)))
  }
  let { left, right } = list
  while (isNew(left - 1)) left--
  while (isNew(right + 1)) right++
  if (left === list.left && right === list.right) return move
  return move.kind === 'order'
    ? { ...move, range: { ...list, left, right } }
    : { ...move, beside: { ...move.beside!, left, right } }
}

const columnsIn = ({ left, right }: Columns): Columns => ({ left, right })

/** An order for columns, too, that have left the list: with it where nothing else stands between, or else by themselves. */
function withColumns(sheet: Sheet, order: OrderMove, columns: readonly number[]): OrderMove[] {
  const { range } = order
  const outside = columns.filter(c => c < range.left || c > range.right)
  if (!outside.length) return [order]
  const [left, right] = [Math.min(range.left, ...outside), Math.max(range.right, ...outside)]
  const isFree = (c: number) =>
    outside.includes(c) || !filledIn(sheet, { ...range, left: c, right: c }).length
  const between = Array.from({ length: right - left + 1 }, (_, i) => left + i)
  if (between.every(c => (c >= range.left && c <= range.right) || isFree(c)))
    return [{ ...order, range: { ...range, left, right } }]
  return [order, ...outside.map(c => ({ ...order, range: { ...range, left: c, right: c } }))]
}

/** A cell that came back here with a row or column, and goes with what others have deleted meanwhile. */
interface Crossing {
  k: CellKey
  value: unknown
  /** The deletion that had taken it. */
  returned: string
  /** How many moves had been made again before it went. */
  since: number
}

function returnedIn(sheet: Sheet, path: readonly Move[], deletion: ShiftMove, since: number): Crossing[] {
  const { axis } = deletion
  if (!path.some(move => move.kind === 'shift' && move.count > 0 && move.deletion && move.axis !== axis))
    return []
  return linesOf(deletion).flatMap(line => {
    const range =
      axis === 'rows'
        ? { top: line, bottom: line, left: 0, right: MAX_COLS - 1 }
        : { top: 0, bottom: MAX_ROWS - 1, left: line, right: line }
    return storedIn(sheet, range).flatMap(([r, c, value]): Crossing[] => {
      const came = traced(path, key(r, c))
      const by = 'by' in came && came.by.kind === 'shift' ? came.by : null
      return by?.deletion && by.axis !== axis ? [{ k: key(r, c), value, returned: by.deletion, since }] : []
    })
  })
}

/**
 * The moves of this device, with what came back in them and is gone again: those who deleted that never had it in their notes, and
 * bring it back with the rest.
 */
function leavingCrossing(
  book: Workbook,
  sheet: Sheet,
  path: readonly Move[],
  again: readonly Move[],
  crossing: readonly Crossing[],
): Move[] {
  const on = (moves: readonly Move[]) => moves.map(move => ({ sheetId: sheet.id, move }))
  const part = 'cells'
  return path.map((move, i) => {
    if (move.kind !== 'shift' || move.count < 0 || !move.deletion) return move
    const back = on(
      path
        .slice(i + 1)
        .toReversed()
        .map(inverse),
    )
    const left = crossing.flatMap(({ k, value, returned, since }): Owed[] => {
      const moves = [...on(again.slice(since)), ...back]
      const entry =
        returned === move.deletion ? afterMoves(book, [sheet.id, part], { k, value }, moves) : null
      return entry?.gone ? [{ part, ...entry, gone: entry.gone }] : []
    })
    return left.length ? { ...move, owed: [...(move.owed ?? []), ...left] } : move
  })
}

/** What one side has left to a deletion of the other, which that has taken back as well. */
function putOwed(book: Workbook, sheet: Sheet, left: readonly Move[], others: readonly Move[]): void {
  const back = left.flatMap((move, i) => {
    const since = [...left.slice(i + 1), ...others].map(move => ({ sheetId: sheet.id, move }))
    const owed = (move.kind === 'shift' && move.count > 0 && move.owed) || []
    return owed.flatMap(({ part, ...entry }) => {
      const now = afterMoves(book, [sheet.id, part], entry, since)
      return now && !now.gone ? [{ part, ...now }] : []
    })
  })
  if (!back.length) return
  book.ydoc.transact(() => {
    for (const { part, k, value } of back) {
      const map = sheet.map.get(part)
      if (map instanceof Y.Map && !map.has(k)) map.set(k, value)
    }
  }, MERGE)
}

/** Rows of the list that came in on the way. */
function newRowsIn({ range: { top, bottom, left } }: OrderMove, path: readonly Move[]): number[] {
  const isNew = (move: Move) =>
    move.kind === 'shift' && move.axis === 'rows' && move.count > 0 && !move.deletion
  if (!path.some(isNew)) return []
  const rows: number[] = []
  for (let r = top; r <= bottom; r++) {
    const came = traced(path, key(r, left))
    if ('by' in came && isNew(came.by)) rows.push(r)
  }
  return rows
}

function reorder(book: Workbook, sheet: Sheet, move: OrderMove, newRows: readonly number[]): void {
  const records = new Map<CellKey, CellRecord>()
  const from = new Map<CellKey, CellKey>()
  const moved: CellKey[] = []
  for (const [k, record] of sheet.cells.entries()) {
    const to = forward(move, k)
    const now = to === null ? null : carried(record, [move], sheet, sheet, k)!
    const next = now && newRows.length && !touches(move, k) ? besideNewRows(now, sheet, move, newRows) : now
    // Formulas elsewhere name places in the list: deleted rows among these count as well.
    if (!touches(move, k) && next === record) continue
    moved.push(k)
    if (to === null || !next) continue
    records.set(to, next)
    from.set(to, k)
  }
  const keys = [...records.keys(), ...moved.filter(k => !records.has(k))]
  book.ydoc.transact(() => {
    book.moving(sheet, move, () => {
      putMoved(
        {
          sheet,
          keys,
          records: keys.map(k => records.get(k) ?? null),
          from: keys.map(k => from.get(k) ?? k),
        },
        book.mostReplaced,
      )
      followOrder(book, sheet, move)
    })
  }, MERGE)
}
