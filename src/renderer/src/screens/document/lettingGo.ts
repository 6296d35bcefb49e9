// Words in a card are in no document: nobody lets them go by one press, or by leaving.
import type * as Y from 'yjs'
import { type Listed, orphansOf } from '../../lib/orphans'
import type { Dialogs } from '../../ui'

const UNSAVED = 'الكلمات التي في البطاقة ليست محفوظة في مكان آخر، وتضيع إذا أغلقتها.'

/** What its first button does: what was deleted comes back, or what somebody else wrote takes the place of what stands. */
export const keepingLabel = ({ putBack, isTheirs }: Listed): string => {
  if (!putBack) return 'نسخ'
  return isTheirs ? 'استخدام هذا بدلًا منه' : 'إعادة ما حُذف'
}

/** Answers whether the card may go; what its user chose to keep is in the document again, or copied. */
export async function letGo(ydoc: Y.Doc, orphan: Listed, dialogs: Dialogs): Promise<boolean> {
  const { id, putBack } = orphan
  const keep = { value: 'keep', label: keepingLabel(orphan) } as const
  const leave = { value: 'leave', label: 'إغلاق بدون حفظ' } as const
  const answer = await dialogs.choose('تعديلات غير محفوظة', UNSAVED, [keep, leave], 'البقاء هنا')
  // What was deleted may stand again by now, with these words.
  const card = orphansOf(ydoc).find(id)
  if (!card || answer === 'leave') return true
  if (!answer) return false
  if (!putBack)
    return navigator.clipboard.writeText(card.words).then(
      () => true,
      () => false,
    )
  orphansOf(ydoc).remove(id)
  putBack(card.words)
  return true
}

/** Before the document is left, which answers no card. */
export async function settleCards(ydoc: Y.Doc, dialogs: Dialogs): Promise<boolean> {
  const orphans = orphansOf(ydoc)
  for (const card of orphans.get()) {
    const isElsewhere = (card.isTheirs || card.isInVersion) && card.words === card.text
    if (!card.words.trim() || isElsewhere) continue
    if (!(await letGo(ydoc, card, dialogs))) return false
    if (!orphans.find(card.id)) continue
    orphans.remove(card.id)
    card.letGo?.()
  }
  return true
}
