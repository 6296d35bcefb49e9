// How the auditing views name a cell and show its formula.

import { tr } from '../../../i18n'
import type { SheetCell } from '../../auditing'
import type { SheetController } from '../../commands'
import { cellName } from '../../model/address'
import { hidesFormula } from '../../model/protection'

const fullAddress = ({ sheet, r, c }: SheetCell): string => `${sheet.name}!${cellName(r, c)}`

/** With its sheet where that is not the one shown. */
export const cellLabel = (ctl: SheetController, cell: SheetCell): string =>
  cell.sheet === ctl.sheet ? cellName(cell.r, cell.c) : fullAddress(cell)

export const isHidden = ({ sheet, r, c }: SheetCell): boolean => hidesFormula(sheet, sheet.cell(r, c))

/** Empty for a formula that its protected sheet hides. */
export const visibleFormula = (cell: SheetCell): string =>
  isHidden(cell) ? '' : (cell.sheet.cell(cell.r, cell.c)?.f ?? '')

export function Address({ cell }: { cell: SheetCell }) {
  return (
    <b dir="ltr" translate="no">
      {fullAddress(cell)}
    </b>
  )
}

export function HiddenFormula() {
  return <p className="hint">{tr('صيغة هذه الخلية مخفية لأن ورقتها محمية.')}</p>
}
