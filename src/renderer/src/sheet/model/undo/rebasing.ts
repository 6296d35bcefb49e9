// Rebasing: an edit as it reads once others have moved rows and columns after it, and two edits read as one.

import { sameValue } from '../plain'
import { movedEntry } from '../positions'
import { isIdle, type Move, NO_MOVE } from '../together/moves'
import { joined, transpose, withReturned } from '../together/transpose'
import type { Workbook } from '../workbook'
import {
  type Edit,
  followKey,
  MAP,
  type MapWrites,
  movesOn,
  type SheetMove,
  traceKey,
  type Write,
} from './edits'

export interface Rebased {
  edit: Edit
  /** The moves after it as if it had never been. */
  later: SheetMove[]
}

/** Brings an edit behind the moves that came after it; null when others have ordered the same rows since. */
export function rebase(book: Workbook, edit: Edit, later: readonly SheetMove[]): Rebased | null {
  if (!later.length) return { edit, later: [] }
  let moves = edit.moves
  const before: SheetMove[] = []
  for (const each of later) {
    const { sheetId, takesBack } = each
    let other = each.move
    const next: SheetMove[] = []
    for (const own of moves.toReversed()) {
      const isMet = own.sheetId === sheetId && !isIdle(other)
      const turned = isMet ? met(own.move, other, takesBack) : { earlier: own.move, later: other }
      if (!turned) return null
      other = turned.later
      if (!isIdle(turned.earlier)) next.unshift({ ...own, move: turned.earlier })
    }
    moves = next
    if (!isIdle(other)) before.push({ ...each, move: other })
  }
  const maps = edit.maps.map(({ path, writes }) => ({
    path,
    writes: writes
      .flatMap(write => movedWrite(book, path, write, before, later))
      // Rows that went, and that others have brought back, may lack some of it.
      .map(write =>
        write.to === null
          ? { ...write, to: followKey(path[1], movesOn(moves, path[0]), write.from!) }
          : write,
      ),
  }))
  return { edit: { ...edit, moves, maps }, later: before }
}

function movedWrite(
  book: Workbook,
  path: readonly string[],
  write: Write,
  before: readonly SheetMove[],
  later: readonly SheetMove[],
): Write[] {
  const from = write.from === null ? null : entryAfter(book, path, write.from, write.before, before)
  const to = write.to === null ? null : entryAfter(book, path, write.to, write.after, later)
  // Its row or column went with others.
  if ((write.from !== null && !from) || (write.to !== null && !to)) return []
  return [{ from: from?.[0] ?? null, to: to?.[0] ?? null, before: from?.[1] ?? null, after: to?.[1] ?? null }]
}

function entryAfter(
  book: Workbook,
  [id, part]: readonly string[],
  k: string,
  value: unknown,
  moves: readonly SheetMove[],
): [string, unknown] | null {
  const on = id === undefined ? null : book.sheet(id)
  let entry: [string, unknown] | null = [k, value]
  for (const { sheetId, move } of moves) {
    const sheet = book.sheet(sheetId)
    if (on && sheet && entry) entry = movedEntry(on, part, entry[0], entry[1], sheet, move)
  }
  return entry
}

/** An own move, and one that came later, the other way round. Others may have taken it back by that, in part or whole. */
function met(own: Move, later: Move, takesBack?: boolean): { earlier: Move; later: Move } | null {
  const left = withReturned(own, later) ?? (takesBack ? joined(own, later) : null)
  return left && (isIdle(left) || left.kind === 'shift')
    ? { earlier: left, later: NO_MOVE }
    : transpose(own, later)
}

/** The moves of both, without those that were taken back at once. */
function joinedMoves(moves: readonly SheetMove[]): SheetMove[] {
  const net: SheetMove[] = []
  for (const next of moves) {
    const last = net.findLastIndex(({ sheetId }) => sheetId === next.sheetId)
    const both = last < 0 ? null : joined(net[last].move, next.move)
    if (!both) net.push(next)
    else if (isIdle(both)) net.splice(last, 1)
    else net[last] = { ...next, move: both }
  }
  return net
}

const isSame = ({ before, after }: Write) => sameValue(before, after)

/** Two edits of which nothing came between, as one. */
export function join(first: Edit, second: Edit): Edit {
  // A sheet that the first one made goes as a whole.
  const made = new Set(
    first.maps.flatMap(({ path, writes }) =>
      path.length ? [] : writes.flatMap(({ to, after }) => (after === MAP ? [to] : [])),
    ),
  )
  const isLeft = (sheetId: string | undefined) => !made.has(sheetId ?? null)
  const later = second.moves.filter(({ sheetId }) => isLeft(sheetId))
  const moves = joinedMoves([...first.moves, ...later])
  const isNet = moves.length < first.moves.length + later.length
  const maps = new Map<string, MapWrites>(first.maps.map(each => [each.path.join('\n'), each]))
  const names = new Set(maps.keys())
  for (const { path, writes } of second.maps) {
    if (!isLeft(path[0])) continue
    names.add(path.join('\n'))
    maps.set(path.join('\n'), {
      path,
      writes: bothWrites(maps.get(path.join('\n'))?.writes ?? [], writes, path, first, later),
    })
  }
  for (const name of names) {
    const { path, writes } = maps.get(name)!
    const isTouched = second.maps.some(each => each.path.join('\n') === name)
    const moved = isTouched ? writes : bothWrites(writes, [], path, first, later)
    const left = isNet && path.length === 2 ? withoutReturned(moved, path[1], movesOn(moves, path[0])) : moved
    if (left.length) maps.set(name, { path, writes: left })
    else maps.delete(name)
  }
  const order = first.order ?? second.order
  return {
    moves,
    maps: [...maps.values()],
    order: order && { before: order.before, after: (second.order ?? order).after },
    side: [...first.side, ...second.side],
    heard: Math.min(first.heard, second.heard),
    size: Math.max(first.size, second.size),
  }
}

function bothWrites(
  first: readonly Write[],
  second: readonly Write[],
  [id, part]: readonly string[],
  { moves: earlier }: Edit,
  later: readonly SheetMove[],
): readonly Write[] {
  const [back, forth] = [movesOn(earlier, id), movesOn(later, id)]
  if (!second.length && !forth.length) return first
  if (!first.length && !back.length) return second
  const known = new Map(first.map(write => [write.to, write]))
  const both: Write[] = []
  for (const write of second) {
    const was = write.from === null ? undefined : known.get(write.from)
    if (was) known.delete(write.from)
    const from = was ? was.from : write.from === null ? null : traceKey(part, back, write.from)
    // What others wrote in between stays.
    const isContinued = was && (was.after === MAP || sameValue(was.after, write.before))
    const before = isContinued ? was.before : write.before
    const next = { from, to: write.to, before, after: write.after }
    if (from === null ? write.to !== null : write.to === null || !isSame(next)) both.push(next)
  }
  for (const write of first) {
    if (write.to !== null && known.get(write.to) !== write) continue
    both.push(write.to === null ? write : { ...write, to: followKey(part, forth, write.to) })
  }
  return both
}

/** Where a row went and came back, what was lost with it and what came back with it are one entry. */
function withoutReturned(writes: readonly Write[], part: string, moves: readonly Move[]): Write[] {
  const byPlace = new Map<string | null, Write>()
  const rest: Write[] = []
  for (const write of writes) {
    const from = write.from ?? (write.to === null ? null : traceKey(part, moves, write.to))
    const to = write.to ?? (write.from === null ? null : followKey(part, moves, write.from))
    const next = { ...write, from, to }
    const other = from === null ? undefined : byPlace.get(from)
    if (from === null) rest.push(next)
    else if (!other) byPlace.set(from, next)
    else
      byPlace.set(
        from,
        write.from === null ? { ...other, after: write.after } : { ...next, after: other.after },
      )
  }
  return [...byPlace.values(), ...rest].filter(write => !isSame(write) || write.from === null)
}
