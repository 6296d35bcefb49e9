// Beside lists: a sort moves the records of a list, and nothing that stands beside it. So a row that comes or goes has two places
// once the list was sorted: one where its record stands, and its old one for what is beside the list (`Shift.beside`).

import { sameValue } from '../plain'
import { MAX_ROWS } from '../records'
import { besideOf, type Shift, shiftSpan } from '../shift'
import { type Columns, linesOf, numbersOf, placed, withBeside } from './lines'
import { type Move, NO_MOVE, type ShiftMove } from './moves'

const isRowShift = (move: Move): move is ShiftMove => move.kind === 'shift' && move.axis === 'rows'

/** A move as what is beside the sorted lists has it. */
export const besideMove = (move: Move): Move => (move.kind === 'order' ? NO_MOVE : besideOf(move))

/** Whether two moves may have other places beside a list than in it. */
export const areParted = (one: Move, other: Move): boolean =>
  [one, other].some(move => isRowShift(move) && !!move.beside) ||
  (one.kind !== other.kind && [one, other].some(isRowShift))

/** Whether the same rows stand in the same places, also among those that are gone. */
const areAlike = (one: Shift, other: Shift): boolean =>
  sameValue(linesOf(one), linesOf(other)) &&
  sameValue(numbersOf(one), numbersOf(other)) &&
  sameValue(one.ahead, other.ahead) &&
  sameValue(one.sorted, other.sorted)

/** The columns of the list that a move puts in order, or beside which its rows have other places. */
export function columnsOf(move: Move): Columns | null {
  if (move.kind === 'shift') return move.beside ?? null
  return move.gone ?? move.range
}

const unitedColumns = (one: Columns, other: Columns): Columns | null =>
  one.left > other.right || other.left > one.right
    ? null
    : { left: Math.min(one.left, other.left), right: Math.max(one.right, other.right) }

/**
 * The columns of the list by which two moves have two places each. Two lists side by side that were both sorted have none in common:
 * then rows stay one.
 */
export function sortedColumns(one: Move, other: Move): Columns | null {
  const [first, second] = [columnsOf(one), columnsOf(other)]
  return first && second ? unitedColumns(first, second) : (first ?? second)
}

/** The columns of a list after another move. Those that come back beside it were columns of the same list. */
export function columnsAfter(columns: Columns, other: Move): Columns | null {
  if (other.kind !== 'shift' || other.axis !== 'cols') return { left: columns.left, right: columns.right }
  const span = shiftSpan(columns.left, columns.right, other)
  if (!span) return null
  let [left, right] = span
  const back = new Set(other.count > 0 && other.deletion ? linesOf(other) : [])
  while (back.has(left - 1)) left--
  while (back.has(right + 1)) right++
  return { left, right }
}

/** The columns of the list that was put in order by then, once another move is made. */
export function orderedColumns(columns: Columns | null, next: Move): Columns | null {
  const own = columnsOf(next)
  const all = own && columns ? unitedColumns(own, columns) : (own ?? columns)
  return all && columnsAfter(all, next)
}

/**
 * Of the same rows, some may be gone already beside the list alone, or in it: two people deleted rows that were one there, and two
 * here. In their place, others go below the sheet, where nothing stands.
 */
function filledUp(move: ShiftMove, other: ShiftMove): ShiftMove {
  const [own, numbers] = move.count ? [linesOf(move), numbersOf(move)] : [[], []]
  const known = new Set(numbers)
  const missing = other.count ? numbersOf(other).filter(n => !known.has(n)) : []
  if (!missing.length) return move
  const first = Math.max(MAX_ROWS, (own.at(-1) ?? 0) + 1)
  const lines = [...own, ...missing.map((_, i) => first + i)]
  const { ahead, sorted } = move
  const behindAll = missing.map(() => Number.MAX_SAFE_INTEGER)
  const told = Object.entries(ahead ?? {}).map(([name, all]) => [name, [...all, ...behindAll]])
  const all = { ...other, count: Math.sign(other.count) * lines.length, nth: [...numbers, ...missing] }
  return placed({ ...all, ahead: ahead && Object.fromEntries(told), sorted }, lines)
}

/** A move from its places in a list and beside it, once `other` was made; `columns` are those of before. */
export function withBoth(list: Move, beside: Move, columns: Columns | null, other: Move = NO_MOVE): Move {
  if (!isRowShift(list)) return list
  const { beside: _, ...plain } = list
  if (!isRowShift(beside) || areAlike(plain, beside)) return plain
  const now = columns && columnsAfter(columns, other)
  return now ? withBeside(filledUp(plain, beside), filledUp(beside, plain), now) : plain
}
