// Cut records: what names cells that were cut out of the copy that stands, or was written beside them in their records or columns,
// goes along with them. It stands aside while the others' rows and columns come and go, and then where the cells are.

import { key, union, unkey } from '../address'
import {
  type CellKey,
  type CellRange,
  type CellRecord,
  MAX_COLS,
  MAX_ROWS,
  type SheetCommentThread,
} from '../records'
import { filledIn, storedIn } from '../regions'
import type { Axis } from '../shift'
import { type MovedBlock, placeIn, withBlocks } from '../undo/movedBlocks'
import type { Sheet, Workbook } from '../workbook'
import type { CutCell } from './alignedCuts'
import { type Birth, Births, beforeCuts, nameOf } from './births'
import { carried } from './carried'
import { settleCell } from './contested'
import type { Cell, Copy } from './copies'
import type { GaveWay } from './givingWay'
import { lineIn } from './lines'
import { followAll, inverse, isOfRows, MERGE, type Move, traceAll } from './moves'
import { backToContents, isOwnContent } from './replaced'
import { type Writes, writeCells } from './settling'
import { withMessages } from './threadMerging'

/** Where a copy has cells that were cut and pasted there, by what they were to a side that has not heard of it. */
export function cutCells(
  { ydoc }: Workbook,
  { id }: Sheet,
  copy: Copy,
  hasHeard?: (write: Birth) => boolean,
): Map<string, CellKey> {
  const former = beforeCuts(ydoc, id, hasHeard)
  const places = new Map<string, CellKey>()
  for (const [k, { own, ...cell }] of copy.cells()) {
    const now = own ?? cell
    const was = former(now)
    if (was !== now) places.set(nameOf(was), k)
  }
  return places
}

/** A record, or a column of the list, that the other side has cut. */
interface CutLine extends CutCell {
  axis: Axis
  /** Its row or column in the copy that stands, and the first and the last of its cells that went. */
  line: number
  first: number
  last: number
  /** The first that has a place on the sheet where they went. */
  start: number
}

/** What both sides have moved, each since the other heard of it. */
interface Sides {
  ours: readonly Move[]
  theirs: readonly Move[]
}

const across = (axis: Axis): Axis => (axis === 'rows' ? 'cols' : 'rows')
const lengthOf = (axis: Axis) => (axis === 'rows' ? MAX_COLS : MAX_ROWS)
const rangeOf = (axis: Axis, line: number, first = 0, last = lengthOf(axis) - 1): CellRange =>
  axis === 'rows'
    ? { top: line, bottom: line, left: first, right: last }
    : { top: first, bottom: last, left: line, right: line }

/** Given what was cut out of a copy; `isLeft` tells of a cell there whether it stayed. */
function cutLines(
  cells: ReadonlyMap<CellKey, Cell>,
  cuts: readonly CutCell[],
  isLeft: (cell: Cell, k: CellKey) => boolean,
  { ours, theirs }: Sides,
): CutLine[] {
  const lines = new Map<string, CutLine>()
  /** Rows that had come in for what was cut. */
  const own = new Set<number>()
  const left = { rows: new Set<number>(), cols: new Set<number>() }
  for (const [k, cell] of cells) {
    if (!isLeft(cell, k)) continue
    left.rows.add(lineIn(k, 'rows'))
    left.cols.add(lineIn(k, 'cols'))
  }
  for (const cut of cuts) {
    const [[r, c], [row, col]] = [unkey(cut.here), unkey(cut.there)]
    const base = traceAll(ours, cut.here)
    const stayed = base === null ? null : followAll(theirs.filter(isOfRows), base)
    if (base === null) own.add(r)
    const isBeside = stayed !== null && unkey(stayed)[0] === row
    const [axis, line, at] = isBeside ? (['cols', c, r] as const) : (['rows', r, c] as const)
    const column = base === null ? null : placeAlong(theirs, 'cols', lineIn(base, 'cols'))
    // Cells of one row may have gone to several places.
    const name = isBeside ? `cols ${c} ${col}` : `rows ${r} ${row} ${col - (column ?? c)}`
    const start = isBeside ? 0 : Math.max(0, (column ?? c) - col)
    const known = lines.get(name) ?? { ...cut, axis, line, first: at, last: at, start }
    lines.set(name, { ...known, first: Math.min(known.first, at), last: Math.max(known.last, at) })
  }
  const parts = new Map<string, number>()
  const nameOfLine = ({ axis, line }: CutLine) => `${axis} ${line}`
  for (const line of lines.values()) parts.set(nameOfLine(line), (parts.get(nameOfLine(line)) ?? 0) + 1)
  return [...lines.values()].flatMap(line => {
    // Whoever puts the list in order takes no column along that stands aside.
    if (line.axis === 'cols' && theirs.some(({ kind }) => kind === 'order')) return []
    if (!left[line.axis].has(line.line) && parts.get(nameOfLine(line)) === 1)
      return { ...line, first: line.start, last: lengthOf(line.axis) - 1 }
    return line.axis === 'cols' || own.has(line.line) ? [] : line
  })
}

/** In the order in which lines that went together are one block. */
const inOrder = <L extends Pick<CutLine, 'axis' | 'line' | 'first' | 'last'>>(lines: readonly L[]): L[] =>
  lines.toSorted(
    (a, b) => a.axis.localeCompare(b.axis) || a.first - b.first || a.last - b.last || a.line - b.line,
  )

/** Lines side by side that go equally far as one block: every formula is asked about each of them. */
function joined<Block extends MovedBlock>(blocks: readonly Block[]): Block[] {
  const all: Block[] = []
  for (const block of blocks) {
    const last = all.at(-1)
    const [a, b] = [last?.range, block.range]
    const isBelow = a?.bottom === b.top - 1 && a.left === b.left && a.right === b.right
    const isBehind = a?.right === b.left - 1 && a.top === b.top && a.bottom === b.bottom
    if (last && (isBelow || isBehind) && last.rows === block.rows && last.cols === block.cols)
      all[all.length - 1] = { ...last, range: union(last.range, b) }
    else all.push(block)
  }
  return all
}

export class CutLines {
  readonly #comments: [i: number, k: CellKey, thread: SheetCommentThread][] = []
  readonly #lines: readonly CutLine[]
  readonly #places = new Map<string, number[]>()
  /** How each of them goes aside, and all together. */
  readonly #asides: readonly MovedBlock[]
  readonly aside: readonly MovedBlock[]

  constructor(
    private readonly book: Workbook,
    private readonly sheet: Sheet,
    cells: ReadonlyMap<CellKey, Cell>,
    private readonly cuts: readonly CutCell[],
    isLeft: (cell: Cell, k: CellKey) => boolean,
    sides: Sides,
    /** The first row and column beyond all that either copy holds. */
    free: Record<Axis, number>,
    /** Whether the copy of this device stands: then its steps go along. */
    private readonly isOwn: boolean,
  ) {
    this.#lines = inOrder(cutLines(cells, cuts, isLeft, sides))
    for (const [i, { axis, line }] of this.#lines.entries()) {
      const name = `${axis} ${line}`
      this.#places.set(name, [...(this.#places.get(name) ?? []), i])
    }
    this.#asides = this.#lines.map(({ axis, line, first, last }, i) => ({
      ...{ from: sheet.id, to: sheet.id, range: rangeOf(axis, line, first, last) },
      ...{ rows: 0, cols: 0, [axis]: free[axis] + i - line },
    }))
    this.aside = joined(this.#asides)
  }

  /** Where a cell goes aside. */
  #asideOf(k: CellKey): { i: number; k: CellKey } | null {
    for (const axis of ['rows', 'cols'] as const) {
      const at = lineIn(k, across(axis))
      const i = this.#places
        .get(`${axis} ${lineIn(k, axis)}`)
        ?.find(i => at >= this.#lines[i].first && at <= this.#lines[i].last)
      if (i === undefined) continue
      const [r, c] = unkey(k)
      return { i, k: key(r + this.#asides[i].rows, c + this.#asides[i].cols) }
    }
    return null
  }

  /** The copy with the cells that went, where formulas name them while they stand aside. */
  withAside(cells: ReadonlyMap<CellKey, Cell>): Map<CellKey, Cell> {
    const aside = this.cuts.flatMap(({ here, cell }): [CellKey, Cell][] => {
      const place = this.#asideOf(here)
      return place ? [[place.k, cell]] : []
    })
    return new Map([...cells, ...aside])
  }

  /**
   * What was typed beside the cells that went goes with them. Answers the cells whose formulas name one that stands aside now;
   * `written` are those of the other copy that have what was written in this one.
   */
  putAside(cells: Map<CellKey, Cell>, written: Iterable<Cell>): Set<Cell> {
    const { book, sheet, aside } = this
    for (const cell of written) cell.record = withBlocks(book, aside, sheet.id, null, cell.record)
    const renamed = new Set<Cell>()
    for (const [k, cell] of [...cells]) {
      const record = withBlocks(book, aside, sheet.id, k, cell.record)
      if (record !== cell.record) {
        cell.record = record
        renamed.add(cell)
      }
      const place = this.#asideOf(k)
      if (!place) continue
      cells.delete(k)
      cells.set(place.k, cell)
    }
    if (this.isOwn) book.undo.followAll([{ blocks: aside }])
    return renamed
  }

  /** Comments of this device go with the others' rows otherwise. */
  takeComments(): void {
    const { book, sheet } = this
    book.ydoc.transact(() => {
      for (const [k, thread] of [...(sheet.peek('comments')?.entries() ?? [])]) {
        const place = this.#asideOf(k)
        if (!place) continue
        this.#comments.push([place.i, place.k, thread])
        sheet.comments.delete(k)
      }
    }, MERGE)
  }

  /**
   * `path` leads from the others' copy to this one, after which `again` was made here, and then `since`. Answers the values of
   * this device that gave way.
   */
  land(path: readonly Move[], again: readonly Move[], since: readonly Move[]): GaveWay[] {
    if (!this.#lines.length) return []
    const { book, sheet } = this
    const { ydoc } = book
    const here = [...again, ...since]
    const births = new Births(ydoc, sheet.id)
    const standing = new Map(
      [...sheet.cells._map].flatMap(([k, { deleted, lastId }]): [string, CellKey][] =>
        deleted ? [] : [[nameOf(births.find(lastId)), k]],
      ),
    )
    const ways = this.#lines.map(({ axis, line, here: from, there, cell }, i): MovedBlock => {
      const place = line + this.#asides[i][axis]
      const now = placeAlong(here, axis, place) ?? place
      const to = standing.get(nameOf(cell.own ?? cell)) ?? followAll([...path, ...since], there)
      const next = to === null ? now : lineIn(to, axis)
      const column = placeAlong(here, 'cols', lineIn(from, 'cols'))
      const cols = axis === 'rows' && to && column !== null ? lineIn(to, 'cols') - column : 0
      return {
        ...{ from: sheet.id, to: sheet.id, range: rangeOf(axis, now) },
        ...{ rows: 0, cols, [axis]: next - now },
      }
    })
    const blocks = joined(ways)
    const lost: GaveWay[] = []
    const writes: Writes = new Map()
    for (const { range, rows, cols } of blocks)
      for (const [r, c, stored] of storedIn(sheet, range)) {
        const [k, to] = [key(r, c), key(r + rows, c + cols)]
        const { client, clock } = births.find(sheet.cells._map.get(k)!.lastId)
        const record = withBlocks(book, blocks, sheet.id, k, stored)!
        const now = sheet.cells.get(to)
        if (k !== to) writes.set(k, null)
        if (!now || k === to) {
          writes.set(to, { record, birth: { client, clock } })
          continue
        }
        const { both, isLost } = settleCell(null, record, now)
        const own = { client, clock }
        if (isLost) lost.push({ sheetId: sheet.id, k: to, record, writes: backToContents(ydoc, own).writes })
        const there = births.find(sheet.cells._map.get(to)!.lastId)
        const was = isOwnContent(now, both) ? own : { client: there.client, clock: there.clock }
        writes.set(to, { record: both, birth: null, was })
      }
    ydoc.transact(() => {
      // A formula that goes on naming a cell is still the one that it was.
      for (const on of book.sheets()) {
        const born = on === sheet ? births : new Births(ydoc, on.id)
        const renamed: Writes = on === sheet ? writes : new Map()
        for (const [k, record] of on.cells.entries()) {
          const next = renamed.has(k) ? null : withBlocks(book, blocks, on.id, k, record)
          if (!next || next === record) continue
          const { client, clock } = born.find(on.cells._map.get(k)!.lastId)
          renamed.set(k, { record: next, birth: { client, clock } })
        }
        writeCells(book, on, renamed)
      }
      for (const [i, k, thread] of this.#comments) {
        const at = followAll(here, k)
        if (at === null) continue
        const [r, c] = unkey(at)
        const place = key(r + ways[i].rows, c + ways[i].cols)
        const there = sheet.comments.get(place)
        sheet.comments.set(place, there ? withMessages(thread, there) : thread)
      }
    }, MERGE)
    if (this.isOwn) book.undo.followAll([{ blocks }])
    return lost
  }
}

/**
 * Of columns that this device has cut out of a list which others have put in order: from the place in the others' copy to that in
 * its own.
 */
export function cutColumns(own: Copy, server: Copy, { ours, theirs }: Sides): Map<number, number> {
  const places = new Map([...server.cells()].map(([k, cell]) => [nameOf(cell), lineIn(k, 'cols')]))
  const columns = new Map<number, number>()
  for (const [k, cell] of own.cells()) {
    const there = places.get(nameOf(cell))
    if (there === undefined || columns.has(there)) continue
    const base = placeAlong(theirs.toReversed().map(inverse), 'cols', there)
    const here = lineIn(k, 'cols')
    if (base !== null && placeAlong(ours, 'cols', base) !== here) columns.set(there, here)
  }
  return columns
}

/** Where a row or column goes that lies beyond all lists. */
export function placeAlong(moves: readonly Move[], axis: Axis, line: number): number | null {
  const own = moves.filter(move => move.kind === 'shift' && move.axis === axis)
  const k = followAll(own, axis === 'rows' ? key(line, 0) : key(0, line))
  return k === null ? null : lineIn(k, axis)
}

/** How cells went elsewhere beside moves of rows and columns: aside before these, and from there to their places. */
export type CutMoves = readonly [aside: readonly CutBlock[], landing: readonly CutBlock[]]

/** Of a row or a column. */
type CutBlock = MovedBlock & { axis: Axis }

export const NO_CUTS: CutMoves = [[], []]

/** Moves as they are for columns that stand aside: whoever puts the list in order takes these along. */
export function besideAside(moves: readonly Move[], aside: readonly MovedBlock[]): readonly Move[] {
  const last = aside.reduce((c, { range, cols }) => (cols ? Math.max(c, range.right + cols) : c), -1)
  if (last < 0) return moves
  return moves.map(move =>
    move.kind === 'order'
      ? { ...move, range: { ...move.range, right: Math.max(move.range.right, last) } }
      : move,
  )
}

/** What a cell of `on` says after moves and cuts on `sheet`. */
export function carriedAlong(
  book: Workbook,
  sheet: Sheet,
  on: Sheet,
  k: CellKey,
  record: CellRecord | null,
  moves: readonly Move[],
  [aside, landing]: CutMoves,
): CellRecord | null {
  if (!record?.f || !aside.length) return carried(record, moves, sheet, on, k)
  const from = placeIn(aside, on.id, k)?.k ?? k
  const path = besideAside(moves, aside)
  const now = carried(withBlocks(book, aside, on.id, k, record), path, sheet, on, from)
  return withBlocks(book, landing, on.id, on === sheet ? followAll(path, from) : from, now)
}

/** A row or column of which cells went, with the first and the last of them, and one cell as it was and is. */
interface Gone {
  axis: Axis
  line: number
  first: number
  last: number
  from: CellKey
  to: CellKey
}

/** How cells went from one state of a sheet to a later one; `isWhole` says that they may have been cut since in the earlier one, too. */
export function cutsBetween(
  { ydoc }: Workbook,
  { id }: Sheet,
  before: ReadonlyMap<CellKey, Birth>,
  now: ReadonlyMap<CellKey, Birth>,
  moves: readonly Move[],
  isWhole = false,
): CutMoves {
  const former = beforeCuts(ydoc, id, isWhole ? undefined : write => known.has(nameOf(write)))
  const known = new Map([...before].map(([k, cell]) => [nameOf(isWhole ? former(cell) : cell), k]))
  const along = { rows: moves.filter(isOfRows), cols: moves.filter(move => !isOfRows(move)) }
  const gone = new Map<string, Gone>()
  const stayed = { rows: new Set<number>(), cols: new Set<number>() }
  for (const [to, cell] of now) {
    const from = known.get(nameOf(former(cell)))
    if (from === undefined) continue
    const [r, c] = unkey(from)
    if (followAll(moves, from) === to) {
      stayed.rows.add(r)
      stayed.cols.add(c)
      continue
    }
    const beside = followAll(along.rows, from)
    const isBeside = beside !== null && unkey(beside)[0] === unkey(to)[0]
    const [axis, line, at] = isBeside ? (['cols', c, r] as const) : (['rows', r, c] as const)
    const part = gone.get(`${axis} ${line}`) ?? { axis, line, first: at, last: at, from, to }
    const [first, last] = [Math.min(part.first, at), Math.max(part.last, at)]
    gone.set(`${axis} ${line}`, { ...part, first, last })
  }
  if (!gone.size) return NO_CUTS
  const free = freePlace([before, now], moves)
  const aside: CutBlock[] = []
  const landing: CutBlock[] = []
  const lines = [...gone.values()].map(each =>
    stayed[each.axis].has(each.line) ? each : { ...each, first: 0, last: lengthOf(each.axis) - 1 },
  )
  for (const { axis, line, first, last, from, to } of inOrder(lines)) {
    const isRow = axis === 'rows'
    const place = free[axis] + aside.length
    const k = followAll(along[axis], isRow ? key(place, 0) : key(0, place))
    if (k === null) continue
    const [now, next] = [unkey(k)[isRow ? 0 : 1], unkey(to)[isRow ? 0 : 1]]
    const [r, c] = unkey(from)
    const col = isRow ? followAll(along.cols, key(0, c)) : null
    const both = { axis, from: id, to: id }
    aside.push({
      ...{ ...both, range: rangeOf(axis, line, first, last) },
      ...{ rows: isRow ? place - r : 0, cols: isRow ? 0 : place - c },
    })
    landing.push({
      ...{ ...both, range: rangeOf(axis, now) },
      ...{
        rows: isRow ? next - now : 0,
        cols: isRow ? unkey(to)[1] - (col ? unkey(col)[1] : c) : next - now,
      },
    })
  }
  return [joined(aside), joined(landing)]
}

/** The first row below all that stands in any of the copies of a sheet, and the first column behind it, whatever comes in. */
export function freePlace(copies: readonly ReadonlyMap<CellKey, unknown>[], moves: readonly Move[]) {
  const coming = moves.reduce((sum, move) => sum + (move.kind === 'shift' ? Math.abs(move.count) : 0), 2)
  let [rows, cols] = [0, 0]
  for (const copy of copies)
    for (const k of copy.keys()) {
      const [r, c] = unkey(k)
      rows = Math.max(rows, r)
      cols = Math.max(cols, c)
    }
  return { rows: rows + coming, cols: cols + coming }
}

export const isEmptyLine = (sheet: Sheet, axis: Axis, line: number): boolean =>
  !filledIn(sheet, rangeOf(axis, line)).length
