// Before copies are made or shown: whether the list still says what its file does.

import { isolate, trWith } from '../../../i18n'
import { activeRecords, writeList } from '../../mailings/model/recipients'
import { changedList } from './lists'
import { type Merge, togglePreview } from './merge'

const CHOICES = [
  { value: 'new', label: 'تحميل القائمة من جديد' },
  { value: 'old', label: 'متابعة بالقائمة كما هي' },
] as const

/** The merge with the recipients that the user wants; null when that is cancelled. */
export async function upToDate(merge: Merge): Promise<Merge | null> {
  const { actions, list } = merge
  const changed = list && (await changedList(list))
  if (!changed) return merge
  const name = changed.file!.path.split(/[\\/]/).at(-1)!
  const message =
    'تغيّر الملف «{0}» بعد تحميل القائمة منه. إذا حمّلتها من جديد ضاع ما عدّلته فيها هنا، ومنه من استبعدتهم.'
  const answer = await actions.dialogs.choose(
    'تغيّرت قائمة المستلمين',
    trWith(message, isolate(name)),
    CHOICES,
  )
  if (!answer) return null
  // Who goes on with the old one is asked again after the next change.
  const next = answer === 'new' ? { ...changed, skip: list.skip } : { ...list, file: changed.file }
  writeList(actions.ydoc, next)
  return { ...merge, list: next, columns: next.columns, records: activeRecords(next) }
}

export async function showPreview(merge: Merge): Promise<void> {
  if (merge.actions.mergeIndex !== null || (await upToDate(merge))) togglePreview(merge)
}
