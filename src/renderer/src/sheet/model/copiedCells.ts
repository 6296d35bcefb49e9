// Copied cells: what was copied or cut, and what has been done to it since.
//
// A cut cell stays one of its sheet until it is pasted: it goes along with all that moves there, whoever moves it, and says what
// others, or an undo, have made of it. Once its user has written something else over it, or its row is gone, the clip holds it,
// and its formula follows what it names as those of the sheets do. A copy stays what it was, but for what its formulas name.

import type * as Y from 'yjs'
import { inRange, key, unkey } from './address'
import type { Clip, MaybeCell } from './clipboard'
import { sameValue } from './plain'
import type { CellKey, CellPosition, CellRange, CellRecord } from './records'
import { type BlockMove, followMove, renameSheetIn, rewriteRefs } from './references'
import { isFilled } from './regions'
import { carried, renamed, withLink } from './together/carried'
import { isPastedElsewhere } from './together/cutBlocks'
import { forward, type Move } from './together/moves'
import { changedIn } from './undo/edits'
import { movedRange, placeIn, withBlocks } from './undo/movedBlocks'
import { type Change, isMove } from './undo/rebasing'
import { Timeline } from './undo/timeline'
import { enteredIn, type HeldFormulas, type Sheet, type Workbook } from './workbook'

/** Where a cell of a clip stands by now. */
export interface Standing extends CellPosition {
  /** Something else stands there: the clip holds the cell. */
  isHeld?: boolean
  /** So it is as well when its row or column is gone, which was there. */
  isGone?: boolean
}

/** On a sheet of this name, which none can have, formulas that a clip holds name the cells that were copied with them. */
const IN_CLIP = '?'

type Block = Pick<BlockMove, 'block' | 'rows' | 'cols'>

/** The blocks in which cells of a clip stand together, here and where `to` puts them. */
export function blocksOf(
  { range, rows, stands }: Pick<Clip, 'range' | 'rows' | 'stands'>,
  to: (i: number, j: number) => CellPosition,
  isMeant: (stand: Standing) => boolean = ({ isGone }) => !isGone,
): Block[] {
  const blocks: Block[] = []
  /** By its columns and its way, the last part of a block: the next row may go on with it. */
  const open = new Map<string, Block>()
  const add = (r: number, left: number, right: number, place: CellPosition) => {
    const [down, across] = [place.r - r, place.c - left]
    const name = `${left} ${right} ${down} ${across}`
    const last = open.get(name)
    if (last?.block.bottom === r - 1) {
      last.block.bottom = r
      return
    }
    const next = { block: { top: r, left, bottom: r, right }, rows: down, cols: across }
    open.set(name, next)
    blocks.push(next)
  }
  for (const [i, r] of rows.entries()) {
    const row = stands?.[i]
    if (!row) add(r, range.left, range.right, to(i, 0))
    for (let j = 0; row && j < row.length; j++) {
      if (!isMeant(row[j])) continue
      const [first, from] = [row[j], j]
      const goesOn = (next?: Standing) =>
        next && isMeant(next) && next.r === first.r && next.c === first.c + j + 1 - from
      while (goesOn(row[j + 1])) j++
      add(first.r, first.c, first.c + j - from, to(i, from))
    }
  }
  return blocks
}

/** A record with another formula, and the cells to which it links. What deleted cells its formula remembers is forgotten. */
const withFormula = ({ whole: _, ...record }: CellRecord, rewrite: (formula: string) => string): CellRecord =>
  withLink(record.f ? { ...record, f: rewrite(record.f) } : record, rewrite)

/**
 * A cell that a clip holds, as it reads on the sheet `here`; it stood on `home`. `placeOf` tells where the cells are that were copied
 * with it, by their places in the clip.
 */
export const takenOut = (
  record: CellRecord,
  home: Sheet,
  here: Sheet,
  placeOf: (i: number, j: number) => CellPosition,
): CellRecord =>
  withFormula(record, formula =>
    rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      if (context[0] !== IN_CLIP)
        return context.length || here === home ? reference : { ...reference, context: [home.name] }
      const first = placeOf(range.top!, range.left!)
      const last = placeOf(range.bottom!, range.right!)
      const place = { top: first.r, left: first.c, bottom: last.r, right: last.c }
      return { ...reference, context: [], range: { ...range, ...place } }
    }),
  )

/** Whatever their looks, links and notes. */
const saysSame = (one: MaybeCell, other: MaybeCell): boolean =>
  one?.f === other?.f &&
  (!!one?.f || (['v', 'pic', 'dt'] as const).every(part => sameValue(one?.[part], other?.[part])))

/** Whether they are one formula, which may name other cells by now. */
const isAlike = (...cells: [MaybeCell, MaybeCell]): boolean => {
  const [one, other] = cells.map(cell => cell?.f && rewriteRefs(cell.f, () => null))
  return !!one && one === other
}

/** The cells of a clip on one sheet, row by row; null for those that are gone. */
interface Places {
  sheetId: string
  rows: readonly (readonly (CellKey | null)[])[]
  /** The first and the last of its columns that are still meant. */
  columns: readonly [number, number]
}

/** What a cell that the clip holds has said since a step of its user. */
interface Held {
  step: number
  record: MaybeCell
}

class CopiedCells {
  readonly #book: Workbook
  readonly #clip: Clip
  /** All that has moved since. */
  readonly #since: Timeline
  /** Missing as long as nothing has moved. */
  #places: Places | undefined
  /** As they were when the last change was over. */
  #before: Places | undefined
  #index: ReadonlyMap<CellKey, number> | undefined
  #own: readonly Block[] | undefined
  /** What the cells say, and said when they went. Those of a cut take over what is written in them. */
  readonly #records: MaybeCell[][]
  /** By the number of a cell in the clip, where it was that is gone. */
  readonly #gone = new Map<number, CellKey>()
  /** The same for cells over which something else was written. */
  readonly #held = new Map<number, Held[]>()
  /** What the running change makes of formulas that the clip holds. */
  readonly #rewritten = new Map<number, CellRecord>()
  #clipNow: Clip | undefined
  /** After which step of its user the workbook stands. */
  #step: number
  #cells: Sheet['cells'] | undefined

  constructor(book: Workbook, clip: Clip) {
    this.#book = book
    this.#clip = clip
    this.#records = clip.cells.map(row => [...row])
    this.#step = book.undo.depth
    this.#cells = book.sheet(clip.sheetId)?.cells
    this.#since = new Timeline(book)
    this.#since.push({ edits: [] })
  }

  get #width(): number {
    return this.#clip.cells[0]?.length ?? 0
  }

  #cellAt = (at: number): readonly [number, number] => [Math.floor(at / this.#width), at % this.#width]

  get #sheetId(): string {
    return this.#places?.sheetId ?? this.#clip.sheetId
  }

  /** Where the cells were copied. */
  #copied(): Places {
    const { sheetId, range, rows, cells } = this.#clip
    return {
      sheetId,
      rows: cells.map((row, i) => row.map((_, j) => key(rows[i], range.left + j))),
      columns: [0, this.#width - 1],
    }
  }

  /** What the clip holds of a cell; nothing for one that stands in its sheet. */
  #heldAt(i: number, j: number): Held | undefined {
    return this.#held.get(i * this.#width + j)?.findLast(({ step }) => step <= this.#step)
  }

  #record(i: number, j: number): MaybeCell {
    const held = this.#heldAt(i, j)
    return held ? held.record : this.#records[i][j]
  }

  // Moved cells

  /** Cells have moved, or sheets got other names. */
  follow(change: Change, isOwn: boolean): void {
    const known = this.#since.changes.length
    this.#since.followAll([change])
    const { changes } = this.#since
    const next =
      changes.length === known + 1
        ? this.#placesAfter(this.#places, change)
        : // Something was taken back: cells that were gone may be there again.
          changes.reduce<Places | undefined>((places, each) => this.#placesAfter(places, each), undefined)
    if (next !== this.#places) this.#leave(next)
    const on = this.#book.sheet(this.#sheetId)
    // What its user does to formulas with the blocks that he moves, `rewrite` tells.
    if (on && (!isOwn || isMove(change))) this.#rewriteAll((record, k) => this.#after(record, change, on, k))
    if (next === this.#places) return
    if (isMove(change) && change.sheetId === this.#sheetId)
      for (const [at, k] of this.#gone) this.#gone.set(at, forward(change.move, k) ?? k)
    this.#places = next
    this.#index = undefined
    this.#own = undefined
    this.#clipNow = undefined
  }

  #after(record: CellRecord, change: Change, on: Sheet, k: CellKey): CellRecord {
    if ('names' in change)
      return change.names.reduce(
        (now, [from, to]) => renamed(now, formula => renameSheetIn(formula, from, to)),
        record,
      )
    if (!isMove(change)) return withBlocks(this.#book, change.blocks, on.id, null, record)!
    const sheet = this.#book.sheet(change.sheetId)
    return sheet ? carried(record, [change.move], sheet, on, k)! : record
  }

  #placesAfter(known: Places | undefined, change: Change): Places | undefined {
    const sheetId = known?.sheetId ?? this.#clip.sheetId
    const through = (places: Places, follow: (k: CellKey) => CellKey | null): Places => ({
      ...places,
      rows: places.rows.map(row => row.map(k => (k === null ? null : follow(k)))),
    })
    if (isMove(change)) {
      const { move } = change
      return change.sheetId === sheetId
        ? through(this.#listed(known ?? this.#copied(), move), k => forward(move, k))
        : known
    }
    if (!('blocks' in change) || !change.blocks.some(({ from, to }) => from === sheetId || to === sheetId))
      return known
    const { blocks } = change
    const places = known ?? this.#copied()
    const [to = sheetId] = places.rows.flatMap(row => row.flatMap(k => placeIn(blocks, sheetId, k)?.id ?? []))
    const isClosedOver = (k: CellKey) =>
      blocks.some(
        ({ aside, to, range, rows, cols }) =>
          aside && to === sheetId && inRange(movedRange(range, rows, cols), ...unkey(k)),
      )
    const next = through(places, k => {
      const place = placeIn(blocks, sheetId, k)
      if (place) return place.id === to ? place.k : null
      return to === sheetId && !isClosedOver(k) ? k : null
    })
    return { ...next, sheetId: to }
  }

  /** Of whole rows, a sort takes along what stands in its list. What is beside that stays, and out of the clip. */
  #listed(places: Places, move: Move): Places {
    if (move.kind !== 'order') return places
    const isListed = (k: CellKey | null) => k !== null && inRange(move.range, ...unkey(k))
    const row = places.rows.find(each => each.some(isListed))
    if (!row) return places
    const [first, last] = [row.findIndex(isListed), row.findLastIndex(isListed)]
    if (!this.#records.some(cells => cells.slice(first, last + 1).some(isFilled))) return places
    const [from, to] = places.columns
    return { ...places, columns: [Math.max(from, first), Math.min(to, last)] }
  }

  /** Of the cells that are no more, the clip keeps what they said, and what that names of each other. */
  #leave(next: Places | undefined): void {
    const places = this.#places ?? this.#copied()
    const left: [number, number, CellKey][] = []
    for (const [i, row] of places.rows.entries())
      for (const [j, k] of row.entries())
        if (k !== null && next && next.rows[i][j] === null) left.push([i, j, k])
    for (const [i, j] of left) this.#records[i][j] = this.#withOwn(this.#records[i][j])
    for (const at of this.#gone.keys()) {
      const [i, j] = this.#cellAt(at)
      if (!next || next.rows[i][j] !== null) this.#gone.delete(at)
    }
    for (const [i, j, k] of left) this.#gone.set(i * this.#width + j, k)
  }

  // Changed cells

  /** A cell that the clip takes out of the sheet. */
  #withOwn(record: MaybeCell): MaybeCell {
    const on = this.#book.sheet(this.#sheetId)
    if (!record || !on) return record
    const { range, rows } = this.#clip
    this.#own ??= blocksOf({ range, rows, stands: this.#stands() }, (r, c) => ({ r, c }))
    const move = { from: on.name, to: IN_CLIP }
    const own = this.#own
    return withFormula(record, formula =>
      own.reduce((now, block) => followMove(now, on.name, on.name, { ...block, ...move }), formula),
    )
  }

  /** Each formula that the clip holds, with the place of its cell. */
  #rewriteAll(change: (record: CellRecord, k: CellKey) => CellRecord): void {
    for (const [at, k] of this.#gone) {
      const [i, j] = this.#cellAt(at)
      const record = this.#records[i][j]
      if (record) this.#records[i][j] = change(record, k)
    }
    for (const [at, all] of this.#held)
      for (const held of all) if (held.record) held.record = change(held.record, this.#placeAt(at))
  }

  #placeAt(at: number): CellKey {
    const [i, j] = this.#cellAt(at)
    const { rows, range } = this.#clip
    return this.#gone.get(at) ?? this.#places?.rows[i][j] ?? key(rows[i], range.left + j)
  }

  /** The formulas of the workbook are rewritten. */
  rewrite(change: (record: CellRecord, on: Sheet, at: CellPosition) => CellRecord): void {
    const on = this.#book.sheet(this.#sheetId)
    if (!on) return
    const follow = (record: CellRecord, k: CellKey) => {
      const [r, c] = unkey(k)
      return change(record, on, { r, c })
    }
    const { undo, ydoc } = this.#book
    if (!undo.isOwn(ydoc._transaction?.origin)) {
      this.#rewriteAll(follow)
      return
    }
    for (const at of new Set([...this.#held.keys(), ...this.#gone.keys()])) {
      const record = this.#rewritten.get(at) ?? this.#record(...this.#cellAt(at))
      const next = record && follow(record, this.#placeAt(at))
      if (next && next !== record) this.#rewritten.set(at, next)
    }
  }

  /** A change is over. */
  settle(change: Y.Transaction): void {
    const { undo } = this.#book
    const [before, last] = [this.#before, this.#step]
    this.#before = this.#places
    this.#step = undo.depth
    const isReplay = change.local && change.origin === undo
    const isOwn = change.local && !isReplay && undo.isOwn(change.origin)
    if (isOwn && !undo.canRedo()) this.#forgetUndone(last)
    for (const [at, record] of this.#rewritten) this.#hold(at, record, this.#step)
    this.#rewritten.clear()
    if (this.#held.size) this.#clipNow = undefined
    const sheet = this.#book.sheet(this.#sheetId)
    if (!sheet) return
    const written = this.#writtenIn(sheet, change, before !== this.#places)
    if (written.length) this.#clipNow = undefined
    if (isReplay) this.#replay(last, new Set(written.map(([i, j]) => i * this.#width + j)))
    const entered = isOwn && written.length ? enteredIn(change, sheet) : null
    const { cut } = this.#clip
    const stood = before === this.#places ? null : (before ?? this.#copied()).rows
    for (const [i, j, k] of written) {
      if (this.#heldAt(i, j)) continue
      const [was, now] = [this.#records[i][j], sheet.cells.get(k)]
      const hasMoved = !!stood && stood[i][j] !== k
      const isEntered = !!entered?.has(k)
      const isOther =
        !hasMoved && !saysSame(was, now) && (isEntered || (!cut && !isOwn && !isAlike(was, now)))
      if (isOther) this.#hold(i * this.#width + j, this.#withOwn(was), isEntered ? this.#step : 0)
      else if (cut) this.#records[i][j] = now
      else if (was?.f && now?.f) this.#records[i][j] = { ...was, f: now.f, whole: now.whole }
    }
  }

  /** The cells of the clip that a change has written, with their places. */
  #writtenIn(sheet: Sheet, change: Y.Transaction, hasMoved: boolean): [number, number, CellKey][] {
    const isRenewed = sheet.cells !== this.#cells
    this.#cells = sheet.cells
    // One that moved to where the same stood is not written.
    if (hasMoved || isRenewed)
      return (this.#places ?? this.#copied()).rows.flatMap((row, i) =>
        row.flatMap((k, j): [number, number, CellKey][] => (k === null ? [] : [[i, j, k]])),
      )
    return changedIn(change, sheet.cells).flatMap((k): [number, number, CellKey][] => {
      const at = this.#numberOf(k)
      return at === undefined ? [] : [[...this.#cellAt(at), k]]
    })
  }

  #numberOf(k: CellKey): number | undefined {
    const { rows, range } = this.#clip
    const [r, c] = unkey(k)
    // Whoever types on does not wait for a long list that he has copied.
    if (!this.#places) {
      const i = r < range.top || r > range.bottom || c < range.left || c > range.right ? -1 : rows.indexOf(r)
      return i < 0 ? undefined : i * this.#width + c - range.left
    }
    this.#index ??= new Map(
      this.#places.rows.flatMap((row, i) =>
        row.flatMap((place, j): [CellKey, number][] =>
          place === null ? [] : [[place, i * this.#width + j]],
        ),
      ),
    )
    return this.#index.get(k)
  }

  #hold(at: number, record: MaybeCell, step: number): void {
    this.#held.set(at, [...(this.#held.get(at) ?? []), { record, step }])
  }

  /** Whoever writes anew can no longer repeat what he has taken back. */
  #forgetUndone(step: number): void {
    for (const [at, all] of this.#held) {
      const done = all.filter(held => held.step <= step)
      if (done.length) this.#held.set(at, done)
      else this.#held.delete(at)
    }
  }

  /** After an undo the cell is there again, and after a redo something else, unless others have written there since. */
  #replay(last: number, written: ReadonlySet<number>): void {
    for (const [at, [first]] of this.#held) {
      const [was, is] = [last, this.#step].map(step => first.step <= step)
      if (was === is || written.has(at)) continue
      if (was) first.step = 0
      else this.#held.delete(at)
    }
  }

  // The clip

  /** Row by row as they were copied. */
  #stands(): Standing[][] | undefined {
    if (!this.#places && !this.#held.size) return undefined
    return this.#clip.cells.map((row, i) =>
      row.map((_, j): Standing => {
        const at = i * this.#width + j
        const [r, c] = unkey(this.#placeAt(at))
        const isGone = this.#gone.has(at)
        return { r, c, ...((isGone || this.#heldAt(i, j)) && { isHeld: true }), ...(isGone && { isGone }) }
      }),
    )
  }

  /** As it would be pasted: its rows are in the order in which they stand. */
  now(): Clip {
    this.#clipNow ??= this.#read()
    return this.#clipNow
  }

  #read(): Clip {
    const clip = this.#clip
    const records = clip.cells.map((row, i) => row.map((_, j) => this.#record(i, j)))
    const hasFilled = (cells: readonly (readonly MaybeCell[])[]) => cells.some(row => row.some(isFilled))
    const isSpent = clip.cut && hasFilled(clip.cells) && !hasFilled(records)
    const all = this.#stands()
    if (!all?.length) return { ...clip, cells: records, ...(isSpent && { isSpent }) }
    const [first, last] = this.#places?.columns ?? [0, this.#width - 1]
    const order = [...all.keys()].sort((a, b) => all[a][first].r - all[b][first].r)
    const inOrder = <T>(cells: readonly (readonly T[])[]) => order.map(i => cells[i].slice(first, last + 1))
    const stands = inOrder(all)
    const rows = stands.map(([{ r }]) => r)
    const left = stands[0][0].c
    const isStraight = stands.every((row, i) => row.every(({ r, c }, j) => r === rows[i] && c === left + j))
    const moved = rows[0] - clip.rows[0]
    const isApart = !isStraight || this.#gone.size > 0 || rows.some((r, i) => r - clip.rows[i] !== moved)
    const shifted = ({ top, bottom }: CellRange): CellRange => ({
      top: top + moved,
      left,
      bottom: bottom + moved,
      right: left + last - first,
    })
    const isOrdered = order.every((from, to) => from === to)
    return {
      ...clip,
      sheetId: this.#sheetId,
      range: shifted(clip.range),
      ...(clip.blocks && { blocks: clip.blocks.map(shifted) }),
      rows,
      cells: inOrder(records),
      values: inOrder(clip.values),
      merges: clip.merges.flatMap(({ top, left: from, bottom, right: to }) =>
        from >= first && to <= last && (isOrdered || top === bottom)
          ? [
              {
                top: order.indexOf(top),
                left: from - first,
                bottom: order.indexOf(bottom),
                right: to - first,
              },
            ]
          : [],
      ),
      ...(first && { indent: first }),
      ...(!isOrdered && { order }),
      ...(isApart && { isApart }),
      ...(stands.some((row, i) =>
        row.some(({ c, r, isHeld }, j) => isHeld || r !== rows[i] || c !== left + j),
      ) && {
        stands,
      }),
      ...(isSpent && { isSpent }),
    }
  }
}

const known = new WeakMap<Clip, CopiedCells>()

/** A clip after all that has been done to its cells since they were copied. */
export const asItStands = (clip: Clip): Clip => known.get(clip)?.now() ?? clip

/**
 * Follows the clip that `current` tells, whichever that is. `end` is called once another window has pasted what was cut in this one.
 * Returns how to stop.
 */
export function watchCopied(book: Workbook, current: () => Clip | null, end: () => void): () => void {
  const { ydoc, undo, heldFormulas } = book
  const copied = (): CopiedCells | undefined => {
    const clip = current()
    if (clip && !known.has(clip)) known.set(clip, new CopiedCells(book, clip))
    return clip ? known.get(clip) : undefined
  }
  const stop = undo.onMoved({
    isFollowing: () => !!current(),
    follow: (change, isOwn) => copied()?.follow(change, isOwn),
  })
  const rewrite: HeldFormulas = change => copied()?.rewrite(change)
  const settle = (change: Y.Transaction) => {
    copied()?.settle(change)
    if (!change.local && current()?.cut && isPastedElsewhere(book, change)) end()
  }
  heldFormulas.add(rewrite)
  ydoc.on('beforeTransaction', copied)
  ydoc.on('afterTransaction', settle)
  return () => {
    stop()
    heldFormulas.delete(rewrite)
    ydoc.off('beforeTransaction', copied)
    ydoc.off('afterTransaction', settle)
  }
}
