// Copied cells: what was copied or cut, and what has been done to it since.
//
// A cut cell stays one of its sheet until it is pasted: it goes along with all that moves there, whoever moves it, and says what
// others, or an undo, have made of it. Once its user has written something else over it, or its row is gone, the clip holds it,
// and its formula follows what it names as those of the sheets do. A copy stays what it was, but for what its formulas name.

import type * as Y from 'yjs'
import { unkey } from './address'
import type { Clip, MaybeCell } from './clipboard'
import { CopiedPlaces, type Places } from './copiedPlaces'
import { sameValue } from './plain'
import type { CellKey, CellPosition, CellRange, CellRecord } from './records'
import { type BlockMove, followMove, movesNamed, renameSheetIn, rewriteRefs, turnedSigns } from './references'
import { isFilled } from './regions'
import { carried, renamed, withLink } from './together/carried'
import { isPastedElsewhere } from './together/cutBlocks'
import { changedIn } from './undo/edits'
import { withBlocks } from './undo/movedBlocks'
import { type Change, isMove } from './undo/rebasing'
import { enteredIn, type HeldFormulas, type Sheet, type Workbook } from './workbook'

/** Where a cell of a clip stands by now. */
export interface Standing extends CellPosition {
  /** Something else stands there: the clip holds the cell. */
  isHeld?: boolean
  /** So it is as well when its row or column is gone, which was there. */
  isGone?: boolean
}

/** Where a cell of the clip stands. */
export const standOf = ({ range, rows, stands }: Clip, i: number, j: number): Standing =>
  stands?.[i]?.[j] ?? { r: rows[i], c: range.left + j }

/** On a sheet of this name, which none can have, formulas that a clip holds name the cells that were copied with them. */
const IN_CLIP = '?'

type Block = Pick<BlockMove, 'block' | 'rows' | 'cols'>

/** The blocks in which cells of a clip stand together, here and where `to` puts them. */
export function blocksOf(
  { range, rows, stands }: Pick<Clip, 'range' | 'stands'> & { rows: readonly number[] },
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
 * A cell that a clip holds, as it is pasted: `placeOf` tells where the cells are that were copied with it, by their places in the clip,
 * and `home` how others on its former sheet are named; null when that is gone. `isTurned`: with rows in place of columns.
 */
export const takenOut = (
  record: CellRecord,
  placeOf: (i: number, j: number) => CellPosition | null,
  home: readonly string[] | null,
  isTurned = false,
): CellRecord =>
  withFormula(record, formula =>
    rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      if (context[0] !== IN_CLIP) {
        if (context.length) return reference
        return home && (home.length ? { ...reference, context: [...home] } : reference)
      }
      const first = placeOf(range.top!, range.left!)
      const last = placeOf(range.bottom!, range.right!)
      if (!first || !last) return null
      const place = { top: first.r, left: first.c, bottom: last.r, right: last.c }
      return { ...reference, context: [], range: { ...range, ...place, ...(isTurned && turnedSigns(range)) } }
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

/** What a cell that the clip holds has said since a step of its user. */
interface Held {
  step: number
  record: MaybeCell
}

const hasFilled = (cells: readonly (readonly MaybeCell[])[]): boolean => cells.some(row => row.some(isFilled))

class CopiedCells {
  readonly #book: Workbook
  readonly #clip: Clip
  readonly #places: CopiedPlaces
  /** As they were when the last change was over. */
  #before: Places | undefined
  /** The blocks in which the cells stand and where these are in the clip, for a formula that names some of them. */
  #blocks: ReturnType<typeof movesNamed> | undefined
  /** What the cells say, and said when they went. Those of a cut take over what is written in them. */
  readonly #records: MaybeCell[][]
  /** By their numbers, cells over which something else was written. */
  readonly #held = new Map<number, Held[]>()
  /** What the running change makes of formulas that the clip holds. */
  readonly #rewritten = new Map<number, CellRecord>()
  /** After which step of its user the workbook stands. */
  #step: number
  /** Whether formulas follow what they name in the running change. */
  #isFollowed = false
  /** What has moved in the running change, each time with the places before. */
  #moves: { change: Change; places: Places | undefined }[] = []
  #cells: Sheet['cells'] | undefined
  #sheetName: string

  constructor(book: Workbook, clip: Clip) {
    const sheet = book.sheet(clip.sheetId)
    this.#book = book
    this.#clip = clip
    this.#places = new CopiedPlaces(book, clip)
    this.#records = clip.cells.map(row => [...row])
    this.#step = book.undo.depth
    this.#cells = sheet?.cells
    this.#sheetName = sheet?.name ?? ''
  }

  /** Null once it is deleted. */
  get #sheet(): Sheet | null {
    return this.#book.sheet(this.#places.sheetId)
  }

  /** Cells are numbered row by row. */
  #cellAt(at: number): readonly [number, number] {
    const width = this.#clip.cells[0].length
    return [Math.floor(at / width), at % width]
  }

  /** What the clip holds of a cell; nothing for one that stands in its sheet. */
  #heldAt = (at: number): Held | undefined => this.#held.get(at)?.findLast(({ step }) => step <= this.#step)

  #recordAt(at: number): MaybeCell {
    const held = this.#heldAt(at)
    const [i, j] = this.#cellAt(at)
    return held ? held.record : this.#records[i][j]
  }

  /** Cells have moved, or sheets got other names. */
  follow(change: Change, isOwn: boolean): void {
    this.#isFollowed = true
    const places = this.#places.now
    const isFilled = (first: number, last: number) =>
      hasFilled(this.#records.map(row => row.slice(first, last + 1)))
    // What its user does to formulas with the blocks that he moves, `rewrite` tells.
    const isMeant = !isOwn || isMove(change)
    const leave = (gone: readonly number[], isElsewhere: (at: number) => boolean) => {
      for (const at of gone) {
        const [i, j] = this.#cellAt(at)
        if (this.#clip.cut && isElsewhere(at)) {
          this.#records[i][j] = undefined
          this.#clip.values[i][j] = null
          continue
        }
        const was = this.#moves.reduce(
          (record, each) =>
            record && this.#after(record, each.change, this.#places.placeIn(each.places, at)!),
          this.#records[i][j],
        )
        this.#records[i][j] = this.#withOwn(was)
      }
      if (isMeant) this.#rewriteAll((record, k) => this.#after(record, change, k), gone)
    }
    if (this.#places.follow(change, isFilled, leave)) this.#blocks = undefined
    if (isMeant) this.#moves.push({ change, places })
  }

  /** What a cell that stood at `k` says after a change. */
  #after(record: CellRecord, change: Change, k: CellKey): CellRecord {
    const on = this.#sheet
    if (!on) return record
    if ('names' in change)
      return change.names.reduce(
        (now, [from, to]) => renamed(now, formula => renameSheetIn(formula, from, to)),
        record,
      )
    if (!isMove(change)) return withBlocks(this.#book, change.blocks, on.id, null, record)!
    const sheet = this.#book.sheet(change.sheetId)
    return sheet ? carried(record, [change.move], sheet, on, k)! : record
  }

  /** A cell that the clip takes out of its sheet. */
  #withOwn(record: MaybeCell): MaybeCell {
    if (!record) return record
    const from = this.#sheetName
    this.#blocks ??= movesNamed(this.#blocksNow().map(block => ({ ...block, from, to: IN_CLIP })))
    const blocks = this.#blocks
    return withFormula(record, formula =>
      blocks(formula).reduce((now, block) => followMove(now, from, from, block), formula),
    )
  }

  #blocksNow(): readonly Block[] {
    const { rows, left } = this.#places.shape
    const [first, last] = this.#places.columns
    const range = { ...this.#clip.range, left, right: left + last - first }
    const stands = this.#stands(false)
    return blocksOf({ range, rows, stands }, (r, c) => ({ r, c: stands ? c : c + first }))
  }

  /** Each formula that the clip holds, with the place of its cell; `leaving` are cells that are about to go. */
  #rewriteAll(change: (record: CellRecord, k: CellKey) => CellRecord, leaving: readonly number[] = []): void {
    for (const at of new Set([...this.#places.gone, ...leaving])) {
      const [i, j] = this.#cellAt(at)
      const record = this.#records[i][j]
      if (record) this.#records[i][j] = change(record, this.#places.placeOf(at))
    }
    for (const [at, all] of this.#held)
      for (const held of all) if (held.record) held.record = change(held.record, this.#places.placeOf(at))
  }

  /** The formulas of the workbook are rewritten. */
  rewrite(change: (record: CellRecord, on: Sheet, at: CellPosition) => CellRecord): void {
    this.#isFollowed = true
    const on = this.#sheet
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
    for (const at of new Set([...this.#held.keys(), ...this.#places.gone])) {
      const record = this.#rewritten.get(at) ?? this.#recordAt(at)
      const next = record && follow(record, this.#places.placeOf(at))
      if (next && next !== record) this.#rewritten.set(at, next)
    }
  }

  /** A change is over. */
  settle(change: Y.Transaction): void {
    const { undo } = this.#book
    const [before, last] = [this.#before, this.#step]
    this.#before = this.#places.now
    const isFollowed = this.#isFollowed
    this.#isFollowed = false
    this.#moves = []
    this.#step = undo.depth
    const isReplay = change.local && change.origin === undo
    const isOwn = change.local && !isReplay && undo.isOwn(change.origin)
    if (!isReplay && !undo.canRedo()) this.#forgetUndone(last)
    for (const [at, record] of this.#rewritten) this.#hold(at, record, this.#step)
    this.#rewritten.clear()
    const sheet = this.#sheet
    if (!sheet) return
    if (this.#sheetName !== sheet.name) this.#blocks = undefined
    this.#sheetName = sheet.name
    const written = this.#writtenIn(sheet, change, before !== this.#before)
    if (isReplay) this.#replay(last, new Set(written))
    const entered = isOwn && written.length ? enteredIn(change, sheet) : null
    const { cut } = this.#clip
    for (const at of written) {
      if (this.#heldAt(at)) continue
      const k = this.#places.placeOf(at)
      const [i, j] = this.#cellAt(at)
      const [was, now] = [this.#records[i][j], sheet.cells.get(k)]
      const isEntered = !!entered?.has(k)
      const isChanged = !this.#places.hasMoved(at, before) && !saysSame(was, now)
      const goesOn = cut || (isFollowed && (isOwn || isAlike(was, now)))
      if (isChanged && (isEntered || !goesOn)) this.#hold(at, this.#withOwn(was), isEntered ? this.#step : 0)
      else if (cut) this.#records[i][j] = now
      else if (was?.f && now?.f) this.#records[i][j] = { ...was, f: now.f, whole: now.whole }
    }
  }

  /** The cells of the clip that a change has written. */
  #writtenIn(sheet: Sheet, change: Y.Transaction, hasMoved: boolean): number[] {
    const isRenewed = sheet.cells !== this.#cells
    this.#cells = sheet.cells
    if (!hasMoved && !isRenewed)
      return changedIn(change, sheet.cells).flatMap(k => this.#places.numberAt(k) ?? [])
    // One that moved to where the same stood is not written.
    const count = this.#records.reduce((sum, row) => sum + row.length, 0)
    return Array.from({ length: count }, (_, at) => at).filter(at => !this.#places.isGone(at))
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

  /** Row by row as they were copied; nothing where they are simply in their rows. */
  #stands(isLost: boolean): Standing[][] | undefined {
    if (this.#places.shape.isStraight && !this.#held.size && !isLost) return undefined
    let at = 0
    return this.#clip.cells.map(row =>
      row.map((): Standing => {
        const [r, c] = unkey(this.#places.placeOf(at))
        const isGone = isLost || this.#places.isGone(at)
        const isHeld = isGone || !!this.#heldAt(at)
        at++
        return { r, c, ...(isHeld && { isHeld }), ...(isGone && { isGone }) }
      }),
    )
  }

  /** Whether others have pasted all of a cut elsewhere, or emptied it. */
  get isSpent(): boolean {
    const { cut, cells } = this.#clip
    return cut && !hasFilled(this.#records) && !this.#held.size && hasFilled(cells)
  }

  /** The clip as it would be pasted: its rows are in the order in which they stand. */
  now(): Clip {
    const clip = this.#clip
    const places = this.#places
    const { rows, left } = places.shape
    const [first, last] = places.columns
    const order = [...rows.keys()].sort((a, b) => rows[a] - rows[b])
    const isOrdered = order.every((from, to) => from === to)
    const inOrder = <T>(cells: readonly (readonly T[])[]) => order.map(i => cells[i].slice(first, last + 1))
    let at = 0
    const isLost = !this.#sheet
    const records = clip.cells.map(row =>
      row.map(() => {
        const record = this.#recordAt(at++)
        return isLost ? this.#withOwn(record) : record
      }),
    )
    const stands = this.#stands(isLost)
    const around = { top: rows[order[0]], left, bottom: rows[order.at(-1)!], right: left + last - first }
    return {
      ...clip,
      sheetId: places.sheetId,
      range: places.rangeNow(clip.range) ?? around,
      ...(clip.blocks && { blocks: clip.blocks.flatMap(block => places.rangeNow(block) ?? []) }),
      rows: order.map(i => rows[i]),
      cells: inOrder(records),
      values: inOrder(clip.values),
      merges: clip.merges.flatMap(({ top, left: from, bottom, right: to }) =>
        from >= first && to <= last && (isOrdered || top === bottom)
          ? {
              ...{ top: order.indexOf(top), left: from - first },
              ...{ bottom: order.indexOf(bottom), right: to - first },
            }
          : [],
      ),
      ...(first && { indent: first }),
      ...(!isOrdered && { order }),
      ...(stands && { stands: inOrder(stands) }),
    }
  }

  framesOn({ id }: Sheet): readonly CellRange[] {
    if (this.#places.sheetId !== id || this.isSpent) return []
    const { blocks, range } = this.#clip
    return (blocks ?? [range]).flatMap(block => this.#places.rangeNow(block) ?? [])
  }
}

const known = new WeakMap<Clip, CopiedCells>()

/** A clip after all that has been done to its cells since they were copied. */
export const asItStands = (clip: Clip): Clip => known.get(clip)?.now() ?? clip

/** Whether others have pasted all that was cut elsewhere, or emptied it: only the system's clipboard holds it still. */
export const isSpent = (clip: Clip): boolean => !!known.get(clip)?.isSpent

/** What the dashed frames on a sheet stand around. */
export function framesOf(clip: Clip, sheet: Sheet): readonly CellRange[] {
  const { sheetId, blocks, range } = clip
  return known.get(clip)?.framesOn(sheet) ?? (sheetId === sheet.id ? (blocks ?? [range]) : [])
}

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
