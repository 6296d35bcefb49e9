// A row or column that others deleted while somebody was at work in it: what stood there, and where it comes in again,
// whatever was moved since.

import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync/delivery'
import { key, unkey } from '../address'
import { sameValue } from '../plain'
import { movedEntry } from '../positions'
import type { CellKey, CellPosition, CellRecord } from '../records'
import type { Axis } from '../shift'
import type { Overruled, RecordThen } from '../together/contested'
import { lineAlong, lineGone, lineIn, lineNamed, partOf, shiftBehind } from '../together/lines'
import { followAll, inverse, type Move, onMove, type ShiftMove, traceAll } from '../together/moves'
import type { Sheet, Workbook } from '../workbook'
import {
  type Edit,
  editOf,
  type MapWrites,
  movesOn,
  PLACED,
  type SheetMove,
  valueBefore,
  type Write,
} from './edits'
import { amongGone, isMove, rebase } from './rebasing'
import { takeBack } from './takingBack'

const lineOf = (axis: Axis, { r, c }: CellPosition): number => (axis === 'rows' ? r : c)

const positionOf = (k: string): CellPosition => {
  const [r, c] = unkey(k)
  return { r, c }
}

/** An entry that went with its line. */
export const gone = (from: string, before: unknown): Write => ({ from, to: null, before, after: null })

export class DeletedLine {
  readonly #edit: Edit
  readonly #since: SheetMove[] = []
  #back: CellPosition | null = null
  /** What has deleted the line once more since it was back. */
  #again: ShiftMove | null = null
  #tellBack: (() => void) | null = null
  /** How cells of the line have moved since, as if it had stood all the time. */
  #moves: readonly Move[] = []
  readonly stop: () => void

  /**
   * `cell` is the one in work, and `maps` what went with its line, both as they stood before; `move` took that line alone, and
   * `earlier` was moved before it. `around` is as it was before all of them.
   */
  constructor(
    private readonly book: Workbook,
    private readonly sheetId: string,
    private readonly move: ShiftMove,
    private readonly cell: CellPosition,
    maps: readonly MapWrites[],
    private readonly earlier: readonly Move[] = [],
    private readonly around: readonly RecordThen[] = [],
  ) {
    const moves = [{ sheetId, move }]
    this.#edit = { moves, earlier: { [sheetId]: earlier }, maps, order: null, side: [], heard: 0, size: 0 }
    this.stop = onMove(book.ydoc, (id, next) => this.follow(id, next))
  }

  get axis(): Axis {
    return this.move.axis
  }

  /** The same for all who lose this line. */
  get name(): string {
    const { axis, deletion, nth } = this.move
    return `${axis} ${deletion} ${nth ?? 0}`
  }

  /** Where the cell stands, once others have brought its line back. */
  get back(): CellPosition | null {
    return this.#back
  }

  follow(sheetId: string, move: Move): void {
    if (sheetId === this.sheetId) {
      if (this.#back) {
        this.#followBack(this.#back, move)
      } else {
        this.#back = this.#returned(move)
        // All that others changed with it comes first.
        if (this.#back) queueMicrotask(() => this.#tellBack?.())
      }
    }
    this.#since.push({ sheetId, move })
  }

  /** It may be deleted again, and brought back again. */
  #followBack({ r, c }: CellPosition, move: Move): void {
    const k = this.#again ? null : followAll([move], key(r, c))
    if (k !== null) {
      this.#back = positionOf(k)
      this.#moves = [...this.#moves, move]
    } else if (move.kind !== 'shift') return
    else if (!this.#again) this.#again = partOf(move, line => line === lineGone(move, key(r, c)))
    else {
      const line = lineNamed(this.#again, move)
      if (line === undefined) return
      this.#back = this.axis === 'rows' ? { r: line, c } : { r, c: line }
      this.#again = null
    }
  }

  /** Tells when others have brought the line back. Answers how to stop. */
  whenBack(tell: () => void): () => void {
    this.#tellBack = tell
    return () => {
      this.#tellBack = null
    }
  }

  /** He who deleted it may have undone that, or somebody else who was at work in it has brought it back. */
  #returned(move: Move): CellPosition | null {
    const line = move.kind === 'shift' && move.count > 0 ? lineNamed(this.move, move) : undefined
    if (line === undefined) return null
    const later = rebase(this.book, { ...this.#edit, maps: [] }, this.#since)?.later ?? []
    this.#moves = movesOn(later.filter(isMove), this.sheetId)
    const { r, c } = this.#moved(this.cell)
    return this.axis === 'rows' ? { r: line, c } : { r, c: line }
  }

  #moved({ r, c }: CellPosition): CellPosition {
    const k = key(r, c)
    return positionOf(followAll(this.#moves, k) ?? k)
  }

  /** Where another cell of the line stands that is back: `k` is where it stood before all moves. */
  cellBack(k: CellKey): CellPosition {
    const { r, c } = this.#moved(positionOf(followAll(this.earlier, k) ?? k))
    if (!this.#back) return { r, c }
    return this.axis === 'rows' ? { r: this.#back.r, c } : { r, c: this.#back.c }
  }

  /** Answers where the cell stands then. */
  putBack(): CellPosition {
    this.stop()
    if (this.#back) return this.#back
    const { book, cell, sheetId } = this
    const { edit, later } = rebase(book, this.#edit, this.#since) ?? { edit: this.#edit, later: [] }
    const whole = { ...edit, maps: [...edit.maps, ...this.#leftOut()] }
    book.undo.stopCapturing()
    book.transact(() => {
      for (const made of takeBack(book, amongGone(whole), false) ?? []) book.undo.moved(...made)
    })
    book.undo.stopCapturing()
    this.#moves = movesOn(later.filter(isMove), sheetId)
    return this.#moved(cell)
  }

  /** Others that went with the line may be back by now: it is as if it had gone last of all that is still gone. */
  #leftOut(): MapWrites[] {
    const { book, sheetId, around } = this
    const sheet = book.sheet(sheetId)
    if (!sheet || !around.length) return []
    const moves = [...this.earlier, this.move].map(move => ({ sheetId, move }))
    const behind = rebase(book, { ...this.#edit, moves, maps: [] }, this.#since)
    const all = behind ? [...behind.later.filter(isMove), ...behind.edit.moves] : moves
    const [own, ...earlier] = movesOn(all, sheetId).reverse()
    return around.flatMap(each => leftOut(sheet, each, earlier.toReversed(), own))
  }
}

/** A cell of the line that went with `k`. Beside a list that was sorted since, that is another row than in it: one of each then. */
function placesOf(deletion: ShiftMove, line: number, k: CellKey): CellKey[] {
  if (!deletion.beside) return [k]
  const { left, right } = deletion.beside
  return [left, right + 1].map(c => key(lineAlong(deletion, line, c), c))
}

/**
 * The line of a cell that is gone after some moves; null when no deletion took it. `stood` tells what was in a line before all
 * of them, `changed` what else the deletion did, and `around` what else there was before.
 */
function lostLine(
  book: Workbook,
  sheet: Sheet,
  moves: readonly Move[],
  start: CellKey,
  stood: (axis: Axis, line: number) => MapWrites[],
  changed: readonly MapWrites[],
  around: readonly RecordThen[] = [],
): DeletedLine | null {
  const at = moves.findIndex((_, i) => followAll(moves.slice(0, i + 1), start) === null)
  const deletion = moves[at]
  if (deletion?.kind !== 'shift') return null
  const { axis } = deletion
  const earlier = moves.slice(0, at)
  const last = followAll(earlier, start)!
  const line = lineGone(deletion, last)
  const starts = placesOf(deletion, line, last).map(k => traceAll(earlier, k))
  let own = partOf(deletion, each => each === line)
  // The others that went with it come first.
  if (deletion.count < -1) {
    const others = partOf(deletion, each => each !== line)
    earlier.push(others)
    own = shiftBehind(own, others)
  }
  const lines = new Set(starts.flatMap(k => (k === null ? [] : [lineIn(k, axis)])))
  const maps = [...lines]
    .flatMap(each => stood(axis, each))
    .map(({ path, writes }) => ({
      path,
      writes: writes.flatMap(({ from, before }) => {
        let entry: [string, unknown] | null = [from!, before]
        for (const move of earlier) entry &&= movedEntry(sheet, path[1], entry[0], entry[1], sheet, move)
        const isOther = !!deletion.beside && !!entry && !!movedEntry(sheet, path[1], ...entry, sheet, own)
        return entry && !isOther ? [gone(...entry)] : []
      }),
    }))
  const cell = positionOf(followAll(earlier, start)!)
  for (const each of changed) {
    const same = maps.find(({ path }) => path.join() === each.path.join())
    if (same) same.writes.push(...(each.writes as typeof same.writes))
    else maps.push(each as (typeof maps)[number])
  }
  const lost = new DeletedLine(book, sheet.id, own, cell, maps, earlier, around)
  for (const move of moves.slice(at + 1)) lost.follow(sheet.id, move)
  return lost
}

/** The line of a cell in which this user wrote before he heard that others had deleted it. */
export const writtenLine = (
  book: Workbook,
  sheet: Sheet,
  { k, cells, moves, around = [] }: NonNullable<Overruled['gone']>,
): DeletedLine | null =>
  lostLine(
    book,
    sheet,
    moves,
    k,
    (axis, at) => {
      const writes = cells.flatMap(([from, each]) => (lineIn(from, axis) === at ? [gone(from, each)] : []))
      return [{ path: [sheet.id, 'cells'], writes }]
    },
    [],
    around,
  )

/** A rule, a table or a chart that ended with the line would not have it again with its cells. */
function leftOut(
  sheet: Sheet,
  { path, k, value }: RecordThen,
  earlier: readonly Move[],
  own: Move,
): MapWrites[] {
  const after = (was: unknown, moves: readonly Move[]) =>
    moves.reduce<unknown>(
      (now, move) => (now === null ? null : (movedEntry(sheet, path[1], k, now, sheet, move)?.[1] ?? null)),
      was,
    )
  const before = after(value, earlier)
  const left = after(before, [own])
  if (before === null || sameValue(after(left, [inverse(own)]), before)) return []
  return [{ path, writes: [{ from: k, to: k, before, after: left }] }]
}

/** To be called while the last of the moves is being told, which took the cell away; `cell` is where the others had led. */
export function deletedLine(
  book: Workbook,
  sheet: Sheet,
  change: Y.Transaction,
  moves: readonly Move[],
  cell: CellPosition,
): DeletedLine | null {
  const start = traceAll(moves.slice(0, -1), key(cell.r, cell.c))
  const [deletion] = moves.slice(-1)
  if (start === null || deletion.kind !== 'shift') return null
  const isAlone = moves.length === 1 && deletion.count === -1 && !deliveryOf(change)?.stateVector
  const changed = isAlone ? changedAround(book, sheet, change, deletion) : []
  const stood = (axis: Axis, line: number) => lineBefore(sheet, change, axis, line)
  return lostLine(book, sheet, moves, start, stood, changed)
}

function lineBefore(sheet: Sheet, change: Y.Transaction, axis: Axis, line: number): MapWrites[] {
  return PLACED.flatMap(part => {
    const map = valueBefore(sheet.map, part, change)
    if (!(map instanceof Y.Map) || (part !== axis && (part === 'rows' || part === 'cols'))) return []
    const isThere = (k: string) => (part === axis ? Number(k) : lineOf(axis, positionOf(k))) === line
    const writes = [...map._map.keys()].filter(isThere).flatMap(k => {
      const value = valueBefore(map, k, change)
      // An area that was merged over more than this line has stayed.
      const hasStayed = part === 'merges' && map.has(k)
      return value === null || value instanceof Y.Map || hasStayed ? [] : [gone(k, value)]
    })
    return writes.length ? [{ path: [sheet.id, part], writes }] : []
  })
}

/** What the deletion did to formulas, tables and the like, such as a total that ended with the line. */
function changedAround(book: Workbook, sheet: Sheet, change: Y.Transaction, move: ShiftMove): MapWrites[] {
  return editOf(book, change, [{ sheetId: sheet.id, move }]).maps.flatMap(({ path, writes }) => {
    const isFormula = (record: unknown) => !!(record as CellRecord | null)?.f
    const left = writes.filter(({ to, before, after }) =>
      path[1] === 'cells'
        ? to !== null && isFormula(before) && isFormula(after)
        : path.length > 0 && !PLACED.includes(path[1] as never),
    )
    return left.length ? [{ path, writes: left }] : []
  })
}
