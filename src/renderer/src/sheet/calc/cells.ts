// Cells as the evaluator sees them: plain values in columns, and one record for each formula with its result.

import { key } from '../model/address'
import { cellIndex } from '../model/cellIndex'
import { ChangeLog } from '../model/changeLog'
import { type CellRange, type CellRecord, type CellValue, MAX_COLS } from '../model/records'
import type { Sheet } from '../model/workbook'
import { AreaIndex } from './areas'
import type { Expr } from './formula'
import type { Rows } from './values'

/** What a formula depends on beside cells. */
export const TOPICS = {
  /** Chance and the clock: worked out again at every change. */
  always: 1,
  /** Heights, widths, hidden and filtered rows, styles. */
  looks: 2,
  /** Where a sheet's stored cells end. */
  extent: 4,
  /** Defined names, tables and pivot tables. */
  names: 8,
  /** Which sheets there are, their names and their order. */
  sheets: 16,
} as const
export type Topic = keyof typeof TOPICS

/** Cells of one sheet that a formula read, one after the other: lists would take most of the memory. */
export interface Read extends CellRange {
  cells: SheetCells
  next: Read | null
}

/** Cells of one circle that are worked out. */
export interface Ring {
  cells: FormulaCell[]
  /** What each was stored with follows from what the others were stored with. */
  isSettled: boolean
}

export class FormulaCell {
  readonly home: SheetCells
  readonly r: number
  readonly c: number
  readonly text: string
  readonly expr: Expr
  /** It may give several values, so it is worked out before the cells that it may cover are read. */
  maySpill: boolean
  value: CellValue = null
  isKnown = false
  /** Its evaluation is under way. */
  isBusy = false
  /** It waits for a cell that lies too deep below it. */
  isWaiting = false
  /** Which evaluation of those under way began first. */
  begun = 0
  /** Whose evaluation led to this one. */
  caller: FormulaCell | null = null
  /** It goes in a circle: the first of its cells that was asked for. */
  circle: FormulaCell | null = null
  /** Those that go in a circle with it, while it is the first of them. */
  ring: Ring | null = null
  /** It goes in a circle, and shows what that came to by iteration. */
  isSettled = false
  /** Something that it had read changed while it was busy. */
  isOutdated = false
  /** Several values, and the cells that show them. */
  block: { rows: Rows; range: CellRange } | null = null
  reads: Read | null = null
  /** The last of `reads` that the evaluation under way has met again in their order. */
  met: Read | null = null
  /** How many reads there are, and how many the evaluation under way has noted. */
  gathered = 0
  noted = 0
  topics = 0
  /** The last walk that came by. */
  turn = 0

  constructor(home: SheetCells, r: number, c: number, text: string, expr: Expr, maySpill: boolean) {
    this.home = home
    this.r = r
    this.c = c
    this.text = text
    this.expr = expr
    this.maySpill = maySpill
  }
}

/** Errors stand there only as assumed values. */
export type Entry = Exclude<CellValue, null> | FormulaCell | undefined

/** Ranges larger than this are read only as far as their sheet is used. */
const TALL = 10_000
const WIDE = 1000
export const isLarge = ({ top, left, bottom, right }: CellRange): boolean =>
  bottom - top > TALL || right - left > WIDE

const CHUNK = 256
/** How many changes of a column are remembered by their rows. */
const REMEMBERED = 256

export class SheetCells {
  readonly sheet: Sheet
  /** By column, in chunks of rows, since columns may hold a value in the last row alone. */
  private readonly columns: (Entry[] | undefined)[][] = []
  /** Counts what changed in each column: kept lists of a column's values hold as long as it stands still. */
  readonly stamps: number[] = []
  /** By column, the rows of its latest changes, each in the place of its count; -1 for many rows at once. */
  private readonly changes: Int32Array[] = []
  /** For those outside the evaluator who keep what they have read; it has changes of style too. */
  readonly log = new ChangeLog()
  /** The formulas that read a cell. */
  readonly readers = new AreaIndex<FormulaCell>()
  /** The formulas whose several values cover a cell. */
  readonly covers = new AreaIndex<FormulaCell>()
  readonly blocks = new Set<FormulaCell>()
  /** Of the stored cells; -1 when there is none. */
  private end: { row: number; col: number } | null = null

  constructor(sheet: Sheet, formula: (home: SheetCells, r: number, c: number, text: string) => FormulaCell) {
    this.sheet = sheet
    cellIndex(sheet.cells).forEach((record, r, c) => {
      const entry = entryOf(record, text => formula(this, r, c, text))
      if (entry !== undefined) this.put(r, c, entry)
    })
  }

  get(r: number, c: number): Entry {
    return this.columns[c]?.[r >> 8]?.[r & 255]
  }

  set(r: number, c: number, entry: Entry): void {
    this.put(r, c, entry)
    this.touch(r, c)
    if (this.end && (entry === undefined || r > this.end.row || c > this.end.col)) this.end = null
  }

  /** Notes that a cell shows another value now. */
  touch(r: number, c: number): void {
    const stamp = this.stamps[c] ?? 0
    this.changes[c] ??= new Int32Array(REMEMBERED)
    this.changes[c][stamp % REMEMBERED] = r
    this.stamps[c] = stamp + 1
    if (r >= 0) this.log.addCell(r, c)
  }

  touchRange(range: CellRange): void {
    for (let c = range.left; c <= range.right; c++) this.touch(-1, c)
    this.log.add(range)
  }

  /** The rows of a column that changed since it had that stamp; null when they are too many to tell. */
  rowsSince(c: number, stamp: number): number[] | null {
    const count = (this.stamps[c] ?? 0) - stamp
    if (count > REMEMBERED) return null
    const rows = Array.from({ length: count }, (_, i) => this.changes[c][(stamp + i) % REMEMBERED])
    return rows.includes(-1) ? null : rows
  }

  private put(r: number, c: number, entry: Entry): void {
    this.columns[c] ??= []
    const column = this.columns[c]
    column[r >> 8] ??= new Array(CHUNK).fill(undefined)
    column[r >> 8]![r & 255] = entry
  }

  /** The rows of a column from `top` to `bottom`, only where something is stored. */
  forColumn(c: number, top: number, bottom: number, visit: (entry: Entry, r: number) => void): void {
    const column = this.columns[c]
    if (!column) return
    const last = Math.min(bottom >> 8, column.length - 1)
    for (let chunk = top >> 8; chunk <= last; chunk++) {
      const entries = column[chunk]
      if (!entries) continue
      const from = chunk === top >> 8 ? top & 255 : 0
      const to = chunk === bottom >> 8 ? bottom & 255 : CHUNK - 1
      for (let i = from; i <= to; i++) if (entries[i] !== undefined) visit(entries[i], (chunk << 8) + i)
    }
  }

  /** The last column that holds anything, from which a walk over columns may stop. */
  get width(): number {
    return this.columns.length
  }

  get extent(): { row: number; col: number } {
    this.end ??= this.findEnd()
    return this.end
  }

  private findEnd(): { row: number; col: number } {
    const end = { row: -1, col: -1 }
    for (let c = 0; c < this.columns.length; c++) {
      const column = this.columns[c]
      if (!column) continue
      for (let chunk = column.length - 1; chunk >= 0; chunk--) {
        const last = column[chunk]?.findLastIndex(entry => entry !== undefined) ?? -1
        if (last < 0) continue
        end.row = Math.max(end.row, (chunk << 8) + last)
        end.col = c
        break
      }
    }
    return end
  }

  *formulas(): Generator<FormulaCell> {
    for (const column of this.columns) {
      for (const chunk of column ?? []) {
        for (const entry of chunk ?? []) if (entry instanceof FormulaCell) yield entry
      }
    }
  }

  /** Whether anything stored stands in the range, but for one cell. */
  isTaken(range: CellRange, except: { r: number; c: number }): boolean {
    for (let c = range.left; c <= Math.min(range.right, this.columns.length - 1); c++) {
      let taken = false
      this.forColumn(c, range.top, range.bottom, (_, r) => {
        taken ||= r !== except.r || c !== except.c
      })
      if (taken) return true
    }
    return false
  }

  stamp(left: number, right: number): number {
    let sum = 0
    for (let c = left; c <= Math.min(right, MAX_COLS - 1, this.stamps.length - 1); c++)
      sum += this.stamps[c] ?? 0
    return sum
  }

  record(r: number, c: number): CellRecord | undefined {
    return this.sheet.cells.get(key(r, c))
  }
}

export function entryOf(record: CellRecord | undefined, formula: (text: string) => FormulaCell): Entry {
  if (record?.f) return formula(record.f)
  return record?.v ?? undefined
}
