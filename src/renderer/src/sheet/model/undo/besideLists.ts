// Beside lists: others have sorted a list since one of its rows was deleted or inserted here. Taken back, the row comes or goes
// where its record stands by now. What is beside the list was not sorted, and has or loses the row where that was.
//
// To others this reads as the row of the list, with an order of the columns beside it that puts their part right.

import type * as Y from 'yjs'
import { key, unkey } from '../address'
import { sameValue } from '../plain'
import { followAround, rewriteFormulas } from '../positions'
import { type CellKey, type CellRecord, MAX_COLS, MAX_ROWS } from '../records'
import { placeSpans } from '../references'
import { storedIn } from '../regions'
import { moveEntries, placeAfter, shiftSpan } from '../shift'
import { carried, renamed } from '../together/carried'
import { linesOf, numbersOf, placed } from '../together/lines'
import {
  backward,
  followAll,
  forward,
  inverse,
  isIdle,
  type Move,
  type OrderMove,
  type ShiftMove,
} from '../together/moves'
import { transpose } from '../together/transpose'
import type { Sheet, Workbook } from '../workbook'
import {
  type BesideOrder,
  type Edit,
  followKey,
  isBeside,
  movesOn,
  type SheetMove,
  type Write,
} from './edits'

type Columns = BesideOrder['list']

const isRowShift = (move: Move): move is ShiftMove => move.kind === 'shift' && move.axis === 'rows'

/** The edit with its rows as the list has them. */
export const asInList = (edit: Edit): Edit =>
  edit.moves.some(({ move }) => isBeside(move))
    ? { ...edit, moves: edit.moves.filter(({ move }) => !isBeside(move)) }
    : edit

/** The order that leads from a sheet with the rows of `from` to the same one with those of `to`, in some columns. */
function orderBetween(from: ShiftMove, to: ShiftMove, { left, right }: Columns): OrderMove {
  const [come, goal] = [from, to].map(shift => (shift.count > 0 ? shift : inverse(shift)))
  const [sources, places, numbers] = [linesOf(come), linesOf(goal), numbersOf(goal)]
  const known = new Map(numbersOf(come).map((n, i) => [n, sources[i]]))
  const at = new Map(places.map((line, i) => [line, known.get(numbers[i]) ?? sources[i]]))
  const top = Math.min(sources[0], places[0])
  const bottom = Math.max(sources.at(-1)!, places.at(-1)!)
  const without = inverse(goal)
  const order = Array.from(
    { length: bottom - top + 1 },
    (_, i) => (at.get(top + i) ?? placeAfter(placeAfter(top + i, without), come)) - top,
  )
  return { kind: 'order', range: { top, bottom, left, right }, order }
}

/** Where the rows of an edit are beside the list: as they were before others sorted that. */
interface Beside {
  shift: ShiftMove
  list: Columns | null
}

function besideBefore(edit: Edit, sheetId: string): Beside | null {
  const moves = movesOn(edit.moves, sheetId)
  const [shift, other] = moves.filter(move => !isBeside(move))
  if (!shift || other || !isRowShift(shift)) return null
  const order = moves.find(isBeside)
  if (!order) return { shift, list: null }
  return { shift: besideShift(shift, order), list: order.list }
}

/** The same after what others have moved since; null where nothing tells it. */
function besideAfter(edit: Edit, sheetId: string, later: readonly SheetMove[]): Beside | null {
  const before = besideBefore(edit, sheetId)
  if (!before) return null
  let { shift, list } = before
  let own: Move = movesOn(edit.moves, sheetId).find(move => !isBeside(move))!
  for (const move of movesOn(later, sheetId)) {
    const turned = transpose(own, move)
    if (!turned || !isRowShift(turned.earlier) || isIdle(turned.earlier)) return null
    if (move.kind === 'order') {
      const [was, now] = [own as ShiftMove, turned.earlier].map(linesOf)
      const { left, right } = move.gone ?? move.range
      const isSorted = was.some((line, i) => line !== now[i])
      if (isSorted && list && (list.left !== left || list.right !== right)) return null
      if (isSorted) list = { left, right }
    } else {
      const beside = transpose(shift, move)?.earlier
      if (!beside || !isRowShift(beside) || beside.count !== turned.earlier.count) return null
      shift = beside
      const span = list && move.axis === 'cols' ? shiftSpan(list.left, list.right, move) : null
      if (span) list = { left: span[0], right: span[1] }
    }
    own = turned.earlier
  }
  return { shift, list }
}

/** `rebased` is the edit behind what others have changed after it, with the rows of the list alone. */
export function withBeside(book: Workbook, rebased: Edit, edit: Edit, later: readonly SheetMove[]): Edit {
  if (![...later, ...edit.moves].some(({ move }) => move.kind === 'order')) return rebased
  const moves = rebased.moves.flatMap((own): SheetMove[] => {
    const { sheetId, move } = own
    if (!isRowShift(move) || movesOn(rebased.moves, sheetId).length > 1) return [own]
    const beside = besideAfter(edit, sheetId, later)
    if (!beside?.list || beside.shift.count !== move.count) return [own]
    const [there, here] = [beside.shift, move].map(linesOf)
    if (there.every((line, i) => line === here[i])) return [own]
    const { list } = beside
    const blocks = [
      { left: 0, right: list.left - 1 },
      { left: list.right + 1, right: MAX_COLS - 1 },
    ]
    const orders = blocks.flatMap((columns): SheetMove[] => {
      const order = orderBetween(move, beside.shift, columns)
      if (columns.left > columns.right || !isUsed(book, rebased, sheetId, columns)) return []
      const next: BesideOrder = { ...(move.count > 0 ? order : inverse(order)), list }
      return [{ sheetId, move: next }]
    })
    return move.count > 0 ? [own, ...orders] : [...orders, own]
  })
  if (moves.length === rebased.moves.length) return rebased
  const maps = rebased.maps.map(({ path, writes }) => {
    const own = movesOn(moves, path[0])
    if (!own.some(isBeside)) return { path, writes }
    const since = path[1] === 'cells' ? movesOn(later, path[0]) : []
    const followed = since.length ? followedBeside(book, edit, path[0], since) : null
    return {
      path,
      writes: writes.flatMap((write): Write[] => {
        const { from, to, after } = write
        if (from !== null && after === null) return [{ ...write, to: followKey(path[1], own, from) }]
        return to !== null && followed?.has(to) ? [] : [write]
      }),
    }
  })
  return { ...rebased, moves, maps }
}

/** Where formulas stand by now that only followed the moves of an edit: they do so again when it is taken back. */
function followedBeside(book: Workbook, edit: Edit, sheetId: string, later: readonly Move[]): Set<string> {
  const sheet = book.sheet(sheetId)!
  const moves = movesOn(edit.moves, sheetId)
  const { writes } = edit.maps.find(({ path }) => path[0] === sheetId && path[1] === 'cells') ?? {
    writes: [],
  }
  return new Set(
    writes.flatMap(({ from, to, before, after }) => {
      const record = before as CellRecord | null
      if (from === null || to === null || !record?.f) return []
      return sameValue(carriedBack(record, moves, sheet, from), after) ? (followAll(later, to) ?? []) : []
    }),
  )
}

/** Whether anything stands in columns, or stood there before the edit. */
const isUsed = (book: Workbook, { maps }: Edit, sheetId: string, { left, right }: Columns): boolean =>
  storedIn(book.sheet(sheetId)!, { top: 0, bottom: MAX_ROWS - 1, left, right }).length > 0 ||
  maps.some(
    ({ path, writes }) =>
      path[0] === sheetId &&
      path[1] === 'cells' &&
      writes.some(({ from }) => from !== null && unkey(from)[1] >= left && unkey(from)[1] <= right),
  )

/** Where a row that is there before and after stands. */
const rowAfter = (order: BesideOrder, row: number): number =>
  unkey(forward(order, key(row, order.range.left))!)[0]

/** References to the columns beside the list name their cells where these stand now. */
const besideFormula = (formula: string, sheet: Sheet, isHere: boolean, order: BesideOrder): string =>
  placeSpans(formula, sheet.name, isHere, 'rows', (lo, hi, { range }) => {
    const { left, right } = order.range
    const isBeside = (range.left ?? 0) >= left && (range.right ?? MAX_COLS) <= right
    return isBeside ? [rowAfter(order, lo), rowAfter(order, hi)] : undefined
  })

/** What is tied to cells follows when an edit is taken back; the cells of the sheet are written by the caller. */
export function followBack(book: Workbook, sheet: Sheet, move: Move): void {
  if (!isBeside(move)) {
    followAround(book, sheet, move)
    return
  }
  for (const map of [sheet.peek('comments'), sheet.peek('sparks')] as (Y.Map<unknown> | null)[])
    if (map?.size) moveEntries(map, (k, value) => [forward(move, k)!, value])
  const { left, right } = move.range
  moveEntries(sheet.merges, (k, span) => {
    const [, c] = unkey(k)
    return [
      forward(move, k)!,
      c < left || c > right ? span : { ...span, bottom: rowAfter(move, span.bottom) },
    ]
  })
  const isOwn = (here: Sheet) => here === sheet
  rewriteFormulas(book, (formula, here) => besideFormula(formula, sheet, here === sheet, move), isOwn)
}

/** The row that comes or goes, as it is beside the list. */
function besideShift(shift: ShiftMove, order: BesideOrder): ShiftMove {
  const follow = shift.count > 0 ? forward : backward
  const lines = linesOf(shift).map(line => unkey(follow(order, key(line, order.range.left))!)[0])
  return placed(shift, lines)
}

/** A record of the sheet after such moves. */
export function carriedBack(
  record: CellRecord,
  moves: readonly Move[],
  sheet: Sheet,
  from: CellKey,
): CellRecord {
  const order = record.f ? moves.find(isBeside) : undefined
  if (!order) return carried(record, moves, sheet, sheet, from)!
  const shift = moves.find(isRowShift)!
  const [, c] = unkey(from)
  // Beside the list, the order of that has changed no formula.
  if (c < order.list.left || c > order.list.right)
    return carried(record, [besideShift(shift, order)], sheet, sheet, from)!
  let now = record
  for (const move of moves)
    now = isBeside(move)
      ? renamed(now, formula => besideFormula(formula, sheet, true, move))
      : carried(now, [move], sheet, sheet, from)!
  return now
}
