// Rebasing: an edit as it reads once others have moved rows and columns after it, and two edits read as one.

import { isRecord } from '../../../../../common/cleaning'
import { PlaceIndex } from '../../../lib/yjs'
import { sameValue } from '../plain'
import type { CellRecord } from '../records'
import { renameSheetIn } from '../references'
import type { Shift } from '../shift'
import { isIdle, type Move, type Owed } from '../together/moves'
import { GoneLines, joined, transpose } from '../together/transpose'
import type { Workbook } from '../workbook'
import { afterMoves, type Claimed, type Entry, withoutOwn } from './crossing'
import {
  type Edit,
  followKey,
  MAP,
  MapCopy,
  type MapWrites,
  movesOn,
  type SheetMove,
  traceKey,
  type Write,
} from './edits'
import { blocksAfter, blocksAlong, blocksBefore, type MovedBlock, placeIn, withBlocks } from './movedBlocks'

/** Cells that others have cut and pasted elsewhere, or the name that they gave a sheet in place of a former one. */
export type Change = SheetMove | { blocks: readonly MovedBlock[] } | { names: Renamed }

export const isMove = (change: Change): change is SheetMove => 'move' in change

export interface Rebased {
  edit: Edit
  /** The changes after it as if it had never been. */
  later: Change[]
}

/** What others have left to a deletion of the edit, and how many of their moves it has followed. */
type Left = Claimed & { sheetId: string; since: number }

/** The moves of an edit behind those that came after it, and these as if it had never been. */
function movesBehind(book: Workbook, edit: Edit, later: readonly SheetMove[]) {
  let moves = edit.moves
  const before: SheetMove[] = []
  const left: Left[] = []
  for (const each of later) {
    const { sheetId } = each
    let other = each.move
    let claimed: Claimed[] = []
    const next: SheetMove[] = []
    for (const own of moves.toReversed()) {
      const isMet = own.sheetId === sheetId && !isIdle(other)
      const turned = isMet ? transpose(own.move, other) : { earlier: own.move, later: other }
      if (!turned) return null
      other = turned.later
      if (isMet) ({ move: other, claimed } = withoutOwn(book, sheetId, other, turned.earlier, claimed))
      if (!isIdle(turned.earlier)) next.unshift({ ...own, move: turned.earlier })
    }
    moves = next
    if (!isIdle(other)) before.push({ ...each, move: other })
    left.push(...claimed.map(one => ({ ...one, sheetId, since: before.length })))
  }
  return { moves, before, left }
}

/** A deletion that says nothing of others. */
function withoutOrder<S extends Shift>({ ahead: _, sorted: __, beside, ...shift }: S): S {
  return { ...shift, ...(beside && { beside: { ...beside, shift: withoutOrder(beside.shift) } }) } as S
}

/** What deletions leave to those of others when they are taken back. */
const withOwed = (
  moves: readonly SheetMove[],
  owed: readonly { sheetId: string; one: Owed }[],
): SheetMove[] =>
  moves.map((own, i) => {
    const { sheetId, move } = own
    if (move.kind !== 'shift' || move.count > 0) return own
    const isFirst = moves.findIndex(each => each.sheetId === sheetId) === i
    const ofThese = isFirst ? owed.flatMap(each => (each.sheetId === sheetId ? [each.one] : [])) : []
    const { owed: _, ...deletion } = withoutOrder(move)
    return { sheetId, move: { ...deletion, ...(ofThese.length && { owed: ofThese }) } }
  })

/**
 * An edit whose deletions tell, once they are taken back, how they stand among all that is gone by then. This window's order of
 * them need not be that of the others, who may have heard of some of them first.
 */
export function amongGone(edit: Edit): Edit {
  if (!edit.moves.some(({ move }) => move.kind === 'shift' && move.count < 0)) return edit
  const sheets = new Map<string, GoneLines>()
  const goneOn = (sheetId: string) => {
    const gone = sheets.get(sheetId) ?? new GoneLines()
    if (!sheets.has(sheetId)) for (const move of edit.earlier?.[sheetId] ?? []) gone.follow(move)
    sheets.set(sheetId, gone)
    return gone
  }
  const moves = edit.moves.map(({ sheetId, move }): SheetMove => {
    const gone = goneOn(sheetId)
    const told = move.kind === 'shift' && move.count < 0 ? gone.withOrder(move) : move
    gone.follow(move)
    return { sheetId, move: told }
  })
  return { ...edit, moves }
}

/** Brings an edit behind what others have changed after it; null when they have ordered the same rows since. */
export function rebase(book: Workbook, edit: Edit, later: readonly Change[], isFirst = true): Rebased | null {
  const end = later.findIndex(change => !isMove(change))
  const moves = (end < 0 ? later : later.slice(0, end)) as readonly SheetMove[]
  const first = behindMoves(book, edit, moves, isFirst)
  if (!first || end < 0) return first
  const change = later[end] as Exclude<Change, SheetMove>
  const next =
    'blocks' in change ? behindBlocks(book, first.edit, change.blocks) : behindNames(first.edit, change.names)
  const rest = rebase(book, next.edit, later.slice(end + 1), false)
  return rest && { edit: rest.edit, later: [...first.later, ...next.later, ...rest.later] }
}

/** An edit that has renamed a sheet itself knows both names. */
function behindNames(edit: Edit, names: Renamed): Rebased {
  if (renamedBy(edit).length) return { edit, later: [{ names }] }
  const renamed = ({ path, writes }: MapWrites): MapWrites => ({
    path,
    writes: writes.map(write =>
      write.to === 'name'
        ? write
        : { ...write, before: underNames(write.before, names), after: underNames(write.after, names) },
    ),
  })
  return { edit: { ...edit, maps: edit.maps.map(renamed) }, later: [{ names }] }
}

/**
 * What the edit wrote in cells that others have cut since is where these are now. An edit that has moved cells itself left them
 * there, unless their former places went along.
 */
function behindBlocks(book: Workbook, edit: Edit, blocks: readonly MovedBlock[]): Rebased {
  const earlier = blocksBefore(book, blocks, edit.moves)
  const own = edit.blocks?.length ? blocksAlong(edit.blocks, blocks) : null
  if (own && !own.isAlong) return { edit, later: [{ blocks: earlier }] }
  const maps = new Map<string, { path: readonly string[]; writes: Write[] }>()
  const put = (path: readonly string[], write: Write) => {
    const known = maps.get(path.join('\n')) ?? { path, writes: [] }
    known.writes.push(write)
    maps.set(path.join('\n'), known)
  }
  /** Where something came to: in the sheet as it stands after the edit, and for what the edit deleted as it stood before. */
  const taken = { from: new Set<string>(), to: new Set<string>() }
  const apart: [readonly string[], Write][] = []
  for (const { path, writes } of edit.maps) {
    const [id, part] = path
    for (const write of writes) {
      const from = part === 'cells' || part === 'comments' ? placeIn(earlier, id, write.from) : null
      const to = part === 'cells' || part === 'comments' ? placeIn(blocks, id, write.to) : null
      const place = to ?? from
      const value = (record: unknown, all: readonly MovedBlock[], k: string | null) =>
        part === 'cells' ? withBlocks(book, all, id, k, record as CellRecord | null) : record
      const next = {
        ...write,
        ...{ from: from?.k ?? write.from, to: to?.k ?? write.to },
        ...{ before: value(write.before, earlier, write.from), after: value(write.after, blocks, write.to) },
      }
      if (!place) apart.push([path, next])
      else {
        if (from) taken.from.add(`${from.id} ${part} ${from.k}`)
        if (to) taken.to.add(`${to.id} ${part} ${to.k}`)
        put([place.id, part], next)
      }
    }
  }
  // Others have pasted over the rest.
  for (const [path, write] of apart) {
    const side = write.to === null ? 'from' : 'to'
    if (!taken[side].has(`${path[0]} ${path[1]} ${write[side]}`)) put(path, write)
  }
  const next = { ...edit, maps: [...maps.values()], ...(own && { blocks: own.blocks }) }
  return { edit: next, later: [{ blocks: earlier }] }
}

function behindMoves(
  book: Workbook,
  edit: Edit,
  later: readonly SheetMove[],
  isFirst: boolean,
): Rebased | null {
  if (!later.length) return { edit, later: [] }
  const behind = movesBehind(book, edit, later)
  if (!behind) return null
  const { moves, before, left } = behind
  const owed: { sheetId: string; one: Owed }[] = []
  const goneWrites = (
    [sheetId, part]: readonly string[],
    from: Entry,
    { since = 0, born }: { since?: number; born?: Write['born'] } = {},
  ): Write[] => {
    const entry = afterMoves(book, [sheetId, part], from, before.slice(since))
    if (entry?.gone) owed.push({ sheetId, one: { part, ...entry, gone: entry.gone } })
    return entry && !entry.gone ? [{ from: entry.k, to: null, before: entry.value, after: null, born }] : []
  }
  // What earlier moves of others have left to those of others stays so.
  for (const { sheetId, move } of isFirst ? [] : edit.moves)
    for (const { part, ...one } of (move.kind === 'shift' && move.count < 0 && move.owed) || []) {
      const entry = afterMoves(book, [sheetId, part], one, before)
      if (entry?.gone) owed.push({ sheetId, one: { part, ...entry, gone: entry.gone } })
      else if (entry) left.push({ part, k: entry.k, value: entry.value, sheetId, since: before.length })
    }
  const names = renamedBy(edit)
  const isLess = linesIn(moves) < linesIn(edit.moves)
  const maps = edit.maps.map(({ path, writes }) => ({
    path,
    writes: writes.flatMap(write =>
      isLess && hasFollowed(book, path, write, edit.moves)
        ? []
        : write.to === null
          ? goneWrites(path, { k: write.from!, value: write.before }, write)
          : movedWrite(book, path, write, before, later, names),
    ),
  }))
  for (const { sheetId, part, k, value, since } of left) {
    const same = maps.find(({ path }) => path[0] === sheetId && path[1] === part)
    const writes = goneWrites([sheetId, part], { k, value }, { since })
    if (same) same.writes.push(...writes)
    else maps.push({ path: [sheetId, part], writes })
  }
  // Rows that went, and that others have brought back, may lack some of it.
  const whole = maps.map(({ path, writes }) => ({
    path,
    writes: writes.map(write =>
      write.to === null ? { ...write, to: followKey(path[1], movesOn(moves, path[0]), write.from!) } : write,
    ),
  }))
  const side = edit.side.map(({ undo, redo }) => ({
    undo: (since: readonly SheetMove[] = []) => undo([...before, ...since]),
    redo: (since: readonly SheetMove[] = []) => redo([...later, ...since]),
  }))
  const blocks = edit.blocks && blocksAfter(book, edit.blocks, later)
  const earlier = Object.fromEntries(
    Object.entries(edit.earlier ?? {}).map(([id, moved]) => [id, [...moved, ...movesOn(before, id)]]),
  )
  const next = {
    ...edit,
    hasFollowed: true,
    moves: withOwed(moves, owed),
    earlier,
    maps: whole,
    side,
    ...(blocks && { blocks }),
  }
  return { edit: next, later: before }
}

const linesIn = (moves: readonly SheetMove[]): number =>
  moves.reduce((sum, { move }) => sum + (move.kind === 'shift' ? Math.abs(move.count) : 0), 0)

/** Whether a formula has only followed the moves of its edit. Where others have deleted some of the same, the rest leads it. */
function hasFollowed(
  book: Workbook,
  path: readonly string[],
  { from, to, before, after }: Write,
  moves: readonly SheetMove[],
): boolean {
  if (path[1] !== 'cells' || from === null || to === null || !before || !after) return false
  const entry = afterMoves(book, path, { k: from, value: before }, moves)
  return entry?.k === to && !entry.gone && sameValue(entry.value, after)
}

type Renamed = readonly [before: string, after: string][]

const renamedBy = ({ maps }: Edit): Renamed =>
  maps.flatMap(({ path, writes }) =>
    writes.flatMap(({ to, before, after }): [string, string][] => {
      const isName = path.length === 1 && to === 'name'
      return isName && typeof before === 'string' && typeof after === 'string' ? [[before, after]] : []
    }),
  )

/** A record, or a part of one, in which sheets are called otherwise. */
function underNames(value: unknown, names: Renamed): unknown {
  if (typeof value === 'string') {
    const formula = value.startsWith('=') ? value : `=${value}`
    const renamed = names.reduce((now, [from, to]) => renameSheetIn(now, from, to), formula)
    return renamed === formula ? value : renamed.slice(formula.length - value.length)
  }
  if (Array.isArray(value)) return value.map(each => underNames(each, names))
  if (value instanceof MapCopy)
    return new MapCopy(value.entries.map(([k, each]) => [k, k === 'name' ? each : underNames(each, names)]))
  if (!isRecord(value)) return value
  const isText = (field: string) => field === 'v' || field === 'note'
  return Object.fromEntries(
    Object.entries(value).map(([field, each]) => [field, isText(field) ? each : underNames(each, names)]),
  )
}

function movedWrite(
  book: Workbook,
  path: readonly string[],
  write: Write,
  before: readonly SheetMove[],
  later: readonly SheetMove[],
  names: Renamed,
): Write[] {
  // What stood before calls the sheets as they were called then, and they are moved under their names of now.
  const isRenamed = names.length > 0 && path.length > 0 && write.to !== 'name'
  const now = isRenamed ? underNames(write.before, names) : write.before
  const moved = write.from === null ? null : entryAfter(book, path, write.from, now, before)
  const former = names.map(([was, is]): [string, string] => [is, was])
  const from: typeof moved = moved && isRenamed ? [moved[0], underNames(moved[1], former)] : moved
  const to = write.to === null ? null : entryAfter(book, path, write.to, write.after, later)
  // Its row or column went with others.
  if ((write.from !== null && !from) || (write.to !== null && !to)) return []
  return [
    {
      ...write,
      from: from?.[0] ?? null,
      to: to?.[0] ?? null,
      before: from?.[1] ?? null,
      after: to?.[1] ?? null,
    },
  ]
}

function entryAfter(
  book: Workbook,
  path: readonly string[],
  k: string,
  value: unknown,
  moves: readonly SheetMove[],
): [string, unknown] | null {
  const entry = afterMoves(book, path, { k, value }, moves)
  return entry && !entry.gone ? [entry.k, entry.value] : null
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
    earlier: { ...second.earlier, ...first.earlier },
    maps: [...maps.values()],
    order: order && { before: order.before, after: (second.order ?? order).after },
    side: [...first.side, ...second.side],
    heard: Math.min(first.heard, second.heard),
    known: second.known ?? first.known,
    told: Math.min(first.told ?? -1, second.told ?? -1),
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
  /** Where the first write to a place stands, as long as no second one goes on from it. */
  const known = new PlaceIndex()
  for (const [i, { to }] of first.entries()) if (to !== null) known.set(to, i + 1)
  const both: Write[] = []
  for (const write of second) {
    const was = write.from === null ? undefined : first[known.get(write.from) - 1]
    if (was) known.set(write.from!, 0)
    const from = was ? was.from : write.from === null ? null : traceKey(part, back, write.from)
    // What others wrote in between stays.
    const isContinued = was && (was.after === MAP || sameValue(was.after, write.before))
    const before = isContinued ? was.before : write.before
    const { born } = isContinued ? was : write
    const next = { from, to: write.to, before, after: write.after, born, isFreed: write.isFreed }
    if (from === null ? write.to !== null : write.to === null || !isSame(next)) both.push(next)
  }
  for (const write of first) {
    if (write.to !== null && first[known.get(write.to) - 1] !== write) continue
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
