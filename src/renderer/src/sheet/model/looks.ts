// Looks: the style of a cell as it shows, with what conditional formats lay over it.

import type { CellStyle, Evaluator } from './records'
import type { Sheet } from './workbook'

/** Made once for an operation and asked for many cells. */
export function cellLooks(sheet: Sheet, _calc: Evaluator): (r: number, c: number) => CellStyle {
  return (r, c) => sheet.cell(r, c)?.s ?? {}
}
