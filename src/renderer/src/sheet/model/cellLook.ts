// Looks: the style of a cell as it shows, with what conditional formats lay over it.

import { contrast } from '../../themes'
import { inRange } from './address'
import type { Evaluator } from './evaluator'
import { tableLook } from './lists/tables'
import type { CellRecord, CellStyle, CondRule } from './records'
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

/** The same over the look of its table. */
export function shownLooks(sheet: Sheet, calc: Evaluator): (r: number, c: number) => CellStyle {
  const lookAt = cellLooks(sheet, calc)
  const tables = [...(sheet.peek('tables')?.values() ?? [])]
  return (r, c) => {
    const look = lookAt(r, c)
    const table = tables.find(({ range }) => inRange(range, r, c))
    return table ? { ...tableLook(table, r, c, look), ...look } : look
  }
}

/** Letters with less can hardly be read. */
const LEAST_CONTRAST = 2.2

/** The cell for a place outside its table, whose fill it leaves behind: light letters that stood on that would be lost. */
export function withoutTableFill(
  sheet: Sheet,
  r: number,
  c: number,
  cell: CellRecord | undefined,
): CellRecord | undefined {
  const { color, ...s } = cell?.s ?? {}
  if (!color || s.fill || s.pat || s.grad || contrast(color, '#ffffff') >= LEAST_CONTRAST) return cell
  const [, table] = sheet.tableAt(r, c) ?? []
  const fill = table && tableLook(table, r, c)?.fill
  return fill && contrast(color, fill) >= LEAST_CONTRAST ? { ...cell, s } : cell
}

const formatRules = new WeakMap<readonly CondRule[], CondRule[]>()

/** The rules that bring a number format. Few sheets have any, and every cell of a list asks. */
function formatRulesOf(sheet: Sheet): readonly CondRule[] | undefined {
  const all = sheet.field('cond')
  if (!all) return undefined
  if (!formatRules.has(all))
    formatRules.set(
      all,
      all.filter(({ style }) => style?.fmt),
    )
  return formatRules.get(all)
}

export const hasCondFormats = (sheet: Sheet): boolean => !!formatRulesOf(sheet)?.length

/** The number format that a rule lays over the cell's own. */
export function condFormatAt(sheet: Sheet, calc: Evaluator, r: number, c: number): string | undefined {
  if (!formatRulesOf(sheet)?.some(({ range }) => inRange(range, r, c))) return undefined
  return condLooks?.(sheet, calc).at(r, c)?.style?.fmt
}
