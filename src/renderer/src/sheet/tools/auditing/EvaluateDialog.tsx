// Evaluate Formula: one formula worked out a step at a time, the next part underlined.

import { useState } from 'react'
import { tr, trAs } from '../../../i18n'
import { Modal } from '../../../ui'
import { type EvalStep, evaluateSteps, type SheetCell } from '../../auditing'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import type { CellPosition } from '../../model/records'
import { formulaText } from '../parts'
import { useCells } from '../picking'
import { Address, HiddenFormula, isHidden } from './labels'

/**
 * Shows how one formula is worked out, from a list of steps made when the dialog opens.
 * `OfExistingSheet` looks up the sheet by its id and renders nothing once that sheet is gone;
 * `EvaluateDialog` holds the position in the steps, and `Step` shows the text with the part that
 * comes next. Moving on only raises the position, and restarting sets it to 0.
 */
type Evaluating = CellPosition & { sheetId: string }

export const EVALUATE_DIALOG: Hosted<Evaluating> = { slot: 'evaluating', View: OfExistingSheet }

export const NO_FORMULA = 'الخلية النشطة لا تحتوي على صيغة.'

function OfExistingSheet({ args: { sheetId, r, c }, onClose }: HostedProps<Evaluating>) {
  const sheet = useWatch(({ book }) => book.sheet(sheetId))
  return sheet && <EvaluateDialog cell={{ sheet, r, c }} onClose={onClose} />
}

function EvaluateDialog({ cell: opened, onClose }: { cell: SheetCell; onClose: () => void }) {
  const { calc } = useController()
  // The list can come back empty, and the cell first opened then stands in.
  const [[cell = opened]] = useCells(() => [opened])
  const hidden = useWatch(() => isHidden(cell))
  // Worked out once, so the steps stay those of the formula as it was on opening, even if the cell
  // changes.
  const [steps] = useState(() => evaluateSteps(calc, cell.sheet, cell.r, cell.c))
  const [position, setPosition] = useState(0)
  const step = steps[position]
  // Also true without any steps, since 0 >= -1, which disables the button while `NO_FORMULA` is
  // shown.
  const isLast = position >= steps.length - 1

  const actions = (
    <>
      <button type="button" className="btn" disabled={!position} onClick={() => setPosition(0)}>
        {tr('إعادة التشغيل')}
      </button>
      <button
        type="button"
        className="btn primary"
        autoFocus
        disabled={hidden || isLast}
        onClick={() => setPosition(position + 1)}
      >
        {trAs('تقييم', 'Evaluate')}
      </button>
    </>
  )
  return (
    <Modal title="تقييم الصيغة" wide actions={actions} onClose={onClose}>
      <div className="audit-body">
        <p>
          {trAs('المرجع', 'Reference')}: <Address cell={cell} />
        </p>
        {hidden ? <HiddenFormula /> : step ? <Step step={step} isLast={isLast} /> : <p>{tr(NO_FORMULA)}</p>}
      </div>
    </Modal>
  )
}

/**
 * `done` has to be tested first, because the finished result is also a last step. A last step that
 * is not done means that the list ended before the result.
 */
function noteOf({ done }: EvalStep, isLast: boolean): string {
  if (done) return 'هذه نتيجة الصيغة.'
  if (isLast) return 'الصيغة أطول من أن تُعرض خطواتها كلها. نتيجتها ظاهرة في خليتها.'
  return 'لعرض نتيجة الجزء المسطّر، اضغط «تقييم».'
}

function Step({ step, isLast }: { step: EvalStep; isLast: boolean }) {
  const { text, span } = step
  // Without a span, [0, 0] makes the first slice empty and the last one the whole text. With
  // 'A1+B1*2' and the span [3, 7], the slices are 'A1+', the underlined 'B1*2' and an empty rest.
  const [start, end] = span ?? [0, 0]
  return (
    <>
      <p className="audit-formula evaluation" dir="ltr" translate="no" aria-live="polite">
        {formulaText(text.slice(0, start))}
        {span && <u>{formulaText(text.slice(start, end))}</u>}
        {formulaText(text.slice(end))}
      </p>
      <p className="hint">{tr(noteOf(step, isLast))}</p>
    </>
  )
}
