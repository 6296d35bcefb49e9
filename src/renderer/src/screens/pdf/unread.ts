// Which of several files keep them from becoming one.

import type { FileBytes } from '../../../../bridge'
import { isolate, tr, trWith } from '../../i18n'
import { work } from '../../pdf'
import { blobOf } from './saving'

/** All of them, or each would be found by another try. Nothing where every file can be read. */
export async function whichAreUnread(files: readonly FileBytes[]): Promise<string | undefined> {
  const messages: string[] = []
  for (const file of files) {
    const { pages, isEncrypted } = await work('examine', [blobOf(file.data)])
    if (pages) continue
    messages.push(trWith('لم نتمكن من قراءة "{0}".', isolate(file.name)))
    if (isEncrypted) messages.push(`${tr('هذا الملف محمي بكلمة مرور')}.`)
  }
  return messages.join(' ') || undefined
}
