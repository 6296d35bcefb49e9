// Sending a copy of the deck: a message with its PPTX, opened in the mail program.

import { bridge } from '../../../../../bridge'
import { buildEmail } from '../../../office'
import type { Controller } from '../../commands'
import { fileBase, lossNote, pptxOf } from './saving'

const PPTX_TYPE = 'application/vnd.openxmlformats-officedocument.presentationml.presentation'

export async function shareByEmail(controller: Controller): Promise<void> {
  const { dialogs } = controller.host
  const name = fileBase(controller)
  const fields = [
    { name: 'to', label: 'إلى', en: 'To', placeholder: 'name@example.com' },
    { name: 'subject', label: 'الموضوع', en: 'Subject', value: name },
  ]
  const values = await dialogs.form('إرسال نسخة بالبريد الإلكتروني', fields, 'إنشاء الرسالة')
  if (!values || !bridge) return
  try {
    const { bytes, lost } = await pptxOf(controller)
    const message = buildEmail({
      to: values.to,
      subject: values.subject || name,
      format: 'attachment',
      body: bytes,
      attachmentName: `${name}.pptx`,
      mime: PPTX_TYPE,
    })
    // Before the mail program comes to the front.
    if (lost.length) await dialogs.info('إرسال نسخة بالبريد الإلكتروني', lossNote(lost))
    if (await bridge.openMailDraft(name, message)) {
      await dialogs.info(
        'تعذّر فتح برنامج البريد',
        'لا يوجد برنامج بريد مرتبط بهذا الجهاز. احفظ نسخة من العرض وأرفقها بنفسك.',
      )
    }
  } catch (error) {
    console.error('[share presentation]', error)
    await dialogs.info('تعذّر إنشاء الرسالة', 'لم نتمكن من تجهيز نسخة من العرض.')
  }
}
