// Beside lists: a sort moves the records of a list, and nothing that stands beside it. So a row that comes or goes has two places
// once the list was sorted: one where its record stands, and its old one for what is beside the list (`Shift.beside`).

import { besideOf, type Shift, shiftSpan } from '../shift'
import { type Columns, linesOf, withBeside } from './lines'
import { type Move, NO_MOVE, type ShiftMove } from './moves'

const isRowShift = (move: Move): move is ShiftMove => move.kind === 'shift' && move.axis === 'rows'

/** A move as what is beside the sorted lists has it. */
export const besideMove = (move: Move): Move => (move.kind === 'order' ? NO_MOVE : besideOf(move))

/** Whether two moves may have other places beside a list than in it. */
export const areParted = (one: Move, other: Move): boolean =>
  [one, other].some(move => isRowShift(move) && !!move.beside) ||
  (one.kind !== other.kind && [one, other].some(isRowShift))

const areSameRows = (one: Shift, other: Shift): boolean => {
  const lines = linesOf(other)
  return linesOf(one).every((line, i) => line === lines[i])
}

function columnsOf(move: Move): Columns | null {
  if (move.kind === 'shift') return move.beside ?? null
  return move.gone ?? move.range
}

/**
 * The columns of the list by which two moves have two places each. Two lists side by side that were both sorted have none in common:
 * then rows stay one.
 */
export function sortedColumns(one: Move, other: Move): Columns | null {
  const [first, second] = [columnsOf(one), columnsOf(other)]
  if (!first || !second) return first ?? second
  if (first.left > second.right || second.left > first.right) return null
  return { left: Math.min(first.left, second.left), right: Math.max(first.right, second.right) }
}

/** A move from its places in a list and beside it, once `other` was made; `columns` are those of before. */
export function withBoth(list: Move, beside: Move, columns: Columns | null, other: Move): Move {
  if (!isRowShift(list)) return list
  const { beside: _, ...plain } = list
  if (!isRowShift(beside) || beside.count !== plain.count || areSameRows(plain, beside)) return plain
  const isAcross = columns && other.kind === 'shift' && other.axis === 'cols'
  const span = isAcross ? shiftSpan(columns.left, columns.right, other) : null
  const now = span ? { left: span[0], right: span[1] } : isAcross ? null : columns
  return now ? withBeside(plain, beside, now) : plain
}
