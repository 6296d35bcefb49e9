// Transposing moves: the same two moves made the other way round. So undo brings the moves of a step behind all that
// others made since, and takes them back there.

import { sameValue } from '../plain'
import { type Axis, besideOf, placeAfter } from '../shift'
import { areParted, besideMove, columnsAfter, orderedColumns, sortedColumns, withBoth } from './besideLists'
import { type OrderParts, orderParts, orderWithout, partsOf, sourceIn } from './goneRows'
import { bothOf, type Columns, linesOf, numbersOf, partOf, placed } from './lines'
import { inverse, isIdle, type Move, NO_MOVE, type OrderMove, type ShiftMove } from './moves'

/** What comes out the same: first `later` as if `earlier` had not been, then `earlier` as it follows that. */
interface Transposed {
  later: Move
  earlier: Move
}

/** Null when both put the same rows in order: then the later order is the one that counts. */
export function transpose(earlier: Move, later: Move): Transposed | null {
  const list = inLists(earlier, later)
  if (!list || !areParted(earlier, later)) return list
  const beside = inLists(besideMove(earlier), besideMove(later)) ?? list
  const columns = sortedColumns(earlier, later)
  return {
    earlier: withBoth(list.earlier, beside.earlier, columns, list.later),
    later: withBoth(list.later, beside.later, columns, inverse(list.earlier)),
  }
}

/** The same for the records of lists alone. */
function inLists(earlier: Move, later: Move): Transposed | null {
  if (later.kind === 'order' && later.gone) return beforeParts(earlier, later)
  if (earlier.kind === 'order' && earlier.gone) return behindParts(earlier, later)
  if (earlier.kind === 'shift')
    return later.kind === 'shift' ? twoShifts(earlier, later) : orderAfterShift(earlier, later)
  return later.kind === 'shift' ? shiftAfterOrder(earlier, later) : twoOrders(earlier, later)
}

/** The parts of an order with those of one deletion outermost: whatever lacks the same rows has to meet them first. */
export function partsAround({ returns, whole, deletions }: OrderParts, name: string): OrderParts {
  const isIts = ({ deletion }: ShiftMove) => deletion === name
  const back = [...returns]
  for (let i = back.findIndex(isIts); i > 0; i--) {
    const { earlier, later } = twoShifts(back[i - 1], back[i])
    back.splice(i - 1, 2, later, earlier)
  }
  const gone = [...deletions]
  for (let i = gone.findIndex(isIts); i >= 0 && i < gone.length - 1; i++) {
    const { earlier, later } = twoShifts(gone[i], gone[i + 1])
    gone.splice(i, 2, later, earlier)
  }
  return { returns: back, whole, deletions: gone }
}

function partsFor(order: OrderMove, { deletion }: Partial<ShiftMove>): Move[] {
  const parts = orderParts(order)
  const { returns, whole, deletions } = deletion ? partsAround(parts, deletion) : parts
  return [...returns, whole, ...deletions]
}

/** Each part of an order that gone rows have a part in is met by itself. */
function beforeParts(earlier: Move, later: OrderMove): Transposed | null {
  const parts: Move[] = []
  let own = earlier
  for (const part of partsFor(later, earlier as Partial<ShiftMove>)) {
    const turned = inLists(own, part)
    if (!turned) return null
    own = turned.earlier
    parts.push(turned.later)
  }
  return asOrder(parts, own)
}

function behindParts(earlier: OrderMove, later: Move): Transposed | null {
  const parts: Move[] = []
  let next = later
  for (const part of partsFor(earlier, later as Partial<ShiftMove>).toReversed()) {
    const turned = inLists(part, next)
    if (!turned) return null
    next = turned.later
    parts.push(inverse(turned.earlier))
  }
  const back = asOrder(parts, inverse(next))
  return back && { earlier: inverse(back.later), later: inverse(back.earlier) }
}

/** Parts as one order again. Rows that go in them without having come are the ones that `own` had taken: it has them again. */
function asOrder(parts: readonly Move[], own: Move): Transposed | null {
  const all = parts.flatMap(partsOf).filter(part => !isIdle(part))
  const at = all.findIndex(({ kind }) => kind === 'order')
  if (at < 0) return { later: NO_MOVE, earlier: own }
  const returns = all.slice(0, at) as ShiftMove[]
  const nameOf = (deletion: string | undefined, n: number) => `${deletion} ${n}`
  const come = new Set(returns.flatMap(each => numbersOf(each).map(n => nameOf(each.deletion, n))))
  const deletions: ShiftMove[] = []
  let taken: ShiftMove | null = null
  for (const part of all.slice(at + 1) as ShiftMove[]) {
    let deletion = part
    if (taken) ({ earlier: taken, later: deletion } = twoShifts(taken, part))
    const numbers = numbersOf(deletion)
    const lines = linesOf(deletion)
    const isCome = new Set(lines.filter((_, i) => come.has(nameOf(deletion.deletion, numbers[i]))))
    const left = partOf(deletion, line => isCome.has(line))
    if (left.count) deletions.push(left)
    if (isCome.size === lines.length) continue
    const rest = placed(
      deletion,
      lines.map(line => (isCome.has(line) ? null : placeAfter(line, left))),
    )
    if (taken) return null
    taken = rest
  }
  const later = orderWithout({ returns, whole: all[at] as OrderMove, deletions })
  if (!taken) return { later, earlier: own }
  if (isIdle(own)) return { later, earlier: taken }
  const isOne = own.kind === 'shift' && own.deletion === taken.deletion && own.count < 0
  return isOne ? { later, earlier: bothOf(taken, own) } : null
}

/** Of two moves that were made at the same time, each as it is made behind the other; null as above. */
export function crossed(ours: Move, theirs: Move): { ours: Move; theirs: Move } | null {
  if (ours.kind === 'order' && isNewRows(theirs)) {
    const both = crossed(theirs, amongNew(ours, theirs as ShiftMove))
    return both && { ours: both.theirs, theirs: both.ours }
  }
  const turned = transpose(inverse(ours), theirs)
  if (!turned) return null
  const own = inverse(turned.earlier)
  return { ours: amongGone(own, turned.later), theirs: amongGone(turned.later, own) }
}

/** What is gone from an order tells which of the new rows, as of a deletion without a name, come into its place behind it. */
function amongNew(order: OrderMove, rows: ShiftMove): OrderMove {
  const { gone } = order
  if (!gone) return order
  const before = gone.before.map(deletion => {
    const ahead = rows.ahead?.[deletion.deletion ?? '']
    const first = (n: number) => {
      const i = ahead ? ahead.findIndex(next => next > n) : 0
      return i < 0 ? rows.count : i
    }
    return { ...deletion, ahead: { ...deletion.ahead, '': numbersOf(deletion).map(first) } }
  })
  return { ...order, gone: { ...gone, before } }
}

const isNewRows = (move: Move): boolean =>
  move.kind === 'shift' && move.axis === 'rows' && move.count > 0 && !move.deletion

/** What comes in where the other one has just taken something away knows which of the two stands first. */
function amongGone(move: Move, other: Move): Move {
  if (move.kind !== 'shift' || move.count <= 0) return move
  const gone = new GoneLines()
  gone.follow(other)
  const told = inverse(gone.withOrder(inverse(move), true))
  const deletion = other.kind === 'shift' && other.count < 0 && !move.deletion ? other.deletion : undefined
  return deletion ? { ...told, unheard: [...(told.unheard ?? []), deletion] } : told
}

function twoShifts(earlier: ShiftMove, later: ShiftMove): { earlier: ShiftMove; later: ShiftMove } {
  if (later.axis !== earlier.axis) return { earlier, later }
  if (earlier.count < 0 && later.count > 0) return insertedAfterDeleted(earlier, later)
  const back = inverse(earlier)
  const [own, others] = [linesOf(earlier), linesOf(later)]
  const placesAfter = (lines: readonly number[], shift: ShiftMove) =>
    lines.map(line => placeAfter(line, shift))
  if (later.count > 0) {
    const moved = placed(earlier, placesAfter(own, later))
    return { earlier: moved, later: placed(later, placesAfter(others, inverse(moved))) }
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
function insertedAfterDeleted(
  earlier: ShiftMove,
  later: ShiftMove,
): { earlier: ShiftMove; later: ShiftMove } {
  const [gone, come] = [linesOf(earlier), linesOf(later)]
  const isOne = !!earlier.deletion && earlier.deletion === later.deletion
  const ahead = isOne ? numbersOf(later) : later.ahead?.[earlier.deletion ?? '']
  const numbers = ahead && numbersOf(earlier)
  const indexes = (all: readonly number[] = []) => new Map(all.map((n, i) => [n, i]))
  const known = indexes(isOne ? numbers : [])
  // Rows that were sorted since are not in the order of their numbers.
  const ranks = indexes(isOne ? ahead : later.sorted?.[earlier.deletion ?? ''])
  const isBehind = (missing: number, i: number) => {
    const both = [numbers![missing], ahead![i]]
    const [own, next] = both.every(n => ranks.has(n)) ? both.map(n => ranks.get(n)!) : both
    return own >= next
  }
  const left: (number | null)[] = [...gone]
  let before = 0 // missing ones that stand before the next one that comes in
  let added = 0
  const places = come.map((line, i) => {
    const gap = line - i
    const own = isOne ? (known.get(ahead![i]) ?? -1) : -1
    const isBack = own >= before && gone[own] - own === gap
    for (; before < gone.length; before++) {
      const space = gone[before] - before
      if (isBack ? before === own : space > gap || (space === gap && ahead && isBehind(before, i))) break
      if (left[before] !== null) left[before]! += added
    }
    if (isBack) {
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

/**
 * Rows that one inserted while another put the list in order: they go with the ones that they stand above. At either end of the
 * list they stay. `deletion` takes them away before the order.
 */
function alongOrder(deletion: ShiftMove, move: OrderMove): { earlier: ShiftMove; later: OrderMove } {
  const { range } = move
  const back = inverse(deletion)
  const [top, bottom] = [range.top, range.bottom].map(row => placeAfter(row, back))
  const lines = linesOf(deletion)
  const missing = new Set(lines.filter(line => line > top && line < bottom))
  const sources: (number | undefined)[] = []
  const put = (row: number) => {
    if (missing.has(row - 1)) put(row - 1)
    missing.delete(row)
    sources.push(row)
  }
  for (const place of rowsOf(move)) {
    const source = sourceIn(move, place)
    if (source === undefined) sources.push(undefined)
    else put(placeAfter(source, back))
  }
  sources.push(...missing)
  const places = new Map(sources.map((row, i) => [row, top + i]))
  return {
    earlier: placed(
      deletion,
      lines.map(line => places.get(line) ?? line),
    ),
    later: {
      ...move,
      range: { ...range, top, bottom },
      order: sources.map(row => (row === undefined ? row : row - top)) as number[],
    },
  }
}

const withColumns = (move: OrderMove, insertion: ShiftMove): OrderMove => ({
  ...move,
  range: { ...move.range, ...columnsAfter(move.range, insertion) },
})

/** The order as it is while rows or columns are there again that were gone when it was made. */
const orderWith = (move: OrderMove, back: ShiftMove): OrderMove =>
  back.axis === 'cols' ? withColumns(move, back) : spread(move, row => placeAfter(row, back))

function orderAfterShift(earlier: ShiftMove, later: OrderMove): Transposed {
  const back = inverse(earlier)
  if (earlier.axis === 'cols') {
    const isGone = earlier.count < 0
    const rest = { returns: [earlier], whole: later, deletions: [back] }
    return { earlier, later: isGone ? withColumns(later, back) : orderWithout(rest) }
  }
  if (earlier.count < 0 && !earlier.deletion) return alongOrder(earlier, later)
  // A deleted row stays out of the order, and comes back to its place.
  if (earlier.count < 0) return { earlier, later: spread(later, row => placeAfter(row, back)) }

  // An inserted row was sorted along.
  const own = linesOf(earlier)
  const { top, bottom } = later.range
  const rows = rowsOf(later)
  const placeOf = new Map(rows.map(place => [sourceIn(later, place), place]))
  const emptied = rows.filter(place => sourceIn(later, place) === undefined)
  const places = own.map(line =>
    line < top || line > bottom ? line : (placeOf.get(line) ?? emptied.pop() ?? line),
  )
  const moved = placed(earlier, places)
  return {
    earlier: moved,
    later: orderWithout({ returns: [earlier], whole: later, deletions: [inverse(moved)] }),
  }
}

function shiftAfterOrder(earlier: OrderMove, later: ShiftMove): Transposed | null {
  if (later.axis === 'cols') {
    const rest = { returns: [inverse(later)], whole: earlier, deletions: [later] }
    return { earlier: later.count > 0 ? withColumns(earlier, later) : orderWithout(rest), later }
  }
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
  const left = orderWithout({ returns: [inverse(before)], whole: earlier, deletions: [later] })
  return { earlier: left, later: before }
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
  // Beside a list, others may have deleted the same row by another name.
  const beside = insertedAfterDeleted(besideOf(deletion), besideOf(insertion))
  return isIdle(later) && isIdle(beside.later) ? earlier : null
}

interface GoneLine {
  /** Its number in the deletion. */
  n: number
  /** The index of the next one that is left. */
  gap: number
}

/**
 * Where missing ones stand after the shift. What comes into the very place of one stands behind it, unless it says otherwise. Of
 * those that went together, the numbers tell it.
 */
function gapsAfter(deletion: string, shift: ShiftMove): (line: GoneLine) => number {
  if (shift.count < 0) return ({ gap }) => placeAfter(gap, shift)
  const comeBefore = (gap: number) => (gap ? placeAfter(gap - 1, shift) - (gap - 1) : 0)
  const ahead = shift.deletion === deletion ? numbersOf(shift) : shift.ahead?.[deletion]
  if (!ahead) return ({ gap }) => gap + comeBefore(gap)
  const lines = linesOf(shift)
  // Of those that come into one place, the highest number up to each: ascending, so it can be searched.
  const highest: number[] = []
  for (const [i, n] of ahead.entries())
    highest.push(i && lines[i] === lines[i - 1] + 1 ? Math.max(highest[i - 1], n) : n)
  return ({ n, gap }) => {
    let low = comeBefore(gap)
    let high = comeBefore(gap + 1)
    while (low < high) {
      const middle = (low + high) >> 1
      if (highest[middle] <= n) low = middle + 1
      else high = middle
    }
    return gap + low
  }
}

/** Longer insertions tell nothing of this to other devices: formulas forget what they lack when so much comes or goes. */
const MOST_TOLD = 1000

/** Which rows and columns of a sheet are gone after some moves, and where: what comes in tells how it stands among those. */
export class GoneLines {
  /** By their axis and deletion, in their order. */
  readonly #gone = new Map<string, { axis: Axis; deletion: string; lines: GoneLine[] }>()
  /** Of the list that was sorted meanwhile. */
  #columns: Columns | null = null
  /** The same for what stands beside that, and the moves that it has yet to follow. */
  #beside: GoneLines | null = null
  #unread: Move[] = []

  follow(move: Move): void {
    this.#columns = orderedColumns(this.#columns, move)
    this.#unread.push(besideMove(move))
    for (const part of partsOf(move)) {
      if (part.kind !== 'shift') continue
      const { axis, count, deletion } = part
      for (const gone of this.#gone.values()) {
        if (gone.axis !== axis) continue
        const gapOf = gapsAfter(gone.deletion, part)
        for (const line of gone.lines) line.gap = gapOf(line)
      }
      if (!deletion) continue
      const name = `${axis} ${deletion}`
      const numbers = numbersOf(part)
      const known = this.#gone.get(name)?.lines ?? []
      const isBack = new Set(count > 0 ? numbers : [])
      const next = count > 0 ? [] : linesOf(part).map((line, i) => ({ n: numbers[i], gap: line - i }))
      const lines = [...known.filter(({ n }) => !isBack.has(n)), ...next]
      if (known.length) lines.sort((a, b) => a.gap - b.gap || a.n - b.n)
      if (lines.length) this.#gone.set(name, { axis, deletion, lines })
      else this.#gone.delete(name)
    }
  }

  /**
   * A deletion that comes next and is to be taken back, with its order among those that went right beside it; or among all, where
   * what stands between may have gone on another device, so that no place says it.
   */
  withOrder(deletion: ShiftMove, isAmongAll = false): ShiftMove {
    return this.#inBoth(deletion, (gone, own) => gone.#withOrder(own, isAmongAll))
  }

  /** Whatever comes in tells its order in the list that was sorted meanwhile and that beside it. */
  #inBoth(move: ShiftMove, tell: (gone: GoneLines, own: ShiftMove) => ShiftMove): ShiftMove {
    const list = tell(this, move)
    const columns = move.axis === 'rows' ? (move.beside ?? this.#columns) : null
    if (!columns) return list
    this.#beside ??= new GoneLines()
    for (const each of this.#unread.splice(0)) this.#beside.follow(each)
    return withBoth(list, tell(this.#beside, besideOf(move)), columns) as ShiftMove
  }

  #withOrder(deletion: ShiftMove, isAmongAll: boolean): ShiftMove {
    const own = linesOf(deletion)
    const isOwn = new Set(own)
    const isBeside = ({ gap }: GoneLine) => isOwn.has(gap - 1)
    const isAll = isAmongAll && own.length <= MOST_TOLD
    return this.#told(deletion, own, lines => isAll || lines.some(isBeside))
  }

  /** An insertion that comes next, with its order among all. */
  withPlaces(insertion: ShiftMove): ShiftMove {
    if (insertion.count > MOST_TOLD) return insertion
    return this.#inBoth(insertion, (gone, own) => gone.#withPlaces(own))
  }

  #withPlaces(insertion: ShiftMove): ShiftMove {
    // What is missing in the very place of new ones stands before them.
    const told = this.#told(
      insertion,
      linesOf(insertion).map((line, i) => line - i),
      () => true,
    )
    const { ahead, sorted } = insertion
    return {
      ...told,
      ...(ahead && { ahead: { ...told.ahead, ...ahead } }),
      ...(sorted && { sorted: { ...told.sorted, ...sorted } }),
    }
  }

  #told(move: ShiftMove, places: readonly number[], isMeant: (lines: readonly GoneLine[]) => boolean) {
    const ahead: Record<string, readonly number[]> = {}
    const sorted: Record<string, readonly number[]> = {}
    for (const { axis, deletion, lines } of this.#gone.values()) {
      if (axis !== move.axis || deletion === move.deletion || !isMeant(lines)) continue
      if (lines.some(({ n }, i) => n < lines[i - 1]?.n)) sorted[deletion] = lines.map(({ n }) => n)
      let next = 0
      const numbers = places.map(place => {
        while (lines[next]?.gap <= place) next++
        return lines[next]?.n ?? Number.MAX_SAFE_INTEGER
      })
      // Without a word, it stands behind all.
      if (numbers[0] < Number.MAX_SAFE_INTEGER || move.ahead?.[deletion]) ahead[deletion] = numbers
    }
    if (!Object.keys(ahead).length) return move
    const told = { ...move, ahead: { ...move.ahead, ...ahead } }
    return Object.keys(sorted).length ? { ...told, sorted: { ...move.sorted, ...sorted } } : told
  }
}

/** A deletion that is to be taken back, with its order among the moves that were made before it. */
export function withOrder(deletion: ShiftMove, since: readonly Move[]): ShiftMove {
  const gone = new GoneLines()
  for (const move of since) gone.follow(move)
  return gone.withOrder(deletion)
}

/** Moves whose orders tell where the rows stand that are gone by then: what others put in beside these meets them there. */
export function withGone(moves: readonly Move[]): Move[] {
  let gone: ShiftMove[] = []
  return moves.map(move => {
    if (move.kind === 'shift' && move.count < 0 && move.deletion) {
      gone.push(move)
      return move
    }
    const returns = gone.toReversed().map(inverse)
    const isPlain = move.kind === 'order' && !move.gone && returns.length > 0
    const whole = isPlain ? returns.reduce(orderWith, move) : null
    const told = whole ? orderWithout({ returns, whole, deletions: gone }) : move
    let next = move
    gone = gone
      .toReversed()
      .flatMap((deletion): ShiftMove[] => {
        const turned = transpose(deletion, next)
        if (turned?.earlier.kind !== 'shift') return []
        next = turned.later
        return isIdle(turned.earlier) ? [] : [turned.earlier]
      })
      .toReversed()
    return told
  })
}

/** Moves that follow others, whose insertions tell how they stand among all that is gone. */
export function withPlaces(moves: readonly Move[], earlier: readonly Move[]): Move[] {
  const gone = new GoneLines()
  for (const move of earlier) gone.follow(move)
  return moves.map(move => {
    const told = move.kind === 'shift' && move.count > 0 ? gone.withPlaces(move) : move
    gone.follow(move)
    return told
  })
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

/** Whether some rows of the block are gone after the order. */
const drops = ({ range, order }: OrderMove): boolean =>
  Array.from(order).filter(from => from !== undefined).length <= range.bottom - range.top

/** Two moves as one, where the second takes back the first or both order rows of the same columns; null otherwise. */
export function joined(first: Move, second: Move): Move | null {
  if (first.kind === 'shift' || second.kind === 'shift') {
    if (first.kind !== 'shift' || second.kind !== 'shift') return null
    const isBack =
      first.axis === second.axis &&
      first.count === -second.count &&
      sameValue(linesOf(besideOf(first)), linesOf(besideOf(second)))
    const isSame = first.deletion === second.deletion && sameValue(first.nth, second.nth)
    if (!isBack || first.owed || !(isSame || (first.count > 0 && !first.deletion))) return null
    const [own, others] = [linesOf(first), linesOf(second)]
    return own.every((line, i) => line === others[i]) ? NO_MOVE : null
  }
  const back = inverse(first)
  const isSameOrder = Array.from(back.order).every((from, to) => from === (second.order[to] ?? undefined))
  const isBack = isSameOrder && back.order.length === second.order.length
  // Also rows that were dropped: only undo brings them back.
  if (isBack && sameValue(back.range, second.range) && sameValue(back.gone, second.gone)) return NO_MOVE
  if (first.gone || second.gone || drops(first) || drops(second)) return null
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
