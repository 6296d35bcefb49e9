// Putting protection on a sheet or on the workbook's structure, and taking it off.

import { NO_PASSWORD, type SheetController } from '../../commands'
import type { Sheet } from '../../model/workbook'

export async function protectSheet(
  ctl: SheetController,
  sheet: Sheet,
  password: string,
  allow: readonly string[],
): Promise<void> {
  const { book, protection } = ctl
  const secret = password ? await protection.hashOf(password) : NO_PASSWORD
  if (!secret) return
  const protect = () => {
    book.setSheet(sheet.id, { protect: { ...secret, allow: [...allow] } })
    return true
  }
  // "never": a protection that another device has put on meanwhile is not replaced.
  if (!ctl.apply('never', protect, sheet)) return
  protection.unlocked.clear()
  if (password) forgetSteps(ctl)
}

/** Undo and redo would take a protection off without its password. */
function forgetSteps(ctl: SheetController): void {
  ctl.book.undo.clear()
  ctl.notify()
}

export async function unprotectSheet(ctl: SheetController, sheet: Sheet): Promise<void> {
  const { book } = ctl
  if (!(await ctl.protection.askPassword('إلغاء حماية الورقة', () => sheet.field('protect')))) return
  const forget = () => queueMicrotask(() => forgetSteps(ctl))
  ctl.apply('cells', () =>
    book.transact(() => {
      // Taking this step back protects the sheet anew.
      if (sheet.field('protect')?.hash) book.undo.along({ undo: forget, redo: forget })
      book.setSheet(sheet.id, { protect: null })
    }),
  )
}

export async function protectBook(ctl: SheetController): Promise<void> {
  const { book, dialogs } = ctl
  const answer = await dialogs.form('حماية بنية المصنف', [
    { name: 'password', label: 'كلمة المرور (اختيارية)', type: 'password' },
    { name: 'again', label: 'أعد إدخال كلمة المرور', type: 'password' },
  ])
  if (!answer) return
  if (answer.password !== answer.again) return dialogs.info('حماية المصنف', 'كلمتا المرور غير متطابقتين.')
  const secret = answer.password ? await ctl.protection.hashOf(answer.password) : NO_PASSWORD
  if (secret) ctl.apply('structure', () => book.setProp('protectBook', { ...secret }))
}

export async function unprotectBook(ctl: SheetController): Promise<void> {
  const { book } = ctl
  if (await ctl.protection.askPassword('إلغاء حماية المصنف', () => book.prop('protectBook')))
    ctl.apply('cells', () => book.setProp('protectBook', null))
}
