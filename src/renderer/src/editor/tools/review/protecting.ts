// Starting and stopping a restriction, and marking what it leaves open.

import { bridge } from '../../../../../bridge'
import type { EditorActions, EditorContext } from '../../actions'
import { edit } from '../../actions/edit'
import { NO_PROTECTION, type ProtectionSettings, passwordFits, setException } from '../../review'

/**
 * Null means that hashing failed and the user has been told, so both callers just stop. Starting
 * passes no salt; stopping passes the stored one, since the same password gives a comparable
 * digest only with the same salt.
 */
async function hashOf({ toast }: EditorActions, password: string, salt?: string) {
  try {
    return await bridge!.protectionHash(password, salt)
  } catch (error) {
    console.error('[protection]', error)
    toast('تعذّر فحص كلمة المرور. لم تتغير الحماية.')
    return null
  }
}

export async function startProtection(
  actions: EditorActions,
  restriction: Pick<ProtectionSettings, 'mode' | 'formatting'>,
): Promise<void> {
  const { dialogs } = actions
  const answer = await dialogs.form('بدء فرض الحماية', [
    { name: 'password', label: 'كلمة المرور الجديدة (اختيارية)', type: 'password' },
    { name: 'again', label: 'أعد كتابة كلمة المرور', type: 'password' },
  ])
  if (!answer) return
  if (answer.password !== answer.again)
    return dialogs.info('كلمتا السر مختلفتان', 'لم تتطابق كلمتا السر. لم تُفعَّل الحماية.')
  // Two empty fields match, so they get this far: the restriction then starts without a password,
  // with the hash and salt of NO_PROTECTION and no call to hashOf.
  const digest = answer.password ? await hashOf(actions, answer.password) : NO_PROTECTION
  if (!digest) return
  actions.setProtection({ ...restriction, hash: digest.hash, salt: digest.salt })
  actions.toast('الحماية مفعّلة')
}

export async function stopProtection(actions: EditorActions): Promise<void> {
  const { dialogs } = actions
  const { protection } = actions.layout
  // This comes before the password prompt, because a legacy password cannot be checked here and
  // asking for it would be pointless.
  if (protection.legacy)
    return dialogs.info(
      'فك الحماية من Word',
      'هذا المستند محمي بكلمة مرور من Word، بصيغة لا يمكن فحصها هنا. افتحه في Word لإيقاف الحماية، ثم أعد فتحه.',
    )
  if (protection.hash) {
    const answer = await dialogs.form('إيقاف الحماية', [
      { name: 'password', label: 'كلمة المرور', type: 'password' },
    ])
    // A cancelled form skips the hashing, and a failed hash gives null. Either way the next line
    // leaves the protection as it was.
    const digest = answer && (await hashOf(actions, answer.password, protection.salt))
    if (!digest) return
    if (!passwordFits(protection, digest))
      return dialogs.info('كلمة مرور خاطئة', 'كلمة المرور غير صحيحة. بقي المستند محميًا.')
  }
  actions.setProtection(NO_PROTECTION)
  actions.toast('توقفت الحماية')
}

export function markException({ editor, actions }: EditorContext, isOpen: boolean): void {
  const { empty, $from } = editor.state.selection
  // A bare caret is accepted only in an empty block, which has no text to select. Elsewhere the
  // user is asked to select something first.
  if (empty && $from.parent.childCount)
    void actions.dialogs.info('حدّد نصًا أولًا', 'ظلّل الجزء الذي يُسمح للجميع بتعديله.')
  else edit(editor, () => setException(editor, isOpen))
}
