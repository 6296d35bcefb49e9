// Which of several files keeps them from becoming one.

import type { FileBytes } from '../../../../bridge'
import { isolate, tr, trWith } from '../../i18n'
import { work } from '../../pdf'
import { blobOf } from './saving'

/** Nothing where each of them can be read. */
export async function whichIsUnread(files: readonly FileBytes[]): Promise<string | undefined> {
  for (const file of files) {
    const { pages, isEncrypted } = await work('examine', [blobOf(file.data)])
    if (pages) continue
    const message = trWith('لم نتمكن من قراءة "{0}".', isolate(file.name))
    return isEncrypted ? `${message} ${tr('هذا الملف محمي بكلمة مرور')}.` : message
  }
  return undefined
}
