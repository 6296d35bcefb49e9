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

/** What was typed and not saved, as it is kept beside the workbook; null when there is none. */
export function draftOf(kept: string): EditedScript | null {
  try {
    const { name, code, saved } = JSON.parse(kept)
    if (typeof name !== 'string' || typeof code !== 'string') return null
    const isSaved = typeof saved?.name === 'string' && typeof saved.code === 'string'
    return { name, code, ...(isSaved && { saved: { name: saved.name, code: saved.code } }) }
  } catch {
    return null // an empty box
  }
}

/** Gives the script as it is afterwards. Under a new name it replaces its own former entry, never another script. */
export function saveEdited(ctl: SheetController, draft: EditedScript): EditedScript {
  const { saved } = draft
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
  // Whoever has only given it another name leaves its code as others have it by now.
  const stored = saved && scriptNamed(ctl.book, saved.name)
  const code = stored && draft.code === saved.code ? stored.code : draft.code
  saveScript(ctl.book, name, { name, code, at: Date.now() }, saved?.name)
  ctl.toast('حُفظ السكربت')
  return { name, code, saved: { name, code } }
}

/** Asks first. Says whether the script is gone. */
export async function deleteEdited(ctl: SheetController, { name, saved }: EditedScript): Promise<boolean> {
  const question = trWith('سيُحذف السكربت «{0}» من هذا المصنف.', isolate(saved?.name ?? name))
  if (!(await ctl.dialogs.confirm('حذف السكربت', question, { submit: 'حذف', danger: true }))) return false
  if (saved) saveScript(ctl.book, saved.name, null)
  return true
}
