// Hiding and deleting all the ink of a sheet.

import { trWith } from '../../../i18n'
import { commandGroup, type SheetController } from '../../commands'
import type { Sheet } from '../../model/workbook'
import { deleteObjects, stackOf } from '../../objects'

/**
 * Adds the ink commands to the review group. Hiding sets a field of the sheet and leaves the
 * objects in place, while deleting collects the ids of the ink objects, asks, and removes them in
 * one apply.
 */
interface AllInkCommands {
  readonly inkHidden: boolean
  hideInk(): void
  deleteInk(): void
}
declare module '../../commands/contract' {
  interface ReviewCommands extends AllInkCommands {}
}

const inkOf = (sheet: Sheet): string[] =>
  stackOf(sheet).flatMap(([id, { kind }]) => (kind === 'ink' ? id : []))

async function deleteInk(ctl: SheetController): Promise<void> {
  // The sheet is held from before the question, so the deletion applies to the sheet whose ink was
  // counted, even if another is active by the time of the answer.
  const { book, sheet } = ctl
  const ids = inkOf(sheet)
  if (!ids.length) return ctl.toast('لا يوجد حبر')
  if (!ctl.protection.can('objects')) return
  const question = trWith('سيُحذف كل الحبر في هذه الورقة ({0}).', ids.length)
  if (await ctl.dialogs.confirm('حذف كل الحبر', question, { submit: 'حذف', danger: true }))
    ctl.apply('objects', () => deleteObjects(book, sheet, ids), sheet)
  // Reached after a refusal too, so focus returns whichever way the question was answered.
  ctl.returnFocus()
}

/**
 * hideInk switches between true and null, never false: when hidden, !true || null gives null; when
 * shown, !false gives true. The read turns an absent field into false.
 */
export const ALL_INK = commandGroup<AllInkCommands>(
  {
    inkHidden: { read: ({ sheet }) => !!sheet.field('inkHidden') },
    hideInk: { needs: 'cells', run: ({ cmd }) => cmd.setSheet({ inkHidden: !cmd.review.inkHidden || null }) },
    // It asks for "objects" itself: a sheet without ink gives no notice.
    deleteInk: { needs: 'cells', commits: true, run: ctl => void deleteInk(ctl) },
  },
  'review',
)
