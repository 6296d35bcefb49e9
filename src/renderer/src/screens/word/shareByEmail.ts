// Sending a copy of the document: a message with its Word file, opened in the mail program.

import { bridge } from '../../../../bridge'
import type { SaveInput } from '../../editor/actions'
import { buildEmail } from '../../office'
import type { Dialogs } from '../../ui'

export async function shareByEmail(name: string, input: () => SaveInput, dialogs: Dialogs): Promise<void> {
  const fields = [
    { name: 'to', label: 'إلى', en: 'To', placeholder: 'name@example.com' },
    { name: 'subject', label: 'الموضوع', en: 'Subject', value: name },
  ]
  const values = await dialogs.form('إرسال نسخة بالبريد الإلكتروني', fields, 'إنشاء الرسالة')
  if (!values || !bridge) return
  try {
    const { exportDocx } = await import('../../editor/formats/writers')
    const message = buildEmail({
      to: values.to,
      subject: values.subject || name,
      format: 'attachment',
      body: await exportDocx(input()),
      attachmentName: `${name}.docx`,
    })
    const failure = await bridge.openMailDraft(name, message)
    if (failure)
      await dialogs.info(
        'تعذّر فتح برنامج البريد',
        'لا يوجد برنامج بريد مرتبط بهذا الجهاز. احفظ نسخة من المستند وأرفقها بنفسك.',
      )
  } catch (error) {
    console.error('[mail]', error)
    await dialogs.info('تعذّر إنشاء الرسالة', 'لم نتمكن من تجهيز نسخة من المستند.')
  }
}
