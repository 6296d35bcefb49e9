// What the user has changed in loaded data goes with the next load: only at their word.

import { trWith } from '../../../i18n'
import type { SheetController } from '../../commands'
import { hasOwnChanges, queryOf } from '../../queries'
import { listed } from '../linkedData'

const QUESTION = 'عدّلت {0} هنا منذ التحميل. التحديث يضع ما في المصدر مكان ما عدّلته.'
const KEPT = 'بقي {0} كما عدّلته، ولم يُحدَّث من مصدره.'

export const changedQueries = ({ book }: SheetController, ids: readonly string[]): string[] =>
  ids.filter(id => {
    const query = queryOf(book, id)
    return query && query.kind !== 'picture' && hasOwnChanges(book, query)
  })

const namesOf = ({ book }: SheetController, ids: readonly string[]) =>
  listed(ids.flatMap(id => queryOf(book, id)?.name ?? []))

/** Those of the queries whose changes the user wants to keep. */
export async function keptQueries(ctl: SheetController, ids: readonly string[]): Promise<string[]> {
  const changed = changedQueries(ctl, ids)
  if (!changed.length) return []
  const answers = { submit: 'تحديث', refuse: 'الإبقاء على تعديلاتي', danger: true }
  const isAgreed = await ctl.dialogs.confirm(
    'تحديث البيانات',
    trWith(QUESTION, namesOf(ctl, changed)),
    answers,
  )
  return isAgreed ? [] : changed
}

export const tellKept = (ctl: SheetController, ids: readonly string[]): void =>
  ctl.toast(trWith(KEPT, namesOf(ctl, ids)))
