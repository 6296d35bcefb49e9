// Sending a copy of the document as a Word file.

import type { SaveInput } from '../../editor/actions'
import type { Dialogs } from '../../ui'
import { mailCopy } from '../../ui/mailCopy'

/**
 * The writers are imported only when the copy is made, and input() runs after that import, so it
 * reads the document as it stands then, not when the sending was asked for.
 */
export const shareByEmail = (name: string, input: () => SaveInput, dialogs: Dialogs): Promise<void> =>
  mailCopy(dialogs, {
    name,
    extension: 'docx',
    async write() {
      const { exportDocx } = await import('../../editor/formats/writers')
      return { bytes: await exportDocx(input()) }
    },
    noMailProgram: 'لا يوجد برنامج بريد مرتبط بهذا الجهاز. احفظ نسخة من المستند وأرفقها بنفسك.',
    failed: 'لم نتمكن من تجهيز نسخة من المستند.',
  })
