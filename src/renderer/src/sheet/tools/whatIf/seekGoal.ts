// Goal Seek on screen: its form, its checks, and the question whether to keep what it found.

import { isolate, trWith } from '../../../i18n'
import { Ref } from '../../calc'
import type { SheetController } from '../../commands'
import { cellName } from '../../model/address'
import { amountFor } from '../../model/text/cellText'
import { cellToEntry } from '../../model/text/entry'
import { goalSeek, type SheetCell } from '../../whatIf'
import { cellPick } from '../picking'
import { tryValues } from './trial'

/**
 * Asks for a formula cell, a target and an input cell, then searches for the input that brings the
 * formula to the target. Each check that fails ends the run with a message. A solution is written
 * to the sheet through `tryValues` before the last question, so the user decides with the result
 * in view.
 */
const TITLE = 'الاستهداف'
const STATUS = 'حالة الاستهداف'

/**
 * Gives null for text that does not resolve to a reference. Of a larger range the top left cell
 * counts: B2:C5 means B2.
 */
function cellAt({ calc, sheet }: SheetController, text: string): SheetCell | null {
  const found = calc.resolve(text.trim(), sheet)
  return found instanceof Ref ? { sheet: found.sheet, r: found.range.top, c: found.range.left } : null
}

const hasFormula = ({ sheet, r, c }: SheetCell) => !!sheet.cell(r, c)?.f

export async function seekGoal(ctl: SheetController): Promise<void> {
  const { dialogs, sel } = ctl
  const pick = cellPick(ctl)
  const answer = await dialogs.form(TITLE, [
    { name: 'cell', label: 'تعيين الخلية', value: cellName(sel.active.r, sel.active.c), pick },
    { name: 'target', label: 'إلى القيمة' },
    { name: 'input', label: 'بتغيير الخلية', pick },
  ])
  // The form may stay open for long, and the controller may have closed in the meantime.
  if (!answer || ctl.closed) return
  const [formula, input] = [cellAt(ctl, answer.cell), cellAt(ctl, answer.input)]
  if (!formula || !hasFormula(formula))
    return dialogs.info(TITLE, 'يجب أن تحتوي خلية «تعيين الخلية» على صيغة.')
  if (!input || hasFormula(input))
    return dialogs.info(TITLE, 'يجب أن تكون «الخلية المتغيرة» قيمة ثابتة (ليست صيغة) تعتمد عليها الصيغة.')
  // `s` is kept because the target and the value found are both written out with it below.
  const { amount: target, s } = amountFor(formula.sheet, ctl.calc, formula, answer.target)
  if (target === null) return dialogs.info(TITLE, 'اكتب القيمة المستهدفة رقمًا.')

  const name = isolate(answer.cell.trim().toUpperCase())
  const found = goalSeek(ctl.calc, formula, target, input)
  if (!found) return dialogs.info(STATUS, trWith('لم يعثر الاستهداف على حل للخلية {0}.', name))
  // Null means that nothing was written, so there is nothing to ask about.
  const settle = tryValues(ctl, input.sheet, [input], [found.x])
  if (!settle) return
  // The value reached is rounded to 12 digits, so 99.9999999999999 reads as 100.
  const lines = [
    trWith('عثر الاستهداف على حل للخلية {0}.', name),
    trWith('القيمة المستهدفة: {0}', isolate(cellToEntry({ v: target, s }))),
    trWith('القيمة الحالية: {0}', isolate(cellToEntry({ v: Number(found.value.toPrecision(12)), s }))),
  ]
  // `settle` has to hear either answer: it ends the tracking of moved cells, and on a refusal it
  // puts the input back.
  settle(await dialogs.confirm(STATUS, lines.join('\n')))
}
