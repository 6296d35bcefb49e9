// The notice about dates that are read in the other order of day and month than the rest of their column.

import { trWith } from '../../i18n'
import { latinNumber } from '../model/text/entry'
import { formattedText, ownDates } from '../model/text/formats'
import { storedOrder } from '../model/text/storedOrder'
import { isInOtherOrder, orderOf, readDate } from '../model/text/typedDates'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { toolState } from './toolState'

const told = toolState(() => ({ columns: new Set<string>() }))

/** A date that fits both orders, in a text of a formula. */
const DATE_IN_FORMULA = /"[<>=]*((?:0?[1-9]|1[0-2])[/-](?:0?[1-9]|1[0-2])[/-]\d{2,4})"/g

/** Told once, where the workbook reads dates in formulas in another order than they are typed in here. */
function tellFormulaOrder(ctl: SheetController, text: string): void {
  const { columns } = told.get(ctl)
  const order = storedOrder(ctl.book)
  const dates = columns.has('=') ? [] : [...text.matchAll(DATE_IN_FORMULA)].map(([, date]) => date)
  const date = dates.find(each => readDate(each)?.value !== readDate(each, { order })?.value)
  if (!date) return
  columns.add('=')
  const day = formattedText(readDate(date, { order })!.value, ownDates('d mmmm yyyy'))
  ctl.toast(trWith('في صيغ هذا المصنف يُقرأ {0} على أنه {1}.', date, day))
}

/** After 18/12 became 18 December where the month comes first: 1/12 is 12 January there. Told once for each column. */
export function tellDateOrder(ctl: SheetController, sheet: Sheet, r: number, c: number, text: string): void {
  if (text.startsWith('=')) tellFormulaOrder(ctl, text)
  const { v, s } = sheet.cell(r, c) ?? {}
  const order = orderOf(s?.fmt)
  const { columns } = told.get(ctl)
  const column = `${sheet.id} ${c}`
  if (typeof v !== 'number' || !order || columns.has(column)) return
  if (!isInOtherOrder(latinNumber(text.trim()), order)) return
  columns.add(column)
  const date = formattedText(v, ownDates('d mmmm yyyy'))
  const usual = formattedText(readDate('1/12', { order })!.value, ownDates('d mmmm'))
  ctl.toast(trWith('قُرئ التاريخ {0}. أما 1/12 فيُقرأ هنا {1}.', date, usual))
}
