// The script in the editor: saving it, and deleting it.

import { isolate, trWith } from '../../../i18n'
import type { SheetController } from '../../commands'
import { isStorableName } from '../../model/checks'
import { saveScript, scriptNamed } from '../../scripts'

export interface EditedScript {
  /** As typed. */
  name: string
  code: string
  /** As last opened or saved; absent for a script that is not in the workbook. */
  saved?: { name: string; code: string }
}

/** Gives the script as it is afterwards. Under a new name it replaces its own former entry, never another script. */
export function saveEdited(ctl: SheetController, draft: EditedScript): EditedScript {
  const { code, saved } = draft
  const name = draft.name.trim()
  if (!name) return draft
  if (!isStorableName(name)) {
    void ctl.dialogs.info('حفظ السكربت', 'لا يصلح هذا الاسم. اختر اسمًا آخر.')
    return draft
  }
  if (name !== saved?.name && scriptNamed(ctl.book, name)) {
    void ctl.dialogs.info('اسم مستخدم', 'في المصنف سكربت آخر بهذا الاسم، فلم يُحفظ شيء. اختر اسمًا آخر.')
    return draft
  }
  saveScript(ctl.book, name, { name, code, at: Date.now() }, saved?.name)
  ctl.toast('حُفظ السكربت')
  return { name, code, saved: { name, code } }
}

/** Asks first. Says whether the script is gone. */
export async function deleteEdited(ctl: SheetController, { saved }: EditedScript): Promise<boolean> {
  if (!saved) return false
  const question = trWith('سيُحذف السكربت «{0}» من هذا المصنف.', isolate(saved.name))
  if (!(await ctl.dialogs.confirm('حذف السكربت', question, { submit: 'حذف', danger: true }))) return false
  saveScript(ctl.book, saved.name, null)
  return true
}
