// Copied places: where the cells of a clip stand after all that has moved since they were copied, whoever moved it.

import { inRange, key, unkey } from './address'
import type { Clip } from './clipboard'
import type { CellKey, CellRange } from './records'
import { forward, type Move } from './together/moves'
import { movedRange, placeIn } from './undo/movedBlocks'
import { type Change, isMove } from './undo/rebasing'
import { Timeline } from './undo/timeline'
import type { Workbook } from './workbook'

export interface Places {
  sheetId: string
  /** Row by row; null for cells that are gone. */
  cells: readonly (readonly (CellKey | null)[])[]
  /** The first and the last column that are still meant, counted from the first one that was copied. */
  columns: readonly [number, number]
}

/** How the cells stand on their sheet. */
interface Shape {
  /** By the rows that were copied. */
  rows: readonly number[]
  left: number
  /** Whether they are all there, in rows and columns without gaps between these. */
  isStraight: boolean
}

type Blocks = Extract<Change, { blocks: unknown }>['blocks']

/** Whether a block that moves sets something else on a cell that stays. */
const isCovered = (blocks: Blocks, sheetId: string, k: CellKey): boolean =>
  blocks.some(
    ({ aside, to, range, rows, cols }) =>
      !!aside && to === sheetId && inRange(movedRange(range, rows, cols), ...unkey(k)),
  )

export class CopiedPlaces {
  readonly #clip: Clip
  readonly #since: Timeline
  /** Missing as long as nothing has moved. */
  #places: Places | undefined
  /** Where cells were that are gone. */
  readonly #gone = new Map<number, CellKey>()
  #shape: Shape | undefined
  /** The numbers of rows by where they stand, or those of all cells where these are apart. */
  #index: ReadonlyMap<CellKey | number, number> | undefined

  constructor(book: Workbook, clip: Clip) {
    this.#clip = clip
    this.#since = new Timeline(book)
    this.#since.push({ edits: [] })
  }

  get sheetId(): string {
    return this.#places?.sheetId ?? this.#clip.sheetId
  }

  get columns(): readonly [number, number] {
    return this.#places?.columns ?? [0, this.#width - 1]
  }

  get #width(): number {
    return this.#clip.cells[0]?.length ?? 0
  }

  /** The numbers of the cells that are gone: they are counted row by row. */
  get gone(): Iterable<number> {
    return this.#gone.keys()
  }

  isGone = (at: number): boolean => this.#gone.has(at)

  /** Of a cell that is gone, where it was. */
  placeOf = (at: number): CellKey => this.#gone.get(at) ?? this.placeIn(this.#places, at)!

  placeIn(places: Places | undefined, at: number): CellKey | null {
    const [i, j] = [Math.floor(at / this.#width), at % this.#width]
    const { rows, range } = this.#clip
    return places ? places.cells[i][j] : key(rows[i], range.left + j)
  }

  /** As they are now, for `hasMoved`; nothing as long as they are where they were copied. */
  get now(): Places | undefined {
    return this.#places
  }

  hasMoved = (at: number, since: Places | undefined): boolean =>
    since !== this.#places && this.placeIn(since, at) !== this.placeIn(this.#places, at)

  get shape(): Shape {
    const { rows, range, cells } = this.#clip
    if (!this.#places) return { rows, left: range.left, isStraight: true }
    this.#shape ??= this.#shapeOf(cells.length)
    return this.#shape
  }

  #shapeOf(height: number): Shape {
    const [first, last] = this.columns
    const rows: number[] = []
    let isStraight = !this.#gone.size
    let left = 0
    for (let i = 0; i < height; i++)
      for (let j = first; j <= last; j++) {
        const [r, c] = unkey(this.placeOf(i * this.#width + j))
        if (j === first) rows.push(r)
        if (j === first && !i) left = c
        isStraight &&= r === rows[i] && c === left + j - first
      }
    return { rows, left, isStraight }
  }

  /** The number of the cell that stands there, if one of the clip does. */
  numberAt(k: CellKey): number | undefined {
    const { rows, left, isStraight } = this.shape
    const [first, last] = this.columns
    if (isStraight) {
      // Whoever types on does not wait for a long list that he has copied.
      this.#index ??= new Map(rows.map((r, i) => [r, i]))
      const [r, c] = unkey(k)
      const i = c < left || c > left + last - first ? undefined : this.#index.get(r)
      return i === undefined ? undefined : i * this.#width + first + c - left
    }
    this.#index ??= new Map(
      this.#places!.cells.flatMap((row, i) =>
        row.flatMap((place, j): [CellKey, number][] =>
          place === null ? [] : [[place, i * this.#width + j]],
        ),
      ),
    )
    return this.#index.get(k)
  }

  /**
   * Follows a change. `leave` hears before that which cells are no more after it, if any, and whether one is only on another
   * sheet than the others; `isFilled` tells whether some columns of the clip hold anything. False when they stand where they stood.
   */
  follow(
    change: Change,
    isFilled: (first: number, last: number) => boolean,
    leave: (gone: readonly number[], isElsewhere: (at: number) => boolean) => void,
  ): boolean {
    const known = this.#since.changes.length
    this.#since.followAll([change])
    const { changes } = this.#since
    const after = (places: Places | undefined, each: Change) => this.#after(places, each, isFilled)
    // Where something was taken back, cells that were gone may be there again.
    const next =
      changes.length === known + 1
        ? after(this.#places, change)
        : changes.reduce<Places | undefined>(after, undefined)
    if (next === this.#places) {
      leave([], () => false)
      return false
    }
    const gone: [number, CellKey][] = []
    next?.cells.forEach((row, i) => {
      row.forEach((k, j) => {
        const at = i * this.#width + j
        if (k === null && !this.#gone.has(at)) gone.push([at, this.placeOf(at)])
        if (k !== null) this.#gone.delete(at)
      })
    })
    if (!next) this.#gone.clear()
    const isElsewhere = (at: number): boolean => {
      if (!next || !('blocks' in change)) return false
      const k = this.placeOf(at)
      const place = placeIn(change.blocks, this.sheetId, k)
      return (
        (place?.id ?? this.sheetId) !== next.sheetId &&
        (!!place || !isCovered(change.blocks, this.sheetId, k))
      )
    }
    leave(
      gone.map(([at]) => at),
      isElsewhere,
    )
    if (isMove(change) && change.sheetId === this.sheetId)
      for (const [at, k] of this.#gone) this.#gone.set(at, forward(change.move, k) ?? k)
    for (const [at, k] of gone) this.#gone.set(at, k)
    this.#places = next
    this.#shape = undefined
    this.#index = undefined
    return true
  }

  #copied(): Places {
    const { sheetId, range, rows, cells } = this.#clip
    return {
      sheetId,
      cells: cells.map((row, i) => row.map((_, j) => key(rows[i], range.left + j))),
      columns: [0, this.#width - 1],
    }
  }

  #after(
    known: Places | undefined,
    change: Change,
    isFilled: (first: number, last: number) => boolean,
  ): Places | undefined {
    const sheetId = known?.sheetId ?? this.#clip.sheetId
    const through = (places: Places, follow: (k: CellKey) => CellKey | null): Places => ({
      ...places,
      cells: places.cells.map(row => row.map(k => (k === null ? null : follow(k)))),
    })
    if (isMove(change)) {
      if (change.sheetId !== sheetId) return known
      const { move } = change
      return through(listed(known ?? this.#copied(), move, isFilled), k => forward(move, k))
    }
    if (!('blocks' in change) || !change.blocks.some(({ from, to }) => from === sheetId || to === sheetId))
      return known
    const { blocks } = change
    const places = known ?? this.#copied()
    const to = sheetOfMost(places, k => placeIn(blocks, sheetId, k)?.id)
    const next = through(places, k => {
      const place = placeIn(blocks, sheetId, k)
      if (place) return place.id === to ? place.k : null
      return to === sheetId && !isCovered(blocks, sheetId, k) ? k : null
    })
    return { ...next, sheetId: to }
  }

  /** A range of the clip where it stands now; null once the cells were moved apart. */
  rangeNow(range: CellRange): CellRange | null {
    if (!this.#places) return range
    const { top, bottom } = range
    const { rows, left, isStraight } = this.shape
    const down = rows[0] - this.#clip.rows[0]
    if (!isStraight || !rows.length || rows.some((r, i) => r - this.#clip.rows[i] !== down)) return null
    const [first, last] = this.columns
    return { top: top + down, left, bottom: bottom + down, right: left + last - first }
  }
}

/** The cells of a clip are together on one sheet: one that goes to another by itself is where somebody has put it. */
function sheetOfMost({ cells, sheetId }: Places, goesTo: (k: CellKey) => string | undefined): string {
  const counts = new Map([[sheetId, 0]])
  for (const row of cells)
    for (const k of row) {
      const id = k === null ? undefined : (goesTo(k) ?? sheetId)
      if (id) counts.set(id, (counts.get(id) ?? 0) + 1)
    }
  return [...counts].reduce((most, next) => (next[1] > most[1] ? next : most))[0]
}

/** Of whole rows, a sort takes along what stands in its list. What is beside that stays, and out of the clip. */
function listed(places: Places, move: Move, isFilled: (first: number, last: number) => boolean): Places {
  if (move.kind !== 'order') return places
  const isListed = (k: CellKey | null) => k !== null && inRange(move.range, ...unkey(k))
  // Some cells may be gone.
  const listed = (places.cells[0] ?? []).map((_, j) => places.cells.some(row => isListed(row[j])))
  const [first, last] = [listed.indexOf(true), listed.lastIndexOf(true)]
  if (first < 0) return places
  const [from, to] = places.columns
  return isFilled(first, last) ? { ...places, columns: [Math.max(from, first), Math.min(to, last)] } : places
}
