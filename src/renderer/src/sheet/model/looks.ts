// Looks: the style of a cell as it shows, with what conditional formats lay over it.

import type { CellStyle, Evaluator } from './records'
import type { Sheet } from './workbook'

/** What the conditional formats of one sheet give its cells; they use this model, so they are handed in. */
export interface CondLooks {
  at(r: number, c: number): { style?: Partial<CellStyle> } | null
}

let condLooks: ((sheet: Sheet, calc: Evaluator) => CondLooks) | null = null

export function provideCondLooks(make: (sheet: Sheet, calc: Evaluator) => CondLooks): void {
  condLooks = make
}

/** Made once for an operation and asked for many cells. */
export function cellLooks(sheet: Sheet, calc: Evaluator): (r: number, c: number) => CellStyle {
  const rules = sheet.field('cond')?.length ? condLooks?.(sheet, calc) : null
  return (r, c) => ({ ...sheet.cell(r, c)?.s, ...rules?.at(r, c)?.style })
}
