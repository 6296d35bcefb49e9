// Transposing moves: the same two moves made the other way round. So undo brings the moves of a step behind all that
// others made since, and takes them back there.

import { type Axis, placeAfter, type Shift, shiftSpan } from '../shift'
import { inverse, isIdle, type Move, NO_MOVE } from './moves'

type ShiftMove = Extract<Move, { kind: 'shift' }>
type OrderMove = Extract<Move, { kind: 'order' }>

/** What comes out the same: first `later` as if `earlier` had not been, then `earlier` as it follows that. */
interface Transposed {
  later: Move
  earlier: Move
}

export const linesOf = ({ at, count, lines }: Shift): readonly number[] =>
  lines ?? Array.from({ length: Math.abs(count) }, (_, i) => at + i)

function shiftOf(axis: Axis, lines: readonly number[], sign: 1 | -1): ShiftMove {
  if (!lines.length) return NO_MOVE
  const isRun = lines.at(-1)! - lines[0] === lines.length - 1
  return { kind: 'shift', axis, at: lines[0], count: sign * lines.length, ...(!isRun && { lines }) }
}

/** Null when both put the same rows in order: then the later order is the one that counts. */
export function transpose(earlier: Move, later: Move): Transposed | null {
  if (earlier.kind === 'shift')
    return later.kind === 'shift' ? twoShifts(earlier, later) : orderAfterShift(earlier, later)
  return later.kind === 'shift' ? shiftAfterOrder(earlier, later) : twoOrders(earlier, later)
}

/** Of two moves that were made at the same time, each as it is made behind the other; null as above. */
export function crossed(ours: Move, theirs: Move): { ours: Move; theirs: Move } | null {
  const turned = transpose(inverse(ours), theirs)
  return turned && { ours: inverse(turned.earlier), theirs: turned.later }
}

function twoShifts(earlier: ShiftMove, later: ShiftMove): Transposed {
  const { axis } = earlier
  if (later.axis !== axis) return { earlier, later }
  const back = inverse(earlier) as ShiftMove
  const [own, others] = [linesOf(earlier), linesOf(later)]
  const isInserted = earlier.count > 0
  const homeAfter = (shift: ShiftMove) =>
    later.home && { home: later.home.map(line => placeAfter(line, shift)) }
  if (later.count > 0) {
    if (isInserted) {
      const moved = shiftOf(
        axis,
        own.map(line => placeAfter(line, later)),
        1,
      )
      const without = inverse(moved) as ShiftMove
      const lines = others.map(line => placeAfter(line, without))
      return { earlier: moved, later: { ...shiftOf(axis, lines, 1), ...homeAfter(without) } }
    }
    const placed = shiftOf(
      axis,
      others.map((line, before) => placeAfter(line - before, back) + before),
      1,
    ) as ShiftMove
    return {
      earlier: shiftOf(
        axis,
        own.map(line => placeAfter(line, placed)),
        -1,
      ),
      later: { ...placed, ...homeAfter(back) },
    }
  }
  if (isInserted) {
    const [ownLines, gone] = [new Set(own), new Set(others)]
    return {
      earlier: shiftOf(
        axis,
        own.filter(line => !gone.has(line)).map(line => placeAfter(line, later)),
        1,
      ),
      later: shiftOf(
        axis,
        others.filter(line => !ownLines.has(line)).map(line => placeAfter(line, back)),
        -1,
      ),
    }
  }
  const gone = shiftOf(
    axis,
    others.map(line => placeAfter(line, back)),
    -1,
  ) as ShiftMove
  return {
    earlier: shiftOf(
      axis,
      own.map(line => placeAfter(line, gone)),
      -1,
    ),
    later: gone,
  }
}

/** The row from which a place of the block has its cells; undefined for one that was emptied. */
const sourceIn = ({ range: { top }, order }: OrderMove, place: number): number | undefined =>
  order[place - top] === undefined ? undefined : top + order[place - top]

const rowsOf = ({ range: { top, bottom } }: OrderMove): number[] =>
  Array.from({ length: bottom - top + 1 }, (_, i) => top + i)

/** Moves the block; rows that come in between stay in their places. */
function spread(move: OrderMove, placeOf: (row: number) => number): OrderMove {
  const { range } = move
  const [top, bottom] = [placeOf(range.top), placeOf(range.bottom)]
  const order: (number | undefined)[] = Array.from({ length: bottom - top + 1 }, (_, i) => i)
  for (const place of rowsOf(move)) {
    const source = sourceIn(move, place)
    order[placeOf(place) - top] = source === undefined ? undefined : placeOf(source) - top
  }
  return { ...move, range: { ...range, top, bottom }, order: order as number[] }
}

/** The columns of a sorted block, where others came or went. */
function withColumns(move: OrderMove, shift: ShiftMove): Move {
  const span = shiftSpan(move.range.left, move.range.right, shift)
  return span ? { ...move, range: { ...move.range, left: span[0], right: span[1] } } : NO_MOVE
}

function orderAfterShift(earlier: ShiftMove, later: OrderMove): Transposed {
  const back = inverse(earlier) as ShiftMove
  if (earlier.axis === 'cols') return { earlier, later: withColumns(later, back) }
  // A deleted row stays out of the order, and comes back to its place.
  if (earlier.count < 0) return { earlier, later: spread(later, row => placeAfter(row, back)) }

  // An inserted row was sorted along.
  const own = linesOf(earlier)
  const inserted = new Set(own)
  const { top, bottom } = later.range
  const rows = rowsOf(later)
  const placeOf = new Map(rows.map(place => [sourceIn(later, place), place]))
  const emptied = rows.filter(place => sourceIn(later, place) === undefined)
  const places = own.map(line =>
    line < top || line > bottom ? line : (placeOf.get(line) ?? emptied.pop() ?? line),
  )
  const isOwn = new Set(places)
  const left = rows.filter(place => !isOwn.has(place))
  if (!left.length) return { earlier, later: NO_MOVE }
  const first = placeAfter(rows.find(row => !inserted.has(row)) ?? top, back)
  const order = left.map(place => {
    const source = sourceIn(later, place)
    return source === undefined ? undefined : placeAfter(source, back) - first
  })
  return {
    earlier: shiftOf(
      'rows',
      places.sort((a, b) => a - b),
      1,
    ),
    later: {
      ...later,
      range: { ...later.range, top: first, bottom: first + left.length - 1 },
      order: order as number[],
    },
  }
}

function shiftAfterOrder(earlier: OrderMove, later: ShiftMove): Transposed | null {
  if (later.axis === 'cols') return { earlier: withColumns(earlier, later), later }
  if (later.count > 0) return { earlier: spread(earlier, row => placeAfter(row, later)), later }

  const { top, bottom } = earlier.range
  const gone = new Set(linesOf(later))
  const lines: number[] = []
  for (const line of gone) {
    const source = line < top || line > bottom ? line : sourceIn(earlier, line)
    if (source === undefined) return null
    lines.push(source)
  }
  const before = shiftOf(
    'rows',
    lines.sort((a, b) => a - b),
    -1,
  ) as ShiftMove
  const left = rowsOf(earlier).filter(place => !gone.has(place))
  if (!left.length) return { earlier: NO_MOVE, later: before }
  const first = placeAfter(left[0], later)
  const order = left.map(place => {
    const source = sourceIn(earlier, place)
    return source === undefined ? undefined : placeAfter(source, before) - first
  })
  return {
    earlier: {
      ...earlier,
      range: { ...earlier.range, top: first, bottom: first + left.length - 1 },
      order: order as number[],
    },
    later: before,
  }
}

function twoOrders(earlier: OrderMove, later: OrderMove): Transposed | null {
  const [one, other] = [earlier.range, later.range]
  const isApart =
    one.bottom < other.top || other.bottom < one.top || one.right < other.left || other.right < one.left
  return isApart ? { earlier, later } : null
}

/** The move that takes one back, with all that this had taken away. */
export const takenBack = (move: Move): Move =>
  move.kind === 'shift' && move.count < 0
    ? { ...move, count: -move.count, home: linesOf(move) }
    : inverse(move)

/** What is left of a deletion when some of its rows or columns come in again; null when others do. */
export function withReturned(deletion: Move, insertion: Move): Move | null {
  if (deletion.kind !== 'shift' || insertion.kind !== 'shift' || deletion.axis !== insertion.axis) return null
  const { home } = insertion
  if (!home || deletion.count > 0) return null
  const gone = linesOf(deletion)
  const left = shiftOf(
    deletion.axis,
    gone.filter(line => !home.includes(line)),
    -1,
  )
  const lines = linesOf(insertion)
  const isBack = home.every((line, i) => gone.includes(line) && placeAfter(line, left) === lines[i])
  return isBack ? left : null
}

/** The same moves in as few as can be: what was taken back at once, or sorted over, is none. */
export function shortened(moves: readonly Move[]): Move[] {
  const net: Move[] = []
  for (const move of moves) {
    if (isIdle(move)) continue
    const last = net.at(-1)
    const both = last && joined(last, move)
    if (both) net.pop()
    if (!both || !isIdle(both)) net.push(both || move)
  }
  return net
}

/** Two moves as one, where the second takes back the first or both order rows of the same columns; null otherwise. */
export function joined(first: Move, second: Move): Move | null {
  if (first.kind === 'shift' || second.kind === 'shift') {
    if (first.kind !== 'shift' || second.kind !== 'shift') return null
    const isBack = first.axis === second.axis && first.count === -second.count
    const [own, others] = [linesOf(first), linesOf(second)]
    return isBack && own.every((line, i) => line === others[i]) ? NO_MOVE : null
  }
  const [one, other] = [first.range, second.range]
  const isSame = one.left === other.left && one.right === other.right
  if (!isSame || one.bottom < other.top || other.bottom < one.top) return null
  const [top, bottom] = [Math.min(one.top, other.top), Math.max(one.bottom, other.bottom)]
  const within = ({ range }: OrderMove, row: number) => row >= range.top && row <= range.bottom
  const order = Array.from({ length: bottom - top + 1 }, (_, i) => {
    const between = within(second, top + i) ? sourceIn(second, top + i) : top + i
    const source = between !== undefined && within(first, between) ? sourceIn(first, between) : between
    return source === undefined ? undefined : source - top
  })
  if (order.every((from, to) => from === to)) return NO_MOVE
  return { kind: 'order', range: { ...one, top, bottom }, order: order as number[] }
}
