// Recording: what the user does on the grid is gathered as steps, and becomes a macro or a script.

import { isolate, tr, trWith } from '../../../i18n'
import { type SheetController, toolState } from '../../commands'
import { sameRange } from '../../model/address'
import { isStorableName } from '../../model/checks'
import { macrosOf, saveMacro } from '../../model/macros'
import type { CellPosition, CellRange, SheetMacro, SheetMacroStep } from '../../model/records'
import { nextScriptName, stepsToScript } from '../../scripts'
import { SCRIPT_EDITOR } from '../scripts'

/**
 * `start`, `last` and `target` serve only while recording: stopRecording takes them off before the
 * rest is saved as a macro.
 */
interface SheetMacroRecording extends SheetMacro {
  /** The active cell when it began: what relative references count from. */
  start: CellPosition
  /** The range of the last "select" step. */
  last?: CellRange
  target?: 'script'
}

/**
 * This `relative` is the setting for the next macro. recordMacro copies it into the recording, and
 * addStep reads that copy, so changing the setting midway can't mix two ways of counting in one
 * macro.
 */
export const recorder = toolState(() => ({ recording: null as SheetMacroRecording | null, relative: false }))

/**
 * Used both ways: addStep passes the start negated to store offsets, and runMacro adds the new
 * start back. Recorded from C3 (2, 2), cell D5 (4, 3) is stored as 2, 1; replayed from A10 (9, 0)
 * it becomes 11, 1, which is B12. Nothing is clamped here, so offsets may be negative.
 */
export const moved = ({ top, left, bottom, right }: CellRange, r: number, c: number): CellRange => ({
  top: top + r,
  left: left + c,
  bottom: bottom + r,
  right: right + c,
})

/** A field that is taken off has to be in the step, and JSON leaves out what is undefined. */
function storable(step: SheetMacroStep): SheetMacroStep {
  if (step.kind !== 'style') return step
  // Only null and undefined become null; false, 0 and empty text are kept as they are.
  const fields = Object.entries(step.change).map(([field, value]) => [field, value ?? ''])
  return { kind: 'style', change: Object.fromEntries(fields) }
}

export function addStep(ctl: SheetController, step: SheetMacroStep, range: CellRange): void {
  const { recording } = recorder.get(ctl)
  if (!recording) return
  const { relative, start, last, steps } = recording
  const place = relative ? moved(range, -start.r, -start.c) : range
  // A select step is written only when the place differs from the last one. Two steps on B2 and
  // one on C2 give select, step, step, select, step. As `last` is missing at first, a recording's
  // first step is a select.
  if (!last || !sameRange(last, place)) steps.push({ kind: 'select', ...place })
  recording.last = place
  steps.push(storable(step))
}

function begin(ctl: SheetController, about: Omit<SheetMacroRecording, 'start' | 'steps'>): void {
  recorder.set(ctl, { recording: { ...about, start: ctl.sel.active, steps: [] } })
  ctl.focusGrid()
}

export async function recordMacro(ctl: SheetController): Promise<void> {
  const macros = macrosOf(ctl.book)
  let n = 1
  // Suggests the first free number: with Macro1 and Macro2 stored, the form opens with Macro3.
  while (Object.hasOwn(macros, `Macro${n}`)) n++
  const answer = await ctl.dialogs.form('تسجيل ماكرو', [
    { name: 'name', label: 'اسم الماكرو', value: `Macro${n}` },
    // The left-to-right mark keeps the last plus sign behind "Shift".
    { name: 'key', label: `${tr('مفتاح الاختصار: Ctrl+Shift+')}\u200e`, own: true, placeholder: 'M' },
    { name: 'description', label: 'الوصف' },
  ])
  const name = answer?.name.trim()
  // Another recording may have begun while the form was open, and beginning here would throw its
  // steps away. A cancelled form or a blank name ends here too.
  if (!answer || !name || recorder.get(ctl).recording) return
  if (!isStorableName(name)) return ctl.dialogs.info('تسجيل ماكرو', 'لا يصلح هذا الاسم. اختر اسمًا آخر.')
  // Only the first character counts, and it has to be A to Z once capitalized: "m" and "Mx" both
  // give M, while "5" or nothing gives a macro without a key.
  const key = /^[A-Z]/.exec(answer.key.trim().toUpperCase())?.[0]
  const description = answer.description.trim()
  const { relative } = recorder.get(ctl)
  begin(ctl, { name, relative, ...(key && { key }), ...(description && { description }) })
}

export function recordActions(ctl: SheetController): void {
  if (recorder.get(ctl).recording) return
  begin(ctl, { name: nextScriptName(ctl.book), relative: false, target: 'script' })
  ctl.toast('يجري تسجيل الإجراءات: نفّذ الخطوات ثم اضغط «إيقاف التسجيل»')
}

export function stopRecording(ctl: SheetController): void {
  const { recording } = recorder.get(ctl)
  if (!recording) return
  // Cleared before anything is shown or saved, so that addStep adds nothing more to these steps.
  recorder.set(ctl, { recording: null })
  const { start: _start, last: _last, target, ...macro } = recording
  const { name, steps } = macro
  if (target === 'script') {
    ctl.show(SCRIPT_EDITOR, { name, code: stepsToScript(steps, ctl.sheet.name) })
    ctl.toast(trWith('سُجّلت {0} خطوة في سكربت', steps.length))
  } else {
    saveMacro(ctl.book, macro, name)
    ctl.toast(trWith('حُفظ الماكرو «{0}» ({1} خطوة)', isolate(name), steps.length))
  }
}
