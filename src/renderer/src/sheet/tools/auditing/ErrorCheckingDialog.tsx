// Error Checking: the formulas that give an error, one at a time, from the sheet that was shown when it opened.

import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { Modal } from '../../../ui'
import { errorCells, placeKey, type SheetCell } from '../../auditing'
import { type Calc, isError } from '../../calc'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { formulaText } from '../parts'
import { useCells } from '../picking'
import { errorHelp } from '../status'
import { EVALUATE_DIALOG } from './EvaluateDialog'
import { Address, HiddenFormula, isHidden, visibleFormula } from './labels'
import { trace } from './tracing'

/**
 * Steps through the cells whose formulas give an error. `ErrorCheckingDialog` keeps the list found
 * on opening, the place in it and the cells ignored so far, while `Finding` shows one cell with
 * its current value. Only ignoring a cell searches again, so a cell that has been corrected
 * meanwhile stays in the list until then.
 */
export const ERROR_CHECKING_DIALOG: Hosted = { slot: 'errorCheck', View: ErrorCheckingDialog }

/**
 * A broken reference has a fixed text; other codes are explained from the cell itself.
 */
const explanation = (calc: Calc, cell: SheetCell, code: string) =>
  code === '#REF!' ? 'مرجع غير صالح' : errorHelp(calc, cell)

function ErrorCheckingDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  // Kept without a setter: paging may show another sheet, and later searches must still start from
  // the one first shown.
  const [first] = useState(ctl.sheet)
  const [ignored, setIgnored] = useCells(() => [])
  const [found, setFound] = useCells(() => errorCells(ctl.calc, first))
  const [wanted, setWanted] = useState(0)
  const sheets = useWatch(({ book }) => book.sheets())
  // Cells of a sheet deleted since the search are passed over, so that paging cannot lead to it.
  const cells = found.filter(({ sheet }) => sheets.includes(sheet))
  // Holds the place inside a list that has shrunk: at `wanted` 2 of three cells, ignoring the last
  // leaves two, and the position becomes 1. An empty list gives -1, so `cell` is undefined and the
  // closing message appears.
  const position = Math.min(wanted, cells.length - 1)
  const cell = cells[position]

  const move = (to: number) => {
    setWanted(to)
    ctl.goTo(cells[to].sheet.id, cells[to].r, cells[to].c)
  }
  // Searches afresh and leaves out everything ignored so far, compared by `placeKey` and not by
  // object. `wanted` is untouched, so the cell that follows moves into the place of the ignored
  // one. The ignored cells live in this dialog's state and are not stored in the workbook.
  const ignore = () => {
    const known = [...ignored, cell]
    const keys = known.map(placeKey)
    setIgnored(known)
    setFound(errorCells(ctl.calc, first).filter(each => !keys.includes(placeKey(each))))
  }

  return (
    <Modal title="تدقيق الأخطاء" onClose={onClose}>
      {cell ? (
        <div className="audit-body">
          <Finding cell={cell} onIgnore={ignore} />
          <div className="audit-buttons audit-pager">
            <span className="hint">{trWith('{0} من {1}', position + 1, cells.length)}</span>
            <button type="button" className="btn" disabled={!position} onClick={() => move(position - 1)}>
              {tr('السابق')}
            </button>
            <button
              type="button"
              className="btn"
              disabled={position === cells.length - 1}
              onClick={() => move(position + 1)}
            >
              {tr('التالي')}
            </button>
          </div>
        </div>
      ) : (
        <p>{tr('اكتمل تدقيق الأخطاء للورقة كلها.')}</p>
      )}
    </Modal>
  )
}

function Finding({ cell, onIgnore }: { cell: SheetCell; onIgnore: () => void }) {
  const ctl = useController()
  // Called for the new rendering alone: the value below is read directly from `calc`.
  useWatch(({ version }) => version)
  const { sheet, r, c } = cell
  const value = ctl.calc.value(sheet, r, c)
  // Empty once the cell no longer gives an error.
  const code = isError(value) ? value.message : ''
  // Arrows are drawn on the sheet shown, and the first entry may lie on another.
  const traceIt = () => {
    ctl.goTo(sheet.id, r, c)
    trace(ctl, 'err', cell)
  }
  return (
    <>
      <p>
        {tr('خطأ في الخلية')} <Address cell={cell} />
      </p>
      {isHidden(cell) ? (
        <HiddenFormula />
      ) : (
        <p className="audit-formula" dir="ltr" translate="no">
          {formulaText(visibleFormula(cell))}
        </p>
      )}
      <p>
        <b dir="ltr">{code}</b> — {tr(explanation(ctl.calc, cell, code))}
      </p>
      <div className="audit-buttons">
        <button
          type="button"
          className="btn"
          onClick={() => ctl.show(EVALUATE_DIALOG, { sheetId: sheet.id, r, c })}
        >
          {tr('إظهار خطوات الحساب…')}
        </button>
        <button type="button" className="btn" disabled={!!sheet.field('hidden')} onClick={traceIt}>
          {tr('تتبع الخطأ')}
        </button>
        <button type="button" className="btn" onClick={onIgnore}>
          {tr('تجاهل الخطأ')}
        </button>
      </div>
    </>
  )
}
