// The rows or columns of a shift, one by one, with the numbers that they bear in their deletion.

import { unkey } from '../address'
import type { CellKey } from '../records'
import { type Axis, besideOf, placeAfter, type Shift, shiftIn } from '../shift'
import { inverse, NO_MOVE, type ShiftMove } from './moves'

/** Of a list. */
export interface Columns {
  left: number
  right: number
}

/** The row or column in which a cell stands. */
export const lineIn = (k: CellKey, axis: Axis): number => unkey(k)[axis === 'rows' ? 0 : 1]

export const linesOf = ({ at, count, lines }: Shift): readonly number[] =>
  lines ?? Array.from({ length: Math.abs(count) }, (_, i) => at + i)

export const numbersOf = ({ count, nth = 0 }: Shift): readonly number[] =>
  typeof nth === 'number' ? Array.from({ length: Math.abs(count) }, (_, i) => nth + i) : nth

/** Rows that were sorted since may come in any order of their numbers. */
const isRun = (numbers: readonly number[]) => numbers.every((n, i) => n === numbers[0] + i)

/** The same rows or columns at other places, one for each of them; null leaves one out. */
export function placed(move: ShiftMove, places: readonly (number | null)[]): ShiftMove {
  const { axis, count, deletion, ahead, unheard, sorted, owed } = move
  const left = [...places.keys()].filter(i => places[i] !== null).sort((a, b) => places[a]! - places[b]!)
  if (!left.length) return NO_MOVE
  const lines = left.map(i => places[i]!)
  const shift: ShiftMove = { kind: 'shift', axis, at: lines[0], count: Math.sign(count) * lines.length }
  if (!isRun(lines)) shift.lines = lines
  if (ahead)
    shift.ahead = Object.fromEntries(
      Object.entries(ahead).map(([name, numbers]) => [name, left.map(i => numbers[i])]),
    )
  if (unheard) shift.unheard = unheard
  if (sorted) shift.sorted = sorted
  if (!deletion) return shift
  const numbers = numbersOf(move)
  const nth = left.map(i => numbers[i])
  return {
    ...shift,
    deletion,
    ...(!isRun(nth) ? { nth } : nth[0] && { nth: nth[0] }),
    ...(owed && { owed }),
  }
}

/** Only some of the rows or columns, as if the others stayed. */
export function partOf(move: ShiftMove, isPart: (line: number) => boolean): ShiftMove {
  const lines = linesOf(move)
  const part = placed(
    move,
    lines.map(line => (isPart(line) ? line : null)),
  )
  if (!move.beside || !part.count) return part
  const numbers = numbersOf(move)
  const left = new Set(numbers.filter((_, i) => isPart(lines[i])))
  const beside = besideOf(move)
  const named = numbersOf(beside)
  return withBeside(
    part,
    placed(
      beside,
      linesOf(beside).map((line, i) => (left.has(named[i]) ? line : null)),
    ),
    move.beside,
  )
}

/** A shift of rows that is another one beside a list, whose columns are given. */
export function withBeside(list: ShiftMove, beside: ShiftMove, { left, right }: Columns): ShiftMove {
  const { at, lines = linesOf(beside), nth, ahead, sorted, axis, count } = beside
  const shift: Shift = {
    ...{ axis, at, count, lines },
    ...(nth && { nth }),
    ...(ahead && { ahead }),
    ...(sorted && { sorted }),
  }
  return { ...list, beside: { left, right, shift } }
}

/** The same rows or columns after other ones have come or gone. */
export function shiftBehind(move: ShiftMove, other: ShiftMove): ShiftMove {
  const follow = (own: ShiftMove, by: ShiftMove) =>
    placed(
      own,
      linesOf(own).map(line => placeAfter(line, by)),
    )
  const list = follow(move, other)
  return move.beside ? withBeside(list, follow(besideOf(move), besideOf(other)), move.beside) : list
}

/** Two deletions of rows or columns that went together, one after the other, as one. */
export function bothOf(first: ShiftMove, second: ShiftMove): ShiftMove {
  const back = inverse(first)
  const lines = [...linesOf(first), ...linesOf(second).map(line => placeAfter(line, back))]
  const nth = [...numbersOf(first), ...numbersOf(second)]
  return placed({ ...second, count: first.count + second.count, nth }, lines)
}

/** The number of a row or column in its deletion. */
export const numberOf = (deletion: Shift, line: number): number =>
  numbersOf(deletion)[linesOf(deletion).indexOf(line)]

/** In a column, the row that goes with one of a deletion: beside a sorted list, another one. */
export function lineAlong(deletion: Shift, line: number, column: number): number {
  const own = shiftIn(deletion, column, column)
  return own === deletion ? line : linesOf(own)[numbersOf(own).indexOf(numberOf(deletion, line))]
}

/** The row or column of a deletion with which a cell went: beside a sorted list, that of the record there. */
export function lineGone(deletion: Shift, k: CellKey): number {
  const line = lineIn(k, deletion.axis)
  if (!deletion.beside) return line
  const [, c] = unkey(k)
  const n = numberOf(shiftIn(deletion, c, c), line)
  return linesOf(deletion)[numbersOf(deletion).indexOf(n)] ?? line
}

/** Where the one row or column of a deletion comes in again, if it does. */
export function lineNamed(
  { axis, deletion, nth }: Pick<Shift, 'axis' | 'deletion' | 'nth'>,
  insertion: Shift,
): number | undefined {
  if (!deletion || insertion.deletion !== deletion || insertion.axis !== axis || insertion.count < 0)
    return undefined
  return linesOf(insertion)[numbersOf(insertion).indexOf(typeof nth === 'object' ? nth[0] : (nth ?? 0))]
}
