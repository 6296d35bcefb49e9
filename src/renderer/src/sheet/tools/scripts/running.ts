// Running a script against the workbook on screen.

import { isolate, tr, trWith } from '../../../i18n'
import { measure } from '../../cellLook'
import { rangeSelection, type SheetController } from '../../commands'
import { fontOf } from '../../grid'
import { runScript, type ScriptContext, type ScriptResult, scriptNamed } from '../../scripts'

/**
 * Apart from book and calc, each member is a function that asks the controller when the script
 * calls it, so a script that shows another sheet finds that sheet and its selection in its next
 * call.
 */
const contextOf = (ctl: SheetController): ScriptContext => ({
  book: ctl.book,
  calc: ctl.calc,
  isOpen: () => !ctl.closed,
  title: () => ctl.screen.title(),
  sheetId: () => ctl.sheet.id,
  selection: () => ctl.sel,
  activate: id => void ctl.showSheet(id),
  // The range is selected only once its sheet is on screen; otherwise it would mark cells of
  // whichever sheet is in view.
  select: (id, range) => {
    if (ctl.showSheet(id)) ctl.select(rangeSelection(range), false)
  },
  permits: (need, sheet) => ctl.protection.permits(need, sheet),
  measure: (text, style) => measure(text, fontOf(style, 1)),
})

const refused = (reason: string): ScriptResult => ({ ok: false, error: tr(reason), logs: [], ms: 0 })

/**
 * Refusals come back as failed results, so a caller has one shape to read. The open cell edit is
 * committed before the run, so the script finds the typed value in the workbook.
 */
export async function runCode(ctl: SheetController, code: string): Promise<ScriptResult> {
  if (!ctl.protection.can('never')) return refused('الورقة محمية')
  if (!ctl.editing.commit('none')) return refused('أكمل تحرير الخلية أولًا.')
  const result = await ctl.whileBusy(runScript(code, contextOf(ctl)))
  // The workbook can close while the script is awaited. A failed script is followed by a
  // recalculation too, as it may have written cells before it failed.
  if (!ctl.closed) ctl.cmd.formulas.calculateNow()
  return result
}

const failureText = (error: string): string => `${tr('خطأ')}: ${error}`

export async function runStored(ctl: SheetController, name: string): Promise<void> {
  const script = scriptNamed(ctl.book, name)
  if (!script) return
  const result = await runCode(ctl, script.code)
  if (result.ok) ctl.toast(trWith('شُغّل «{0}»', isolate(name)))
  else await ctl.dialogs.info(isolate(name), failureText(isolate(result.error)))
}
