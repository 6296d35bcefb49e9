// Cut blocks: whoever writes in cells that somebody else cuts and pastes elsewhere, or that make room or close up, goes on there, and
// so do his comments and formulas. The cells themselves go as writes of the paste; only where they went is told.

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { inRange, key, unkey } from '../address'
import { sameValue } from '../plain'
import { type CellKey, type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from '../records'
import { type BlockMove, followMove } from '../references'
import type { Axis } from '../shift'
import { blocksAfter, type MovedBlock, movedRange } from '../undo/movedBlocks'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, cutsSince } from './births'
import { blockMoved } from './carried'
import { besideAside, cutsBetween } from './cutRecords'
import {
  followAll,
  isIdle,
  type LoggedMove,
  MERGE,
  type Move,
  movesOf,
  nameOfMove,
  ownClock,
  traceAll,
} from './moves'
import { withMessages } from './threadMerging'
import { shortened } from './transpose'

/** A sheet as it was before the moves that come behind the one of this name. */
interface SheetThen {
  id: string
  last: string | null
}

interface CutBlock {
  from: SheetThen
  range: CellRange
  to: SheetThen
  rows: number
  cols: number
  /** The other parts of a cut whose rows stood apart when it was pasted. */
  rest?: CutBlock[]
  /**
   * It has made room or closed up, and so lies over a part of its former place. What was written there meanwhile has met what
   * stands there now.
   */
  isAside?: true
  /** Cells that were deleted, over which it has closed up. */
  gone?: CellRange
}

/** The latest block of a window, with those before it that the server may lack: several may go as one update. */
interface ToldBlock extends CutBlock {
  /** Which write has told of it. */
  at?: number
  /** What its window had heard of by then, as a state vector. */
  heard?: Uint8Array
  earlier?: ToldBlock[]
  /** How many cuts were written with it, if not one: none where no cell moved. */
  cuts?: number
  /** When it was moved; earlier versions did not tell. */
  time?: number
  /** The window in which it was cut, if that was another one. */
  cutIn?: number
}

/** Beyond these, the cells themselves tell where they went. */
const MOST_EARLIER = 20

/** So many windows are remembered, those that have moved something last. */
const MOST_WINDOWS = 20

/** By the client of the window. */
const blocksIn = (doc: Y.Doc): Y.Map<ToldBlock> => doc.getMap('cutBlocks')

const sheetNow = ({ ydoc }: Workbook, { id }: Sheet): SheetThen => {
  const last = movesOf(ydoc, id).at(-1)
  return { id, last: last ? nameOfMove(last) : null }
}

/** Null where that is not known any more. */
function movesSince({ ydoc }: Workbook, { id, last }: SheetThen): readonly Move[] | null {
  const moves = movesOf(ydoc, id)
  const known = last === null ? -1 : moves.findIndex(move => nameOfMove(move) === last)
  const later = moves.slice(known + 1)
  const isKnown = (last === null || known >= 0) && !later.some(({ isCut }) => isCut)
  return isKnown ? later.filter(move => !isIdle(move)) : null
}

/** Whether a change has moved cells on their own: it takes its turn at the server, as one that moves rows does. */
export const movesBlocks = ({ changed, doc }: Y.Transaction): boolean =>
  changed.has(blocksIn(doc) as Y.AbstractType<any>)

export function hasUnsentBlocks(doc: Y.Doc, stateVector: Uint8Array): boolean {
  const isUnsent = unsentTest({ updates: [], stateVector })
  return [...blocksIn(doc)._map.values()].some(({ id }) => isUnsent(id))
}

/** Whether a block of cells was moved on a sheet, or back, of which somebody has yet to hear. */
export const hasMovedBlocks = (doc: Y.Doc, sheetId: string, isNew: (write: Y.ID) => boolean): boolean =>
  [...blocksIn(doc)].some(
    ([client, block]) =>
      isNew(blocksIn(doc)._map.get(client)!.id) &&
      [block, ...(block.rest ?? []), ...(block.earlier ?? [])].some(
        ({ from, to, isAside }) => !isAside && from.id === sheetId && to.id === sheetId,
      ),
  )

/** A number that changes with every block that moves on a sheet. */
function toldOn({ ydoc }: Workbook, { id }: Sheet): number {
  const isOn = ({ from, to }: CutBlock) => from.id === id || to.id === id
  const all = blocksIn(ydoc)
  let told = 0
  for (const [client, block] of all)
    if ([block, ...(block.rest ?? []), ...(block.earlier ?? [])].some(isOn))
      told += all._map.get(client)!.id.clock + 1
  return told
}

/** By what was last moved on a sheet, `rangeSince` finds its cells again: digits and spaces. */
export const placeMark = (book: Workbook, sheet: Sheet): string =>
  `${toldOn(book, sheet)} ${sheetNow(book, sheet).last ?? ''}`

/** Where the cells of a range stand that had this mark; null when they stand apart by now, or that is not known. */
export function rangeSince(book: Workbook, sheet: Sheet, range: CellRange, mark: string): CellRange | null {
  const [told, ...last] = mark.split(' ')
  const moves = movesSince(book, { id: sheet.id, last: last.join(' ') || null })
  if (!moves || Number(told) !== toldOn(book, sheet)) return null
  if (!moves.length) return range
  const first = followAll(moves, key(range.top, range.left))
  if (first === null) return null
  const [top, left] = unkey(first)
  const [rows, cols] = [top - range.top, left - range.left]
  for (let r = range.top; r <= range.bottom; r++)
    for (const c of [range.left, range.right])
      if (followAll(moves, key(r, c)) !== key(r + rows, c + cols)) return null
  return movedRange(range, rows, cols)
}

interface Way {
  source: Sheet
  sheet: Sheet
  /** Where a cell of the source stands now; null when it was none of the block. */
  to(k: CellKey): CellKey | null
  isGone(r: number, c: number): boolean
  /** Along which the cells behind deleted ones have come up. */
  axis: Axis
  /** Whether a cell of the block stands there now. */
  isTarget(k: CellKey): boolean
  isAside: boolean
  /** The place that the block left, and how it went from there, unless rows were moved since. */
  move: BlockMove | null
}

function wayOf(book: Workbook, { from, range, to, rows, cols, isAside, gone }: CutBlock): Way | null {
  const [source, sheet] = [book.sheet(from.id), book.sheet(to.id)]
  const [before, after] = [movesSince(book, from), movesSince(book, to)]
  if (!source || !sheet || !before || !after) return null
  const isAsThen = !before.length && !after.length
  return {
    source,
    sheet,
    isAside: !!isAside,
    axis: rows ? 'rows' : 'cols',
    isGone: (r, c) => isAsThen && !!gone && inRange(gone, r, c),
    isTarget: k => {
      const old = traceAll(after, k)
      return old !== null && inRange(movedRange(range, rows, cols), ...unkey(old))
    },
    move: isAsThen ? { from: source.name, to: sheet.name, block: range, rows, cols } : null,
    to: k => {
      const old = traceAll(before, k)
      if (old === null) return null
      const [r, c] = unkey(old)
      return inRange(range, r, c) ? followAll(after, key(r + rows, c + cols)) : null
    },
  }
}

const waysOf = (book: Workbook, block: CutBlock): Way[] =>
  [block, ...(block.rest ?? [])].flatMap(each => wayOf(book, each) ?? [])

/** Tells whether somebody has just cut what stood in a cell, and pasted it elsewhere. */
export function cutTest(book: Workbook, sheet: Sheet): (k: CellKey) => boolean {
  const ways = [...blocksIn(book.ydoc).values()]
    .flatMap(block => waysOf(book, block))
    .filter(({ source, isAside }) => source === sheet && !isAside)
  return k => ways.some(({ to }) => to(k) !== null)
}

/** Puts comments that others wrote in the old place of a block where it went. */
function carryComments({ ydoc }: Workbook, { source, sheet, to }: Way, isLate: (id: Y.ID) => boolean): void {
  const late = [...(source.peek('comments')?._map ?? [])].flatMap(([k, item]) => {
    const place = item.deleted || !isLate(item.lastId) ? null : to(k)
    return place === null || place === k ? [] : [{ k, place }]
  })
  if (!late.length) return
  ydoc.transact(() => {
    for (const { k, place } of late) {
      const [thread, there] = [source.comments.get(k)!, sheet.comments.get(place)]
      source.comments.delete(k)
      sheet.comments.set(place, there ? withMessages(thread, there) : thread)
    }
  }, MERGE)
}

/** Formulas that this window wrote before it heard of the block's new place name the cells there. */
function carryFormulas(book: Workbook, { source, sheet, move }: Way, isLate: (id: Y.ID) => boolean): void {
  if (!move) return
  book.ydoc.transact(() => {
    for (const on of book.sheets())
      for (const [k, item] of [...on.cells._map]) {
        const record = item.deleted || !isLate(item.lastId) ? undefined : on.cells.get(k)
        const next = record?.f ? blockMoved(record, [source, sheet], move, on) : record
        if (next && next !== record) on.cells.set(k, next)
      }
  }, MERGE)
}

/** Called within the step that pastes a cut, with the blocks that it went in, or that moves a block `aside`. */
export const tellCutBlock = (
  book: Workbook,
  source: Sheet,
  sheet: Sheet,
  moves: readonly Pick<BlockMove, 'block' | 'rows' | 'cols'>[],
  { aside, cutIn }: Pick<MovedBlock, 'aside'> & Pick<ToldBlock, 'cutIn'> = {},
): void =>
  tellBlocks(
    book,
    moves.map(({ block, rows, cols }) => ({
      ...{ from: source.id, to: sheet.id, range: block, rows, cols },
      ...(aside && { aside }),
    })),
    cutIn,
  )

/** Called within a step that moves blocks, or takes that back. */
export function tellBlocks(book: Workbook, blocks: readonly MovedBlock[], cutIn?: number): void {
  const { ydoc, undo } = book
  undo.movedBlocks(blocks)
  const [first, ...rest] = blocks.flatMap(({ from, to, range, rows, cols, aside, lacks }): CutBlock[] => {
    const [source, sheet] = [book.sheet(from), book.sheet(to)]
    if (!source || !sheet || lacks) return []
    return [
      {
        ...{ from: sheetNow(book, source), range, to: sheetNow(book, sheet), rows, cols },
        ...(aside && { isAside: true }),
        ...(aside?.gone && !aside.isBack && { gone: aside.gone }),
      },
    ]
  })
  if (!first) return
  const [client, name] = [ydoc.clientID, String(ydoc.clientID)]
  const start = ydoc._transaction?.beforeState.get(client) ?? 0
  const cuts = cutsSince(ydoc, first.to.id, write => write.client === client && write.clock >= start)
  const { earlier: before = [], ...last } = blocksIn(ydoc).get(name) ?? {}
  const isUnsent = ({ at }: Partial<ToldBlock>) =>
    at !== undefined && unconfirmedOf(ydoc).has({ client, clock: at })
  const earlier = [...before, last as ToldBlock].filter(isUnsent).slice(-MOST_EARLIER)
  blocksIn(ydoc).set(name, {
    ...first,
    ...(rest.length && { rest }),
    at: ownClock(ydoc),
    heard: Y.encodeStateVector(ydoc),
    ...(earlier.length && { earlier }),
    ...(cutIn !== undefined && { cutIn }),
    ...(cuts !== 1 && { cuts }),
    time: Date.now(),
  })
  const windows = [...blocksIn(ydoc)].sort(([, a], [, b]) => (b.time ?? 0) - (a.time ?? 0))
  for (const [other] of windows.slice(MOST_WINDOWS)) blocksIn(ydoc).delete(other)
}

/** A block that held all that its rows have goes with what this window had deleted in these. */
function wholeRange(sheet: Sheet, range: CellRange): CellRange {
  const end = sheet.usedEnd()
  const { top, left, bottom, right } = range
  if (!left && right >= end.col) return { ...range, right: MAX_COLS - 1 }
  return !top && bottom >= end.row ? { ...range, bottom: MAX_ROWS - 1 } : range
}

/** What others have just told of blocks that they moved, by their windows, the latest of each last. */
function arrivedByWindow({ ydoc }: Workbook, { changed, beforeState }: Y.Transaction): ToldBlock[][] {
  const blocks = blocksIn(ydoc)
  const clients = [...(changed.get(blocks as Y.AbstractType<any>) ?? [])]
  return clients.flatMap(client => {
    const last = client && client !== String(ydoc.clientID) ? blocks.get(client) : undefined
    const heard = beforeState.get(Number(client)) ?? 0
    return last ? [[...(last.earlier ?? []).filter(({ at = 0 }) => at >= heard), last]] : []
  })
}

const arrivedBlocks = (book: Workbook, change: Y.Transaction): ToldBlock[] =>
  arrivedByWindow(book, change).flat()

/** Whether a block has gone back to where the one before it had come from, as undo takes it. */
function isReturn(next: CutBlock, before: CutBlock): boolean {
  const [parts, earlier] = [next, before].map(block => [block, ...(block.rest ?? [])])
  return (
    parts.length === earlier.length &&
    earlier.every(({ from, range, to, rows, cols }) => {
      const back = { from: to, range: movedRange(range, rows, cols), to: from, rows: -rows, cols: -cols }
      return parts.some(({ from, range, to, rows, cols }) => sameValue({ from, range, to, rows, cols }, back))
    })
  )
}

/** Without those that have come back by now: their cells stand where they stood, with what was written there. */
function withoutReturns(blocks: readonly ToldBlock[]): ToldBlock[] {
  const left: ToldBlock[] = []
  for (const block of blocks) {
    const before = left.at(-1)
    if (before && isReturn(block, before)) left.pop()
    else left.push(block)
  }
  return left
}

/** Whether another window has just pasted what was cut in this one. */
export const isPastedElsewhere = (book: Workbook, change: Y.Transaction): boolean =>
  arrivedBlocks(book, change).some(({ cutIn }) => cutIn === book.ydoc.clientID)

/** The sheets in the order in which `followOthers` takes them: those to which others have cut cells come before the rest. */
export function targetsFirst(book: Workbook, sheets: readonly Sheet[], change: Y.Transaction): Sheet[] {
  const targets = new Set(
    arrivedBlocks(book, change).flatMap(({ from, to }) => (from.id === to.id ? [] : to.id)),
  )
  const isTarget = ({ id }: Sheet) => targets.has(id)
  return targets.size
    ? [...sheets.filter(isTarget), ...sheets.filter(sheet => !isTarget(sheet))]
    : [...sheets]
}

/** Of longer lists that takes too long for a rare case. */
const MOST_READ = 50_000

/**
 * The steps of this window go along with what others have moved on a sheet: rows and columns, and between these the blocks of which
 * it hears with them. Where these do not tell all, such as the cuts of somebody who had no connection, the cells themselves do:
 * `read` answers where they were born, before that and by now.
 */
export function followOthers(
  book: Workbook,
  sheet: Sheet,
  moves: readonly LoggedMove[],
  arrival: Arrival,
  read: () => [ReadonlyMap<CellKey, Birth>, ReadonlyMap<CellKey, Birth>],
): void {
  const { undo, ydoc } = book
  if (!undo.isFollowing) return
  const blocks = arrivedBlocks(book, arrival.change).flatMap(block => {
    const since = block.from.id === sheet.id ? movesSince(book, block.from) : null
    const at = moves.length - (since?.length ?? moves.length + 1)
    return at < 0 ? [] : [{ block, at }]
  })
  const isCut = ({ from, to }: CutBlock) => from.id === to.id
  const cuts = cutsSince(ydoc, sheet.id, write => arrival.isNew(write))
  // What stands beside a list goes with its records too, if somebody wrote there while another put them in order.
  const isOrdered = moves.some(({ kind }) => kind === 'order') && sheet.cells._map.size < MOST_READ
  const told = blocks.reduce((sum, { block }) => sum + (isCut(block) ? (block.cuts ?? 1) : 0), 0)
  const isTold = !isOrdered && told >= cuts
  const [aside, landing] = isTold ? [[], []] : cutsBetween(book, sheet, ...read(), shortened(moves))
  if (aside.length) undo.followAll([{ blocks: aside }])
  let done = 0
  const followTo = (end: number) => {
    undo.follow(sheet.id, besideAside(shortened(moves.slice(done, end)), aside))
    done = end
  }
  for (const { block, at } of blocks) {
    if (at < done || (!isTold && isCut(block))) continue
    followTo(at)
    const moved = [block, ...(block.rest ?? [])].flatMap(({ from, to, range, rows, cols, isAside }) => {
      const whole: MovedBlock = {
        ...{ from: from.id, to: to.id, range: wholeRange(sheet, range), rows, cols },
        ...(isAside && { aside: {} }),
      }
      const later = from.id === to.id ? [] : (movesSince(book, to) ?? [])
      return later.length
        ? blocksAfter(
            book,
            [whole],
            later.map(move => ({ sheetId: to.id, move })),
          )
        : whole
    })
    undo.followAll([{ blocks: moved }])
  }
  followTo(moves.length)
  if (landing.length) undo.followAll([{ blocks: landing }])
}

/** Null for a cell that stays. One that was deleted is `gone` from its row or from its column, and others have come up behind it. */
export type FollowCut = (
  sheet: Sheet,
  at: CellPosition,
) => { sheet: Sheet; at: CellPosition } | { gone: Axis } | null
type FollowFormula = (formula: string, on: Sheet) => string

/** Tells how cells, and formulas that name them, go along whenever somebody else has moved a block. Returns how to stop. */
export function onCutBlock(
  book: Workbook,
  tell: (follow: FollowCut, followFormula: FollowFormula) => void,
): () => void {
  const blocks = blocksIn(book.ydoc)
  const observer = (_: unknown, change: Y.Transaction) => {
    if (change.local) return
    for (const block of arrivedBlocks(book, change)) {
      for (const way of waysOf(book, block)) {
        const follow: FollowCut = (sheet, { r, c }) => {
          const place = sheet === way.source ? way.to(key(r, c)) : null
          if (place === null) return sheet === way.source && way.isGone(r, c) ? { gone: way.axis } : null
          const [row, col] = unkey(place)
          return { sheet: way.sheet, at: { r: row, c: col } }
        }
        tell(follow, (formula, { name }) => (way.move ? followMove(formula, name, name, way.move) : formula))
      }
    }
  }
  blocks.observe(observer)
  return () => blocks.unobserve(observer)
}

/** Comments and formulas that were written before this window heard of a block's new place go there. */
export function watchCutBlocks(book: Workbook): void {
  const { ydoc } = book
  // Before something comes in: Yjs puts a map in the place of what it has made for that, and tells of changes by the latter.
  blocksIn(ydoc)
  ydoc.on('afterTransaction', (change: Y.Transaction) => {
    const blocks = change.local ? [] : arrivedByWindow(book, change).flatMap(withoutReturns)
    if (!blocks.length) return
    const delivery = deliveryOf(change)
    const isUnsent = unsentTest(delivery)
    // Whoever has just joined has put both copies together: what that wrote stands where it belongs.
    const settledFrom = delivery?.stateVector ? (change.afterState.get(ydoc.clientID) ?? 0) : ownClock(ydoc)
    const settledTo = ownClock(ydoc)
    const isOwn = ({ client, clock }: Birth) =>
      client === ydoc.clientID
        ? clock < settledFrom || clock >= settledTo
        : isUnsent(Y.createID(client, clock))
    for (const block of blocks) {
      const heard = block.heard && Y.decodeStateVector(block.heard).get(ydoc.clientID)
      const isLate = (write: Birth) =>
        isOwn(write) && (write.client !== ydoc.clientID || write.clock >= (heard ?? 0))
      for (const way of waysOf(book, block)) {
        if (way.isAside) continue
        carryComments(book, way, isOwn)
        // One that the other knew was written anew with the block, or names what stood in its place before.
        carryFormulas(book, way, isLate)
      }
    }
  })
}
