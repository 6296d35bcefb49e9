// What the readers of the simpler formats share: a count of their cells, and a clean workbook at their end.

import { key } from '../model/address'
import { type BookData, type BookSheetData, type CellRecord, MAX_COLS, MAX_ROWS } from '../model/records'
import { MOST_CELLS } from '../model/undo/memory'
import { cleanBook } from './cleanBook'
import { FileError } from './records'

export type ReadSheet = BookSheetData & Required<Pick<BookSheetData, 'name' | 'cells' | 'merges'>>

/** Of all texts together: a few bytes of a file can stand for long runs of blanks, and repeat them. */
const MOST_LETTERS = 200_000_000

export class BookReader {
  readonly sheets: ReadSheet[] = []
  private count = 0
  private letters = 0
  private readonly blocks: { sheet: ReadSheet; r: number; c: number; rows: number; cols: number }[] = []
  /** The names so far, in lower case, each with the last number that a namesake of it was given. */
  private readonly taken = new Map<string, number>()

  addSheet(name: string | null | undefined): ReadSheet {
    const own = name || `Sheet${this.sheets.length + 1}`
    let [free, n] = [own, this.taken.get(own.toLowerCase()) ?? 1]
    while (this.taken.has(free.toLowerCase())) free = `${own.slice(0, 26)} (${++n})`
    this.taken.set(free.toLowerCase(), 1).set(own.toLowerCase(), n)
    const sheet = { name: free, cells: {}, merges: {} }
    this.sheets.push(sheet)
    return sheet
  }

  /** Stores the cell so many times down and across. Leaving out what does not fit would lose it without a word. */
  put(sheet: ReadSheet, r: number, c: number, cell: CellRecord, rows = 1, cols = 1): void {
    this.count += rows * cols
    this.letters += rows * cols * (typeof cell.v === 'string' ? cell.v : (cell.f ?? '')).length
    if (this.count > MOST_CELLS) throw new FileError('too_large', this.sheets.length > 1 ? undefined : r)
    const isTooMuch = this.letters > MOST_LETTERS
    if (isTooMuch || r + rows > MAX_ROWS || c + cols > MAX_COLS) throw new FileError('too_large')
    for (let i = r; i < r + rows; i++) for (let j = c; j < c + cols; j++) sheet.cells[key(i, j)] = cell
  }

  merge(sheet: ReadSheet, r: number, c: number, rows: number, cols: number): void {
    if (rows > 1 || cols > 1) sheet.merges[key(r, c)] = { bottom: r + rows - 1, right: c + cols - 1 }
  }

  /** The cells that a formula fills: their stored results would stand in the way of its own. */
  fill(sheet: ReadSheet, r: number, c: number, rows: number, cols: number): void {
    this.blocks.push({ sheet, r, c, rows, cols })
  }

  private clearBlocks(): void {
    let left = MOST_CELLS
    for (const { sheet, r, c, rows, cols } of this.blocks) {
      left -= rows * cols
      if (left < 0) throw new FileError('too_large')
      for (let i = 1; i < rows * cols; i++) {
        const k = key(r + Math.floor(i / cols), c + (i % cols))
        if (sheet.cells[k]) sheet.cells[k] = { s: sheet.cells[k].s }
      }
    }
  }

  finish(props?: BookData['props']): BookData {
    this.clearBlocks()
    if (!this.sheets.length) throw new FileError('no sheets')
    return cleanBook({ sheets: this.sheets, props })!
  }
}
