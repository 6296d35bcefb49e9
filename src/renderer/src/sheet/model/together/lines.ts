// The rows or columns of a shift, one by one, with the numbers that they bear in their deletion.

import { unkey } from '../address'
import type { CellKey } from '../records'
import { type Axis, placeAfter, type Shift } from '../shift'
import { inverse, NO_MOVE, type ShiftMove } from './moves'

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
  const { axis, count, deletion, ahead, sorted, owed } = move
  const left = [...places.keys()].filter(i => places[i] !== null).sort((a, b) => places[a]! - places[b]!)
  if (!left.length) return NO_MOVE
  const lines = left.map(i => places[i]!)
  const shift: ShiftMove = { kind: 'shift', axis, at: lines[0], count: Math.sign(count) * lines.length }
  if (!isRun(lines)) shift.lines = lines
  if (ahead)
    shift.ahead = Object.fromEntries(
      Object.entries(ahead).map(([name, numbers]) => [name, left.map(i => numbers[i])]),
    )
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
export const partOf = (move: ShiftMove, isPart: (line: number) => boolean): ShiftMove =>
  placed(
    move,
    linesOf(move).map(line => (isPart(line) ? line : null)),
  )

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

/** Where the one row or column of a deletion comes in again, if it does. */
export function lineNamed(
  { axis, deletion, nth }: Pick<Shift, 'axis' | 'deletion' | 'nth'>,
  insertion: Shift,
): number | undefined {
  if (!deletion || insertion.deletion !== deletion || insertion.axis !== axis || insertion.count < 0)
    return undefined
  return linesOf(insertion)[numbersOf(insertion).indexOf(typeof nth === 'object' ? nth[0] : (nth ?? 0))]
}
