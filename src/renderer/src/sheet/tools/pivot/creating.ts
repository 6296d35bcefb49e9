// Creating a PivotTable from what a dialog chose.

import { lang, tr } from '../../../i18n'
import { type SheetController, tellingLosses } from '../../commands'
import { quoted } from '../../model/address'
import { newId } from '../../model/ids'
import { MAX_COLS } from '../../model/records'
import { addResultSheet } from '../../model/resultSheets'
import { addObject } from '../../objects'
import {
  computePivot,
  inSourceFormat,
  type PivotChoice,
  pivotChart,
  pivotSource,
  pivotsOf,
  writePivot,
} from '../../pivot'
import { CHART_SIZE } from '../objects'
import { ruler, sourceSize, tellFailure } from './refreshing'

/**
 * Computes a PivotTable from a dialog's choice and writes it on a new sheet or at the active cell,
 * with a chart beside it if asked. pivotHere runs `create` through applyLarge and gives it the
 * size of the source. `create` computes, adds the sheet if one is needed, writes, adds the chart
 * and then goes to the output.
 */
export type PivotPlace = 'new' | 'here'

const FAILED = 'تعذّر إنشاء PivotTable'
/**
 * Counted from 0, so the output starts in A3 and two rows stay free above it.
 */
const ON_NEW_SHEET = { r: 2, c: 0 }

const sheetName = (n: number) => `${tr('ورقة PivotTable')}${n}`

function create(ctl: SheetController, choice: PivotChoice, place: PivotPlace, hasChart: boolean): boolean {
  const { book, calc, sheet: shown } = ctl
  if (place === 'new' && !ctl.protection.canStructure()) return false
  const at = place === 'new' ? ON_NEW_SHEET : ctl.sel.active
  const source = pivotSource(book, shown, choice.source)
  // A source without a sheet name gets that of the shown sheet, because the output may stand on
  // another one. The number in the name is one more than the PivotTables in the workbook: with
  // three there, the new one is PivotTable4.
  const output = computePivot(book, calc, shown, {
    ...choice,
    values: source ? choice.values.map(value => inSourceFormat(source, value)) : choice.values,
    source: choice.source.includes('!') ? choice.source : quoted(shown.name) + choice.source.trim(),
    name: `PivotTable${book.sheets().flatMap(pivotsOf).length + 1}`,
    lang,
    at: { r: at.r, c: at.c },
  })
  if (typeof output === 'string') {
    tellFailure(ctl, FAILED, output)
    return false
  }
  // Comes after the computation, so that a choice that cannot be computed adds no sheet.
  const sheet = place === 'new' ? addResultSheet(book, 'before', shown, sheetName) : shown
  const write = () => writePivot(book, sheet, newId(), output, ruler)
  const failure = tellingLosses(ctl, sheet, null, write)
  if (failure) {
    tellFailure(ctl, FAILED, failure)
    return false
  }
  const { def } = output
  if (hasChart) {
    // One column stays free between output and chart: with the output ending in column 4, the
    // chart starts in column 6. The cap keeps the anchor on the sheet when the output ends near
    // its last column.
    addObject(book, sheet, {
      kind: 'chart',
      chart: { type: 'column', title: '', ...pivotChart(sheet, def, def.out) },
      anchor: { r: at.r, c: Math.min(MAX_COLS - 1, def.out.right + 2), dx: 0, dy: 0 },
      ...CHART_SIZE,
    })
  }
  ctl.goTo(sheet.id, at.r, at.c)
  return true
}

/** One undo step. Whether it was made; if not, nothing has changed and the user knows why. */
export const pivotHere = async (
  ctl: SheetController,
  choice: PivotChoice,
  place: PivotPlace,
  hasChart = false,
) =>
  !!(await ctl.applyLarge('pivot', sourceSize(ctl, ctl.sheet, choice.source), () =>
    create(ctl, choice, place, hasChart),
  ))
