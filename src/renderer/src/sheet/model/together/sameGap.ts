// One gap: two people put rows into the same place, such as above a total, and neither knew of the other. What one of them has
// put in order stays together, and what was left empty comes last.

import { key, unkey } from '../address'
import { MAX_COLS } from '../records'
import { filledIn } from '../regions'
import type { Sheet } from '../workbook'
import { linesOf, partOf } from './lines'
import { followAll, isIdle, type Move, type ShiftMove, touches } from './moves'
import { noteShared, type SharedLines } from './oneDeletion'
import { crossed } from './transpose'

const isNewRows = (move: Move): move is ShiftMove =>
  move.kind === 'shift' && move.axis === 'rows' && move.count > 0

/** Whether nothing stands in a row of this device, which has made the moves `since`. */
function isEmpty(sheet: Sheet, row: number, since: readonly Move[]): boolean {
  const k = followAll(since, key(row, 0))
  if (k === null) return true
  const [r] = unkey(k)
  return !filledIn(sheet, { top: r, bottom: r, left: 0, right: MAX_COLS - 1 }).length
}

/** The moves of this device, with the last rows of an insertion by themselves where they were left empty. */
export const emptyApart = (sheet: Sheet, path: readonly Move[]): Move[] =>
  path.flatMap((move, i) => {
    if (!isNewRows(move)) return move
    const lines = linesOf(move)
    const last = lines.findLast(line => !isEmpty(sheet, line, path.slice(i + 1)))
    if (last === undefined || last === lines.at(-1)) return move
    return [partOf(move, line => line <= last), partOf(move, line => line > last)]
  })

/** Whether rows that came in were then put in order with those around them. */
const isListed = (move: ShiftMove, later: readonly Move[]): boolean =>
  later.some((next, i) => {
    const k = next.kind === 'order' && followAll(later.slice(0, i), key(move.at, next.range.left))
    return !!k && touches(next, k)
  })

/**
 * Whether lines of others come in ahead of one that this device has deleted. What it then put in that place itself stands
 * behind.
 */
const isAheadOfGone = (move: Move, path: readonly Move[]): boolean =>
  move.kind === 'shift' &&
  !!move.ahead &&
  path.some(
    own =>
      own.kind === 'shift' &&
      own.count < 0 &&
      move.ahead![own.deletion ?? '']?.some(n => n < Number.MAX_SAFE_INTEGER),
  )

/** Whether others bring back what was gone where new ones came in here: that stands before them. */
const isReturn = (move: Move, own: Move): boolean =>
  move.kind === 'shift' &&
  own.kind === 'shift' &&
  move.count > 0 &&
  own.count > 0 &&
  !!move.deletion &&
  !own.deletion

export interface CrossedAll {
  ours: Move[]
  next: Move
  /** The move of others as it is made right before each deletion of this device, by the name of that. */
  met: Map<string, Move>
}

/**
 * A move of others behind those of this device, and these behind it; null where both put the same rows in order. `later` is what
 * the others moved after it, and `shared` gets the rows and columns that both have deleted.
 */
export function crossAll(
  sheet: Sheet,
  path: readonly Move[],
  move: Move,
  later: readonly Move[],
  shared: SharedLines,
): CrossedAll | null {
  const ours: Move[] = []
  const met: CrossedAll['met'] = new Map()
  const comesFirst = isNewRows(move) && !path.some(({ kind }) => kind === 'order') && isListed(move, later)
  let next = move
  for (const [i, own] of path.entries()) {
    const isLeft = () => linesOf(own as ShiftMove).every(line => isEmpty(sheet, line, path.slice(i + 1)))
    const isAbove =
      comesFirst ||
      isReturn(move, own) ||
      (isNewRows(move) && isNewRows(own) && isLeft()) ||
      (own.kind === 'shift' && own.count > 0 && isAheadOfGone(next, path.slice(0, i)))
    noteShared(sheet, shared, own, next)
    if (own.kind === 'shift' && own.count < 0 && own.deletion) met.set(own.deletion, next)
    const both = isAbove ? crossed(next, own) : crossed(own, next)
    if (!both) return null
    const [behind, theirs] = isAbove ? [both.theirs, both.ours] : [both.ours, both.theirs]
    next = theirs
    if (!isIdle(behind)) ours.push(behind)
  }
  return { ours, next, met }
}
