// Sending a copy of the deck as a PPTX.

import { mailCopy } from '../../../ui/mailCopy'
import type { Controller } from '../../commands'
import { fileBase, lossNote, pptxOf } from './saving'

/**
 * Always a PPTX, whichever file the deck was last saved to. The deck's own file is not touched.
 */
export const shareByEmail = (controller: Controller): Promise<void> =>
  mailCopy(controller.host.dialogs, {
    name: fileBase(controller),
    extension: 'pptx',
    mime: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
    // The title inside the copy is the host's own; only the attachment's name goes through
    // `fileBase`, which replaces unfit characters.
    async write() {
      const { bytes, lost } = await pptxOf(controller)
      return { bytes, note: lost.length ? lossNote(lost) : undefined }
    },
    noMailProgram: 'لا يوجد برنامج بريد مرتبط بهذا الجهاز. احفظ نسخة من العرض وأرفقها بنفسك.',
    failed: 'لم نتمكن من تجهيز نسخة من العرض.',
  })
