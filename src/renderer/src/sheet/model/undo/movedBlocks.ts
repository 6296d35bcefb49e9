// Moved blocks: cells that a step cut and pasted elsewhere, or that made room or closed up, are the same cells in another place.
// So whatever others wrote in them since goes with them when the step is taken back or repeated.

import type * as Y from 'yjs'
import { inRange, key, unkey } from '../address'
import { sameValue } from '../plain'
import type { CellKey, CellRange, CellRecord } from '../records'
import type { BlockMove } from '../references'
import { isFilled, storedIn } from '../regions'
import { shiftSpan } from '../shift'
import { type Birth, Births, nameOf } from '../together/births'
import { blockMoved } from '../together/carried'
import { together } from '../together/contested'
import { formulaBirth } from '../together/copies'
import { entryOf, seenBefore } from '../together/lineage'
import { allMoves, followAll, inverse } from '../together/moves'
import { isOwnContent } from '../together/replaced'
import { Returned, wordFinder } from '../together/returned'
import type { Sheet, Workbook } from '../workbook'
import { type Edit, type MapWrites, mapAt, movesOn, type SheetMove, type Write } from './edits'

export interface MovedBlock {
  /** The ids of the sheets that it left and came to. */
  from: string
  to: string
  /** Where it stood. */
  range: CellRange
  /** How far it went. */
  rows: number
  cols: number
  /** It made room or closed up, the latter over cells that are `gone`; `isBack` where that was taken back. */
  aside?: { gone?: CellRange; isBack?: boolean }
  /** Others have deleted the cells since, or the place that they had left: then `range` is where they stand. */
  lacks?: 'cells' | 'place'
}

/** What takes the blocks back. */
export const reversed = (blocks: readonly MovedBlock[]): MovedBlock[] =>
  blocks
    .filter(({ lacks }) => !lacks)
    .map(({ from, to, range, rows, cols, aside }) => ({
      ...{ from: to, to: from, range: movedRange(range, rows, cols), rows: -rows, cols: -cols },
      ...(aside && { aside: { ...aside, isBack: !aside.isBack } }),
    }))

export const movedRange = (
  { top, left, bottom, right }: CellRange,
  rows: number,
  cols: number,
): CellRange => ({
  top: top + rows,
  left: left + cols,
  bottom: bottom + rows,
  right: right + cols,
})

/** Beyond this, nobody follows a block through the moves of others. */
const MOST_FOLLOWED = 50_000

/** The blocks after others have moved rows or columns: in several parts where these went apart. */
export const blocksAfter = (
  book: Workbook,
  blocks: readonly MovedBlock[],
  later: readonly SheetMove[],
): MovedBlock[] => blocks.flatMap(block => partsAfter(book, block, later))

function partsAfter(book: Workbook, block: MovedBlock, later: readonly SheetMove[]): MovedBlock[] {
  const { from, to, range, rows, cols, aside, lacks } = block
  const [away, here] = [movesOn(later, from), movesOn(later, to)]
  if (!away.length && !here.length) return [block]
  const ends = [from, to].flatMap(id => book.sheet(id)?.usedEnd() ?? [])
  const bottom = Math.min(range.bottom, Math.max(...ends.map(({ row }) => row)) + Math.abs(rows) + 1)
  const right = Math.min(range.right, Math.max(...ends.map(({ col }) => col)) + Math.abs(cols) + 1)
  if ((bottom - range.top + 1) * (right - range.left + 1) > MOST_FOLLOWED) return []
  const parts: MovedBlock[] = []
  /** The latest parts that a next row may go on. */
  const open = new Map<string, MovedBlock>()
  for (let r = range.top; r <= bottom; r++) {
    const row: MovedBlock[] = []
    for (let c = range.left; c <= right; c++) {
      const place = lacks === 'place' ? null : followAll(away, key(r, c))
      const cell =
        lacks === 'cells' ? null : followAll(here, lacks === 'place' ? key(r, c) : key(r + rows, c + cols))
      if (place === null && cell === null) continue
      const [top, left] = unkey(place ?? cell!)
      const [toRow, toCol] = unkey(cell ?? place!)
      const next: MovedBlock = {
        ...{
          from,
          to,
          range: { top, left, bottom: top, right: left },
          rows: toRow - top,
          cols: toCol - left,
        },
        ...(aside && { aside: {} }),
        ...((place === null || cell === null) && { lacks: cell === null ? 'cells' : 'place' }),
      }
      const last = row.at(-1)
      const goesOn =
        last?.range.right === left - 1 &&
        last.range.top === top &&
        sameValue({ ...last, range: null }, { ...next, range: null })
      if (goesOn) last.range.right = left
      else row.push(next)
    }
    for (const part of row) {
      const name = JSON.stringify({ ...part, range: [part.range.left, part.range.right] })
      const last = open.get(name)
      if (last?.range.bottom === part.range.top - 1) last.range.bottom = part.range.top
      else {
        parts.push(part)
        open.set(name, part)
      }
    }
  }
  return parts
}

/** The blocks as if some moves before them had not been: over all that then stood between their cells. */
export const blocksBefore = (
  book: Workbook,
  blocks: readonly MovedBlock[],
  moves: readonly SheetMove[],
): MovedBlock[] =>
  moves.toReversed().reduce<MovedBlock[]>(
    (all, { sheetId, move }) => {
      const back = inverse(move)
      return all.flatMap(block => {
        const { from, to, range, rows, cols } = block
        const isAlong = from === sheetId && to === sheetId && back.kind === 'shift'
        if (!isAlong || (back.axis === 'rows' ? rows : cols))
          return blocksAfter(book, [block], [{ sheetId, move: back }])
        const [first, last] =
          back.axis === 'rows' ? (['top', 'bottom'] as const) : (['left', 'right'] as const)
        const span = shiftSpan(range[first], range[last], back)
        return span ? [{ ...block, range: { ...range, [first]: span[0], [last]: span[1] } }] : []
      })
    },
    [...blocks],
  )

const common = (one: CellRange, other: CellRange): CellRange | null => {
  const both = {
    top: Math.max(one.top, other.top),
    left: Math.max(one.left, other.left),
    bottom: Math.min(one.bottom, other.bottom),
    right: Math.min(one.right, other.right),
  }
  return both.top > both.bottom || both.left > both.right ? null : both
}

/** What is left of a range around one that lies in it. */
const around = ({ top, left, bottom, right }: CellRange, hole: CellRange): CellRange[] =>
  [
    { top, left, bottom: hole.top - 1, right },
    { top: hole.top, left, bottom: hole.bottom, right: hole.left - 1 },
    { top: hole.top, left: hole.right + 1, bottom: hole.bottom, right },
    { top: hole.bottom + 1, left, bottom, right },
  ].filter(part => part.top <= part.bottom && part.left <= part.right)

/**
 * Blocks after others have moved cells with both their places, such as a record of which one cell had been moved to another
 * column. Where others have moved on what these had moved, nothing goes along.
 */
export function blocksAlong(
  blocks: readonly MovedBlock[],
  others: readonly MovedBlock[],
): { blocks: MovedBlock[]; isAlong: boolean } {
  const moved: MovedBlock[] = []
  let rest = [...blocks]
  for (const other of others)
    rest = rest.flatMap(block => {
      const { from, to, range, rows, cols, lacks } = block
      const isThere = from === to && from === other.from && from === other.to && !lacks && !other.lacks
      const first = isThere ? common(range, other.range) : null
      const part = first && common(first, movedRange(other.range, -rows, -cols))
      if (!part) return [block]
      moved.push({ ...block, range: movedRange(part, other.rows, other.cols) })
      return around(range, part).map(each => ({ ...block, range: each }))
    })
  const isMoved = ({ to, range, rows, cols }: MovedBlock) =>
    others.some(({ from, range: block }) => from === to && common(block, movedRange(range, rows, cols)))
  return { blocks: [...rest, ...moved], isAlong: moved.length > 0 && !rest.some(isMoved) }
}

/** Where the blocks took a cell; null for one that stayed. */
export function placeIn(
  blocks: readonly MovedBlock[],
  id: string,
  k: CellKey | null,
): { id: string; k: CellKey } | null {
  const [r, c] = k === null ? [-1, -1] : unkey(k)
  const block = blocks.find(({ from, range, lacks }) => from === id && !lacks && inRange(range, r, c))
  return block ? { id: block.to, k: key(r + block.rows, c + block.cols) } : null
}

/** What a cell says once the blocks have moved, whether it went along or names some of their cells. */
export function withBlocks(
  book: Workbook,
  blocks: readonly MovedBlock[],
  id: string,
  k: CellKey | null,
  record: CellRecord | null,
): CellRecord | null {
  const on = book.sheet(id)
  if (!record?.f || !on) return record
  const goes = placeIn(blocks, id, k)
  return blocks.reduce((now, { from, to, range: block, rows, cols, lacks }) => {
    const [source, sheet] = [book.sheet(from), book.sheet(to)]
    if (!source || !sheet || lacks) return now
    const move = { from: source.name, to: sheet.name, block, rows, cols }
    return blockMoved(now, [source, sheet], move, on, (goes && book.sheet(goes.id)) ?? on)
  }, record)
}

interface Place {
  id: string
  k: CellKey
  /** How the block goes back from there. */
  back: BlockMove
  on: readonly [Sheet, Sheet]
}

type Moving = Pick<Edit, 'maps' | 'blocks' | 'told' | 'size'>

/** The blocks of an edit that is about to be taken back, with what was written to their cells. */
class Blocks {
  readonly #whole: readonly MovedBlock[]
  readonly #writes = new Map<string, Map<string, Write>>()
  readonly #left = new Map<string, unknown>()

  constructor(
    private readonly book: Workbook,
    private readonly edit: Moving,
    private readonly part: 'cells' | 'comments',
  ) {
    this.#whole = (edit.blocks ?? []).filter(({ lacks }) => !lacks)
    for (const { path, writes } of edit.maps) {
      if (path[1] !== part) continue
      this.#writes.set(
        path[0],
        new Map(writes.flatMap(write => (write.to === null ? [] : [[write.to, write]]))),
      )
    }
  }

  /** Where a cell of a block came from; null for all others. */
  source(id: string, k: CellKey): Place | null {
    const [r, c] = unkey(k)
    for (const { from, to, range, rows, cols } of this.#whole) {
      if (to !== id || !inRange(range, r - rows, c - cols)) continue
      const [source, sheet] = [this.book.sheet(from), this.book.sheet(to)]
      if (!source || !sheet) return null
      const block = movedRange(range, rows, cols)
      const back = { from: sheet.name, to: source.name, block, rows: -rows, cols: -cols }
      return { id: from, k: key(r - rows, c - cols), back, on: [sheet, source] }
    }
    return null
  }

  /** What stood there before the edit. */
  before(id: string, k: CellKey): unknown {
    const write = this.#writes.get(id)?.get(k)
    // What the edit has left as it was is what came there.
    return write ? write.before : this.left(id, k)
  }

  /** What the edit has left there. */
  left(id: string, k: CellKey): unknown {
    const write = this.#writes.get(id)?.get(k)
    if (write) return write.after
    const path: { name: string; from: Place | null }[] = []
    let at: { id: string; k: CellKey } | null = { id, k }
    let found: unknown = null
    while (at) {
      const name = `${at.id} ${at.k}`
      if (this.#left.has(name)) {
        found = this.#left.get(name)
        break
      }
      const from = this.source(at.id, at.k)
      path.push({ name, from })
      at = from
      const earlier: Write | undefined = at ? this.#writes.get(at.id)?.get(at.k) : undefined
      if (!earlier) continue
      found = earlier.before
      break
    }
    for (const { name, from } of path.toReversed()) {
      // A formula that came there names the cells that came along.
      if (from && this.part === 'cells')
        found = withBlocks(this.book, this.#whole, from.id, from.k, found as CellRecord | null)
      this.#left.set(name, found)
    }
    return found
  }

  /** The cells of the blocks that something was written to, or that hold something now. */
  *cells(): Generator<[id: string, k: CellKey, now: unknown]> {
    for (const { to, range, rows, cols } of this.#whole) {
      const map = mapAt(this.book, [to, this.part])
      if (!map) continue
      const here = movedRange(range, rows, cols)
      const sheet = this.book.sheet(to)!
      const stored =
        this.part === 'cells' ? storedIn(sheet, here).map(([r, c]) => key(r, c)) : [...map.keys()]
      const keys = new Set([...stored, ...(this.#writes.get(to)?.keys() ?? [])])
      for (const k of keys) if (inRange(here, ...unkey(k))) yield [to, k, map.get(k) ?? null]
    }
  }

  /** Whether others have filled the places that the cells go back to, or deleted these. */
  isTaken(): boolean {
    const isFull = (record: unknown) => isFilled((record as CellRecord | null) ?? undefined)
    const isHomeless = ({ lacks, to, range }: MovedBlock) =>
      lacks === 'place' && storedIn(this.book.sheet(to)!, range).some(([, , cell]) => isFull(cell))
    if (this.edit.blocks?.some(isHomeless)) return true
    return this.#whole.some(({ from, range }) => {
      const cells = this.book.sheet(from)?.cells
      return [...(this.#writes.get(from)?.values() ?? [])].some(({ to, before, after }) => {
        if (!inRange(range, ...unkey(to!)) || !isFull(before) || this.source(from, to!)) return false
        const now = cells?.get(to!)
        return isFull(now) && !sameValue(now, after)
      })
    })
  }

  /** The cells in which a word of others stands that was none for what came there: its writer had never seen that. */
  met(): Place[] {
    const { ydoc } = this.book
    return [...this.cells()].flatMap(([id, k, now]) => {
      const source = this.source(id, k)
      const [left, word] = [this.left(id, k), now].map(record => record as CellRecord | null)
      const isWord = isFilled(left ?? undefined) && isFilled(word ?? undefined) && isOwnContent(left, word!)
      const last = isWord ? this.book.sheet(id)!.cells._map.get(k)! : null
      const { told, size } = this.edit
      if (!source || !last || told === undefined) return []
      const was = this.#writes.get(source.id)?.get(source.k)?.born
      if (!was) return []
      const wordOf = wordFinder(ydoc, source.id)
      const moved = wordOf(was)
      const isOfEdit = ({ client, clock }: Birth) =>
        client === ydoc.clientID && clock <= told && clock > told - size
      const isMoved = (write: Birth) => nameOf(wordOf(write)) === nameOf(moved)
      const births = new Births(ydoc, id)
      const seen = [...seenBefore(ydoc, births, new Returned(ydoc, id), last.lastId)]
      if (seen.some(write => isOfEdit(write) || isMoved(write))) return []
      // He may have written over it where it had stood, and his word has followed it.
      const writer = births.find(last.lastId).client
      for (let at = entryOf(ydoc, moved)?.right; at; at = at.right)
        if (at.id.client === writer && at.origin && isMoved(births.find(at.origin))) return []
      return source
    })
  }

  /** What stands in a cell goes back as the word that it is. */
  #born(id: string, k: CellKey): Birth | undefined {
    const item = this.book.sheet(id)?.cells._map.get(k)
    if (!item || item.deleted) return undefined
    const { client, clock } = new Births(this.book.ydoc, id).find(item.lastId)
    return { client, clock }
  }

  /** The writes of the edit with what others have changed in its cells since, as if they had done it in the old places. */
  carried(): MapWrites[] {
    const homes = new Map<string, Map<string, Write>>()
    const put = (id: string, k: CellKey, before: unknown, born?: Birth) => {
      const writes = homes.get(id) ?? new Map<string, Write>()
      const after = mapAt(this.book, [id, this.part])?.get(k) ?? null
      homes.set(id, writes.set(k, { from: k, to: k, before, after, born }))
    }
    const late: [Place, unknown, Birth | undefined][] = []
    for (const [id, k, now] of this.cells()) {
      const left = this.left(id, k)
      const source = sameValue(now, left) ? null : this.source(id, k)
      if (!source) continue
      const was = this.before(source.id, source.k)
      const isCell = this.part === 'cells'
      late.push([
        source,
        isCell ? changedCell(source, left, was, now) : now,
        isCell ? this.#born(id, k) : undefined,
      ])
      put(id, k, this.before(id, k), this.#writes.get(id)?.get(k)?.born)
    }
    for (const [{ id, k }, value, born] of late) put(id, k, value, born)
    for (const { lacks, from, range } of this.edit.blocks ?? []) {
      if (lacks !== 'cells') continue
      // What others have deleted does not come back.
      for (const k of this.#writes.get(from)?.keys() ?? [])
        if (inRange(range, ...unkey(k))) put(from, k, mapAt(this.book, [from, this.part])?.get(k) ?? null)
    }
    return [...homes].map(([id, writes]) => ({ path: [id, this.part], writes: [...writes.values()] }))
  }
}

function changedCell({ back, on }: Place, left: unknown, was: unknown, now: unknown): CellRecord | null {
  const [before, mine, theirs] = [left, was, now].map(record => (record ?? {}) as CellRecord)
  const both = together(before, mine, theirs)
  const isTheirs = isOwnContent(before, theirs)
  const record = isTheirs && both.f ? blockMoved(both, on, back, on[0], on[1]) : both
  return Object.keys(record).length ? record : null
}

/** Whether the cells that an edit moved cannot go back, as others use their places by now. */
export const isPlaceTaken = (book: Workbook, edit: Edit): boolean =>
  !!edit.blocks?.length && new Blocks(book, edit, 'cells').isTaken()

/** An edit whose blocks leave out the cells in which others have written by chance: each word stays, and what had come there goes back. */
export function withoutMet<E extends Moving>(book: Workbook, edit: E): E {
  const blocks = edit.blocks?.filter(({ lacks, aside }) => !lacks && !aside)
  if (!blocks?.length) return edit
  const met = new Blocks(book, { ...edit, blocks }, 'cells').met()
  const without = (block: MovedBlock, { id, k }: Place): MovedBlock[] => {
    const [r, c] = unkey(k)
    if (block.from !== id || block.lacks || block.aside || !inRange(block.range, r, c)) return [block]
    const parts = around(block.range, { top: r, left: c, bottom: r, right: c })
    return parts.map(range => ({ ...block, range }))
  }
  if (!met.length) return edit
  return {
    ...edit,
    blocks: met.reduce((all, place) => all.flatMap(each => without(each, place)), edit.blocks!),
  }
}

/** An edit that others have written after, as if they had done so before its blocks were moved. */
export function withOthersWork<E extends Moving>(book: Workbook, edit: E): E {
  if (!edit.blocks?.length) return edit
  const carried = (['cells', 'comments'] as const).flatMap(part => new Blocks(book, edit, part).carried())
  const maps = [...edit.maps]
  for (const { path, writes } of carried) {
    const at = maps.findIndex(each => each.path.join() === path.join())
    const places = new Set(writes.map(({ to }) => to))
    const others = maps[at]?.writes.filter(({ to }) => !places.has(to)) ?? []
    const next = { path, writes: [...others, ...writes] }
    if (at < 0) maps.push(next)
    else maps[at] = next
  }
  return { ...edit, maps }
}

/** Formulas that others have written since the edit name its cells where they stand again. */
export function followBack(book: Workbook, { blocks = [], known }: Pick<Edit, 'blocks' | 'known'>): void {
  const moves = blocks.flatMap(({ lacks, from, to, range, rows, cols }) => {
    const [source, sheet] = [book.sheet(from), book.sheet(to)]
    if (lacks || !source || !sheet) return []
    const block = movedRange(range, rows, cols)
    return {
      on: [sheet, source],
      back: { from: sheet.name, to: source.name, block, rows: -rows, cols: -cols },
    }
  })
  if (!moves.length || !known) return
  const { ydoc } = book
  const logged = allMoves(ydoc)
  const hasHeard = ({ client, clock }: Birth) => client === ydoc.clientID || clock < (known.get(client) ?? 0)
  for (const on of book.sheets()) {
    const births = new Births(ydoc, on.id)
    const returned = new Returned(ydoc, on.id)
    /** One that was deleted and came back since is the formula that it was. */
    const bornAt = (write: Y.ID): Birth => {
      const birth = formulaBirth(ydoc, births, logged, write)
      const former = returned.known(birth, hasHeard)
      return former === birth ? birth : formulaBirth(ydoc, births, logged, former)
    }
    for (const [k, item] of [...on.cells._map]) {
      const record = item.deleted ? undefined : on.cells.get(k)
      if (!record?.f) continue
      if (hasHeard(bornAt(item.lastId))) continue
      const next = moves.reduce(
        (now, { on: sheets, back }) => blockMoved(now, sheets as [Sheet, Sheet], back, on),
        record,
      )
      if (next !== record && !sameValue(next, record)) on.cells.set(k, next)
    }
  }
}
