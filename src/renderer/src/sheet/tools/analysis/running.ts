// Running an analysis tool: its table is made, then written from a cell of this sheet or on a new one.

import { trAs } from '../../../i18n'
import { fitsAt, placeTable, TOO_LARGE, type Tool, type ToolValues, toolTable, widthOf } from '../../analysis'
import { cellRange, type SheetController, tellingLosses } from '../../commands'
import { parseRange } from '../../model/address'
import { addResultSheet, sheetNameOf } from '../../model/resultSheets'

/** The message that says why nothing is written, or null. */
export function runTool(ctl: SheetController, tool: Tool, values: ToolValues): string | null {
  const { book, calc, sheet } = ctl
  const table = toolTable(tool, values, calc, sheet)
  if (typeof table === 'string') return table
  const output = parseRange(values.output)
  const at = { r: output?.top ?? 0, c: output?.left ?? 0 }
  if (!fitsAt(table, at)) return TOO_LARGE
  const size = table.length * widthOf(table)
  const nameOf = (n: number) => sheetNameOf(trAs(tool.label, tool.en), n > 1 ? ` ${n}` : '')
  void ctl.applyLarge(output ? 'cells' : 'structure', size, () => {
    book.needRoom(size)
    const target = output ? sheet : addResultSheet(book, 'after', sheet, nameOf)
    const place = () => placeTable(book, target, table, at, tool.percents, ctl.filteredOf(target))
    tellingLosses(ctl, target, output ?? cellRange(at), place)
    if (!output) ctl.goTo(target.id, 0, 0)
  })
  return null
}
