// Transposing moves: the same two moves made the other way round. So undo brings the moves of a step behind all that
// others made since, and takes them back there.

import { sameValue } from '../plain'
import { placeAfter, type Shift, shiftSpan } from '../shift'
import { inverse, isIdle, type Move, NO_MOVE } from './moves'

export type ShiftMove = Extract<Move, { kind: 'shift' }>
type OrderMove = Extract<Move, { kind: 'order' }>

/** What comes out the same: first `later` as if `earlier` had not been, then `earlier` as it follows that. */
interface Transposed {
  later: Move
  earlier: Move
}

export const linesOf = ({ at, count, lines }: Shift): readonly number[] =>
  lines ?? Array.from({ length: Math.abs(count) }, (_, i) => at + i)

const numbersOf = ({ count, nth = 0 }: Shift): readonly number[] =>
  typeof nth === 'number' ? Array.from({ length: Math.abs(count) }, (_, i) => nth + i) : nth

const isRun = (numbers: readonly number[]) => numbers.at(-1)! - numbers[0] === numbers.length - 1

/** The same rows or columns at other places, one for each of them; null leaves one out. */
function placed(move: ShiftMove, places: readonly (number | null)[]): ShiftMove {
  const { axis, count, deletion, ahead, owed } = move
  const left = [...places.keys()].filter(i => places[i] !== null).sort((a, b) => places[a]! - places[b]!)
  if (!left.length) return NO_MOVE
  const lines = left.map(i => places[i]!)
  const shift: ShiftMove = { kind: 'shift', axis, at: lines[0], count: Math.sign(count) * lines.length }
  if (!isRun(lines)) shift.lines = lines
  if (!deletion) return shift
  const numbers = numbersOf(move)
  const nth = left.map(i => numbers[i])
  return {
    ...shift,
    deletion,
    ...(!isRun(nth) ? { nth } : nth[0] && { nth: nth[0] }),
    ...(ahead && { ahead }),
    ...(owed && { owed }),
  }
}

/** Only some of the rows or columns, as if the others stayed. */
export const partOf = (move: ShiftMove, isPart: (line: number) => boolean): ShiftMove =>
  placed(
    move,
    linesOf(move).map(line => (isPart(line) ? line : null)),
  )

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
  if (later.axis !== earlier.axis) return { earlier, later }
  if (earlier.count < 0 && later.count > 0) return insertedAfterDeleted(earlier, later)
  const back = inverse(earlier) as ShiftMove
  const [own, others] = [linesOf(earlier), linesOf(later)]
  const placesAfter = (lines: readonly number[], shift: ShiftMove) =>
    lines.map(line => placeAfter(line, shift))
  if (later.count > 0) {
    const moved = placed(earlier, placesAfter(own, later))
    return { earlier: moved, later: placed(later, placesAfter(others, inverse(moved) as ShiftMove)) }
  }
  if (earlier.count > 0) {
    const [ownLines, gone] = [new Set(own), new Set(others)]
    return {
      earlier: placed(
        earlier,
        own.map(line => (gone.has(line) ? null : placeAfter(line, later))),
      ),
      later: placed(
        later,
        others.map(line => (ownLines.has(line) ? null : placeAfter(line, back))),
      ),
    }
  }
  const gone = placed(later, placesAfter(others, back))
  return { earlier: placed(earlier, placesAfter(own, gone)), later: gone }
}

/**
 * Deleted rows or columns that come in again are the same ones, whoever brings them: neither move has them then. Others that
 * come in where some are missing stand behind those, unless they had another order before.
 */
function insertedAfterDeleted(earlier: ShiftMove, later: ShiftMove): Transposed {
  const [gone, come] = [linesOf(earlier), linesOf(later)]
  const isOne = !!earlier.deletion && earlier.deletion === later.deletion
  const ahead = isOne ? numbersOf(later) : later.ahead?.[earlier.deletion ?? '']
  const numbers = ahead && numbersOf(earlier)
  const left: (number | null)[] = [...gone]
  let before = 0 // missing ones that stand before the next one that comes in
  let added = 0
  const places = come.map((line, i) => {
    const gap = line - i
    for (; before < gone.length; before++) {
      const space = gone[before] - before
      if (space > gap || (space === gap && ahead && numbers![before] >= ahead[i])) break
      if (left[before] !== null) left[before]! += added
    }
    if (isOne && numbers![before] === ahead![i] && gone[before] - before === gap) {
      left[before++] = null
      return null
    }
    return gap + before + added++
  })
  for (; before < gone.length; before++) left[before]! += added
  return { earlier: placed(earlier, left), later: placed(later, places) }
}

/**
 * Deletions, and a move behind them, the other way round. What comes back meets its own deletion first: that knows its place
 * among the others.
 */
export function behindAll(deletions: readonly ShiftMove[], move: ShiftMove) {
  const others: ShiftMove[] = []
  const own: ShiftMove[] = []
  let later = move
  const pass = (list: ShiftMove[]) => {
    for (let i = list.length - 1; i >= 0; i--) {
      const turned = transpose(list[i], later) as Record<'earlier' | 'later', ShiftMove>
      list[i] = turned.earlier
      later = turned.later
    }
  }
  for (const deletion of deletions) {
    if (deletion.deletion === move.deletion) own.push(deletion)
    else {
      later = deletion
      pass(own)
      others.push(later)
    }
  }
  later = move
  pass(own)
  pass(others)
  return { deletions: [...others, ...own].filter(each => !isIdle(each)), later }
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
    earlier: placed(earlier, places),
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
  const before = placed(later, lines)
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

/** What is left of a deletion when some of its rows or columns come in again; null when others do. */
export function withReturned(deletion: Move, insertion: Move): Move | null {
  if (deletion.kind !== 'shift' || insertion.kind !== 'shift' || deletion.axis !== insertion.axis) return null
  if (deletion.count > 0 || insertion.count < 0) return null
  const { earlier, later } = insertedAfterDeleted(deletion, insertion)
  return isIdle(later) ? earlier : null
}

/** For a deletion that is to be taken back behind the moves of others: what it has to tell of its order among theirs. */
export function withOrder(deletion: ShiftMove, others: readonly Move[]): ShiftMove {
  const own = linesOf(deletion)
  const isOwn = new Set(own)
  const ahead: Record<string, number[]> = {}
  for (const [i, other] of others.entries()) {
    if (other.kind !== 'shift' || other.axis !== deletion.axis || other.count > 0 || !other.deletion) continue
    const since = others.slice(i + 1).filter(next => next.kind === 'shift' && next.axis === other.axis)
    const gaps = linesOf(other).map((line, before) =>
      (since as ShiftMove[]).reduce(placeAfter, line - before),
    )
    if (!gaps.some(gap => isOwn.has(gap - 1))) continue
    const numbers = numbersOf(other)
    ahead[other.deletion] = own.map(
      line => numbers[gaps.findIndex(gap => gap > line)] ?? Number.MAX_SAFE_INTEGER,
    )
  }
  const { ahead: _, ...move } = deletion
  return Object.keys(ahead).length ? { ...move, ahead } : move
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
    const isSame = first.deletion === second.deletion && sameValue(first.nth, second.nth)
    if (!isBack || first.owed || !(isSame || (first.count > 0 && !first.deletion))) return null
    const [own, others] = [linesOf(first), linesOf(second)]
    return own.every((line, i) => line === others[i]) ? NO_MOVE : null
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
