// Before copies are made or shown: whether the list still says what its file does.

import type * as Y from 'yjs'
import { isolate, trWith } from '../../../i18n'
import { readAgain } from '../../actions/dataFiles'
import { leftOutAgain } from '../../mailings/model/listEdits'
import {
  activeRecords,
  type ListFile,
  type RecipientList,
  readList,
  writeList,
} from '../../mailings/model/recipients'
import { fromFile, listNow } from './lists'
import { type Merge, togglePreview } from './merge'

const OLD = { value: 'old', label: 'متابعة بالقائمة كما هي' } as const
const CHANGED = [{ value: 'new', label: 'تحميل القائمة من جديد' }, OLD] as const
const NOT_FOUND = [{ value: 'choose', label: 'اختيار القائمة…' }, OLD] as const

const CHANGED_FILE =
  'تغيّر الملف «{0}» بعد تحميل القائمة منه. إذا حمّلتها من جديد ضاع ما عدّلته فيها هنا، ويبقى من استبعدتهم خارجها.'
const CHANGED_FILE_AND_TICKS =
  'تغيّر الملف «{0}» بعد تحميل القائمة منه. إذا حمّلتها من جديد ضاع ما عدّلته فيها هنا، ومنه من استبعدتهم.'

/** Files that were not found, whose lists the user goes on with. Other devices may have them, so no document says it. */
const doneWithout = new WeakMap<Y.Doc, string>()

const nameOf = ({ path }: ListFile) => isolate(path.split(/[\\/]/).at(-1)!)

const withList = (merge: Merge, list: RecipientList): Merge => ({
  ...merge,
  list,
  columns: list.columns,
  records: activeRecords(list),
})

/** The merge with the recipients that the user wants; null when that is cancelled. */
export async function upToDate(merge: Merge): Promise<Merge | null> {
  const { actions, list } = merge
  const file = list?.file
  if (!list || !file?.path) return merge
  if (!(await readAgain(actions, file.path))) return null
  const now = await listNow(list, file)
  if (!now) return withoutFile(merge, list, file)
  if (now.file?.sign === file.sign) return merge
  const again = leftOutAgain(list, now, merge.match)
  const message = again ? CHANGED_FILE : CHANGED_FILE_AND_TICKS
  const answer = await actions.dialogs.choose('تغيّرت قائمة المستلمين', trWith(message, nameOf(file)), CHANGED)
  if (!answer) return null
  // Who goes on with the old one is asked again after the next change.
  const next = answer === 'new' ? { ...(again ?? now), skip: list.skip } : { ...list, file: now.file }
  writeList(actions.ydoc, next)
  return withList(merge, next)
}

async function withoutFile(merge: Merge, list: RecipientList, file: ListFile): Promise<Merge | null> {
  const { actions } = merge
  const { ydoc, dialogs } = actions
  if (doneWithout.get(ydoc) === file.path) return merge
  const message =
    'لم نجد القائمة في الملف «{0}» على هذا الجهاز. ربما نُقل الملف، أو تغيّر اسمه أو اسم الورقة. في المستند ما كان فيها عند تحميلها.'
  const answer = await dialogs.choose('قائمة المستلمين غير موجودة', trWith(message, nameOf(file)), NOT_FOUND)
  if (answer === 'old') doneWithout.set(ydoc, file.path)
  if (answer !== 'choose') return answer && merge
  await fromFile(actions, list)
  const next = readList(ydoc)
  return next && next !== list ? withList(merge, next) : null
}

export async function showPreview(merge: Merge): Promise<void> {
  if (merge.actions.mergeIndex !== null || (await upToDate(merge))) togglePreview(merge)
}
