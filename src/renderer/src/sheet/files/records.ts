// Opened workbooks: what every reader of workbook files gives.

import type { Carried } from '../../office'
import type { CellPieces } from '../model/bookData'
import type { BookData, CellStyle, RowProps } from '../model/records'

export interface OpenedBook {
  book: BookData
  /** Arabic names of what the file holds and the workbook does not. */
  warnings: string[]
  /** Arabic names of what is not shown here, and goes back into such a file. */
  unseen?: string[]
  /** Arabic names of what the file holds in a form that could not be read whole. */
  damaged?: string[]
  /** What the file held beside what the program knows. */
  carried?: Carried
  /** Cells that `book` lacks, since there are so many. */
  cells?: CellPieces
}

/** Why a file is no workbook that can be opened. */
export type FileFault =
  | 'invalid'
  | 'newer'
  | 'unsupported'
  | 'encrypted'
  | 'too_large'
  | 'not a spreadsheet'
  | 'no sheets'
  | 'no tables'
  | 'no content'

export class FileError extends Error {
  /** Of a file that is too large: how many of its rows would go. */
  constructor(
    readonly reason: FileFault,
    readonly rows?: number,
  ) {
    super(reason)
  }
}

/** What a turned cell shows whose row has a height that nobody has set. */
export interface TurnedText {
  row: RowProps
  text: string
  style: CellStyle
}
