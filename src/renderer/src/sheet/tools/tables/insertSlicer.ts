// Insert Slicer and Insert Timeline: which column of the table, and where the control goes.

import type { SheetController } from '../../commands'
import { colName } from '../../model/address'
import { MAX_COLS, type TableDef } from '../../model/records'
import { place } from '../objects'
import { columnTitle } from './slicing'

const KINDS = {
  slicer: { title: 'إدراج أداة تقسيم البيانات', w: 180, h: 230 },
  timeline: { title: 'إدراج مخطط زمني', w: 420, h: 110 },
}

export async function insertSlicer(
  ctl: SheetController,
  id: string,
  table: TableDef,
  kind: keyof typeof KINDS,
): Promise<void> {
  const { sheet, calc, dialogs } = ctl
  const { top, left, right } = table.range
  const options = Array.from({ length: right - left + 1 }, (_, i) => left + i)
    .filter(c => kind === 'slicer' || typeof calc.value(sheet, top + 1, c) === 'number')
    .map(c => ({ value: String(c), label: columnTitle(sheet, calc, table, c) || colName(c), own: true }))
  if (!options.length) return dialogs.info('لا توجد تواريخ', 'لا يوجد عمود تواريخ في هذا الجدول.')

  const { title, w, h } = KINDS[kind]
  const answer = await dialogs.form(title, [
    { name: 'col', label: 'العمود', en: 'Column', value: options[0].value, options },
  ])
  if (!answer || sheet !== ctl.sheet) return
  const anchor = { r: top, c: Math.min(MAX_COLS - 1, right + 2), dx: 0, dy: 0 }
  place(ctl, { kind, w, h, anchor, filter: { table: id, col: Number(answer.col) } })
}
