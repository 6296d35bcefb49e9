// The evaluator: what the model asks of whoever works out formulas.

import type { ChangeLog } from './changeLog'
import type { CellError, CellRange, CellValue } from './records'
import type { Sheet } from './workbook'

/** What the model asks of the formula evaluator; `Calc` is one. */
export interface Evaluator {
  value(sheet: Sheet, r: number, c: number): CellValue
  /** A formula worked out as if it stood in that cell. */
  evalAt(formula: string, sheet: Sheet, r: number, c: number): CellValue
  /** A reference text read against a sheet. */
  resolve(text: string, here: Sheet): { sheet: Sheet; range: CellRange } | CellError
  /** The same for a defined name too; null when it names no cells. */
  block?(text: string, here: Sheet): { sheet: Sheet; range: CellRange } | null
  /** How many names in a formula stand for nothing there; without end for a text that cannot be read. */
  missing(formula: string, sheet: Sheet, r: number, c: number): number
  isSpilled(sheet: Sheet, r: number, c: number): boolean
  /** The number format of a cell that another cell's formula fills. */
  spilledFormat?(sheet: Sheet, r: number, c: number): string | undefined
  /** Formulas that fill more cells than their own, each from its first cell on. */
  spillsOf?(sheet: Sheet): readonly { range: CellRange }[]
  /** The cells that may show something else than before. Without it, whoever keeps values reads them all again. */
  changes?(sheet: Sheet): ChangeLog | null
}
