// Adding and removing the ranges that stay editable on a protected sheet.

import { trWith } from '../../../i18n'
import { clippedRange, type SheetController } from '../../commands'
import { parseRange, rangeName } from '../../model/address'
import type { EditRange } from '../../model/records'
import type { Sheet } from '../../model/workbook'
import { cellPick } from '../picking'

/**
 * One shared list, so that repeated reads of a sheet without ranges give the same array and not a
 * new one each time.
 */
const NONE: readonly EditRange[] = []

export const editRangesOf = (sheet: Sheet): readonly EditRange[] => sheet.field('editRanges') ?? NONE

/** The list without the ranges of that title, and with `added` at its end. */
export function replaceRange(ctl: SheetController, sheet: Sheet, title: string, added?: EditRange): void {
  // Filtering before adding keeps a title from occurring twice: a range added under an existing
  // title replaces the old one and moves to the end.
  const list = editRangesOf(sheet)
    .filter(each => each.title !== title)
    .concat(added ?? [])
  // An empty list is stored as null, which editRangesOf reads as NONE.
  ctl.apply('never', () => ctl.book.setSheet(sheet.id, { editRanges: list.length ? list : null }), sheet)
}

/**
 * With two ranges it tries number 3 first, then 4 if that is taken. It ends because a finite list
 * cannot hold every number.
 */
function freeTitle(list: readonly EditRange[]): string {
  for (let n = list.length + 1; ; n++) {
    const title = trWith('نطاق{0}', n)
    if (!list.some(each => each.title === title)) return title
  }
}

export async function askNewRange(ctl: SheetController): Promise<void> {
  const { sheet } = ctl
  if (!ctl.protection.can('never')) return
  const answer = await ctl.dialogs.form('نطاق جديد', [
    { name: 'title', label: 'العنوان', en: 'Title', value: freeTitle(editRangesOf(sheet)) },
    {
      name: 'cells',
      label: 'يشير إلى الخلايا',
      value: rangeName(clippedRange(ctl)),
      pick: cellPick(ctl),
    },
    { name: 'password', label: 'كلمة مرور النطاق (اختيارية)', type: 'password' },
  ])
  const range = answer && parseRange(answer.cells.trim())
  if (!answer || !range) return
  // The empty object means no password and is truthy, so the range is still added; a missing hash
  // adds nothing.
  const secret = answer.password ? await ctl.protection.hashOf(answer.password) : {}
  // The list is read again, since it may have changed while the form was open.
  const title = answer.title.trim() || freeTitle(editRangesOf(sheet))
  if (secret) replaceRange(ctl, sheet, title, { title, range, ...secret })
}
