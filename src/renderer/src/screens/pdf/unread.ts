// Which of several files keep them from becoming one.

import type { FileBytes } from '../../../../bridge'
import { isolate, tr, trWith } from '../../i18n'
import { work } from '../../pdf'
import { blobOf } from './saving'

const unread = ({ name }: FileBytes) => trWith('لم نتمكن من قراءة "{0}".', isolate(name))

/** All of them, or each would be found by another try. Nothing where every file can be read. */
export async function whichAreUnread(files: readonly FileBytes[]): Promise<string | undefined> {
  const messages: string[] = []
  for (const file of files) {
    const { pages, isEncrypted } = await work('examine', [blobOf(file.data)])
    if (pages) continue
    messages.push(unread(file))
    if (isEncrypted) messages.push(`${tr('هذا الملف محمي بكلمة مرور')}.`)
  }
  return messages.join(' ') || undefined
}

export async function whichPicturesAreUnread(files: readonly FileBytes[]): Promise<string | undefined> {
  const messages: string[] = []
  for (const file of files)
    await work('picturesToPdf', [[blobOf(file.data)]]).catch(() => messages.push(unread(file)))
  return messages.join(' ') || undefined
}
