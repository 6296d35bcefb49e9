// What the readers of the simpler formats share: a count of their cells, and a clean workbook at their end.

import { key } from '../model/address'
import { type BookData, type BookSheetData, type CellRecord, MAX_COLS, MAX_ROWS } from '../model/records'
import { cleanBook } from './cleanBook'
import { FileError } from './records'
import { MOST_CELLS } from './xlsx/sheetData'

export type ReadSheet = BookSheetData & Required<Pick<BookSheetData, 'name' | 'cells' | 'merges'>>

export class BookReader {
  readonly sheets: ReadSheet[] = []
  private count = 0

  addSheet(name: string | null | undefined): ReadSheet {
    const own = name || `Sheet${this.sheets.length + 1}`
    const isTaken = (text: string) =>
      this.sheets.some(sheet => sheet.name.toLowerCase() === text.toLowerCase())
    let free = own
    for (let n = 2; isTaken(free); n++) free = `${own.slice(0, 26)} (${n})`
    const sheet = { name: free, cells: {}, merges: {} }
    this.sheets.push(sheet)
    return sheet
  }

  /** Stores the cell so many times down and across. Leaving out what does not fit would lose it without a word. */
  put(sheet: ReadSheet, r: number, c: number, cell: CellRecord, rows = 1, cols = 1): void {
    this.count += rows * cols
    if (this.count > MOST_CELLS || r + rows > MAX_ROWS || c + cols > MAX_COLS)
      throw new FileError('too_large')
    for (let i = r; i < r + rows; i++) for (let j = c; j < c + cols; j++) sheet.cells[key(i, j)] = cell
  }

  merge(sheet: ReadSheet, r: number, c: number, rows: number, cols: number): void {
    if (rows > 1 || cols > 1) sheet.merges[key(r, c)] = { bottom: r + rows - 1, right: c + cols - 1 }
  }

  finish(props?: BookData['props']): BookData {
    if (!this.sheets.length) throw new FileError('no sheets')
    return cleanBook({ sheets: this.sheets, props })!
  }
}

/** The encoding that the start of a web page or an XML file declares. */
export const declaredEncoding = (start: string): string =>
  /\b(?:charset|encoding)\s*=\s*["']?([\w-]+)/i.exec(start)?.[1] ?? ''
