// Gone rows: a deleted row keeps its place in a list, and whatever puts the list in order moves that place too. So the row
// comes back to where it would stand if it had never been gone. A column that is gone has its cells put in order as well.
//
// An order that deleted rows or columns have a part in (`gone`) is several moves in one: they come back, all rows change
// places, and they go again.

import { placeAfter, type Shift, scattered, shiftIndex, shiftSpan } from '../shift'
import { linesOf, numbersOf } from './lines'
import { inverse, type Move, NO_MOVE, type OrderMove, type ShiftMove } from './moves'

/** The row from which a place of the block has its cells; undefined for one that was emptied. */
export const sourceIn = ({ range: { top }, order }: OrderMove, place: number): number | undefined =>
  order[place - top] === undefined ? undefined : top + order[place - top]

/** What brings the rows or columns of several deletions back. */
const returnsOf = (deletions: readonly Shift[]): ShiftMove[] =>
  deletions.toReversed().map(each => inverse({ kind: 'shift', ...each }))

const ofRows = <S extends Shift>(shifts: readonly S[]): S[] => shifts.filter(({ axis }) => axis === 'rows')
const ofColumns = <S extends Shift>(shifts: readonly S[]): S[] => shifts.filter(({ axis }) => axis === 'cols')

/** Where each deleted row stands while all of them are there, by its name; or each column. */
function standing(deletions: readonly Shift[]): Map<string, number> {
  const places = new Map<string, number>()
  for (const [i, deletion] of deletions.entries()) {
    const back = returnsOf(deletions.slice(0, i))
    const numbers = numbersOf(deletion)
    for (const [n, line] of linesOf(deletion).entries())
      places.set(`${deletion.deletion} ${numbers[n]}`, back.reduce(placeAfter, line))
  }
  return places
}

const deletionOf = (rows: ReadonlyMap<string, number>): ShiftMove => {
  const lines = [...rows.values()].sort((a, b) => a - b)
  return { kind: 'shift', ...scattered('rows', lines, -1) }
}

export interface OrderParts {
  returns: readonly ShiftMove[]
  whole: OrderMove
  deletions: readonly ShiftMove[]
}

const read = new WeakMap<OrderMove, OrderParts>()

export function orderParts(move: OrderMove): OrderParts {
  const { gone, ...plain } = move
  if (!gone) return { returns: [], whole: plain, deletions: [] }
  let parts = read.get(move)
  if (!parts) {
    const deletions = gone.after.map((each): ShiftMove => ({ kind: 'shift', ...each }))
    parts = { returns: returnsOf(gone.before), whole: wholeOrder(move, gone), deletions }
    read.set(move, parts)
  }
  return parts
}

/** The same for what stands in the columns that are left. */
export function rowParts(move: OrderMove): OrderParts {
  const { returns, whole, deletions } = orderParts(move)
  const { left, right } = move.range
  return {
    returns: ofRows(returns),
    whole: { ...whole, range: { ...whole.range, left, right } },
    deletions: ofRows(deletions),
  }
}

/** Whether the order changes what a place in the list means to those outside. */
export const hasGoneRows = ({ gone }: OrderMove): boolean => !!gone && ofRows(gone.before).length > 0

function wholeOrder(move: OrderMove, gone: NonNullable<OrderMove['gone']>): OrderMove {
  const { top, bottom } = move.range
  const [stood, stand] = [gone.before, gone.after].map(all => standing(ofRows(all)))
  const after = deletionOf(stand)
  const [old, next] = [inverse(deletionOf(stood)), inverse(after)]
  let first = Math.min(placeAfter(top, old), placeAfter(top, next))
  let last = Math.max(placeAfter(bottom, old), placeAfter(bottom, next))
  const sources = new Map<number, number>()
  for (const [name, row] of stand) {
    const from = stood.get(name) ?? row
    sources.set(row, from)
    if (from === row) continue
    first = Math.min(first, from, row)
    last = Math.max(last, from, row)
  }
  const order = Array.from({ length: last - first + 1 }, (_, i) => {
    const from = sources.get(first + i)
    if (from !== undefined) return from - first
    const place = placeAfter(first + i, after)
    const source = place < top || place > bottom ? place : sourceIn(move, place)
    return source === undefined ? undefined : placeAfter(source, old) - first
  })
  const range = { top: first, bottom: last, left: gone.left, right: gone.right }
  return { kind: 'order', range, order: order as number[] }
}

const plainShift = ({ axis, at, count, lines, deletion, nth }: Shift): Shift => ({
  ...{ axis, at, count, deletion },
  ...(lines && { lines }),
  ...(nth && { nth }),
})

/** The order as it is for what is left, when some rows or columns come in before it and go behind it. */
export function orderWithout(parts: OrderParts): Move {
  const { returns, whole, deletions } = parts
  const { range } = whole
  const columns = ofColumns(deletions)
  let span: [number, number] | null = [range.left, range.right]
  for (const shift of columns) span &&= shiftSpan(span[0], span[1], shift)
  if (!span) return NO_MOVE
  const before = returns.toReversed().map(inverse)
  const stand = standing(ofRows(deletions))
  const [old, next] = [deletionOf(standing(ofRows(before))), deletionOf(stand)]
  const top = placeAfter(range.top, next)
  const order: (number | undefined)[] = []
  for (let row = range.top; row <= range.bottom; row++) {
    if (shiftIndex(row, next) === null) continue
    const source = sourceIn(whole, row)
    const from = source === undefined ? null : shiftIndex(source, old)
    order.push(from === null ? undefined : from - top)
  }
  const isEmpty = !order.length
  if (isEmpty) order.push(0) // all are gone, and come back in their order
  const [left, right] = span
  const rest: OrderMove = {
    kind: 'order',
    range: { top, bottom: top + order.length - 1, left, right },
    order: order as number[],
  }
  // Also those that only stand beside the list: others that come back find their places by them.
  const isBeside = (first: number, last: number) => (place: number) => place >= first - 1 && place <= last + 1
  const isNear =
    [...stand.values()].some(isBeside(range.top, range.bottom)) ||
    [...standing(columns).values()].some(isBeside(range.left, range.right))
  if (!isNear || !deletions.every(({ deletion }) => deletion)) return isEmpty ? NO_MOVE : rest
  const gone = { before: before.map(plainShift), after: deletions.map(plainShift) }
  const move: OrderMove = { ...rest, gone: { ...gone, left: range.left, right: range.right } }
  read.set(move, parts)
  return move
}

export const partsOf = (move: Move): Move[] => {
  if (move.kind === 'shift') return [move]
  const { returns, whole, deletions } = orderParts(move)
  return [...returns, whole, ...deletions]
}
