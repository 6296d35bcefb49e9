// Insert Slicer and Insert Timeline: which column of the table, and where the control goes.

import { isDateFormat } from 'numfmt'
import { askAbout, type SheetController, tellGone, wholeColumn } from '../../commands'
import { colName } from '../../model/address'
import { MAX_COLS, type ObjectAnchor, type TableDef } from '../../model/records'
import type { Sheet } from '../../model/workbook'
import { shownObjects } from '../../objects'
import { place } from '../objects'
import { columnTitle } from './slicing'

const KINDS = {
  slicer: { title: 'إدراج أداة تقسيم البيانات', w: 180, h: 230 },
  timeline: { title: 'إدراج مخطط زمني', w: 420, h: 110 },
}

/** Pixels: the title of the control beneath stays in sight. */
const CASCADE = 32

/** In the cell's corner, or as many steps down and across as other objects already stand there. */
function freeAnchor(sheet: Sheet, r: number, c: number): ObjectAnchor {
  const taken = shownObjects(sheet).flatMap(([, { anchor }]) =>
    anchor.r === r && anchor.c === c ? anchor : [],
  )
  let offset = 0
  while (taken.some(({ dx, dy }) => dx === offset && dy === offset)) offset += CASCADE
  return { r, c, dx: offset, dy: offset }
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
  // Other numbers would pass for days of 1900.
  const dated = options.find(({ value }) => isDateFormat(sheet.cell(top + 1, Number(value))?.s?.fmt ?? ''))
  const { value } = (kind === 'timeline' && dated) || options[0]
  const question = dialogs.form(title, [{ name: 'col', label: 'العمود', en: 'Column', value, options }])
  const columns = options.map(option => wholeColumn(Number(option.value)))
  const asked = await askAbout(ctl, columns, question)
  if (!asked) return
  const column = asked.now[options.findIndex(option => option.value === asked.answer.col)]
  const { range } = sheet.tables.get(id) ?? {}
  if (!column || !range) return tellGone(ctl)
  const anchor = freeAnchor(sheet, range.top, Math.min(MAX_COLS - 1, range.right + 2))
  place(ctl, { kind, w, h, anchor, filter: { table: id, col: column.left } })
}
