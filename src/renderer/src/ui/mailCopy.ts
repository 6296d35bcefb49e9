// Sending a copy of a document: a message with its file, opened in the mail program.

import { bridge } from '../../../bridge'
import { buildEmail, recipientsFrom } from '../office'
import type { Dialogs } from './dialogs'

export interface MailedCopy {
  /** Of the file, without its extension. */
  name: string
  extension: string
  mime?: string
  /** `note` tells what the file lacks. */
  write: () => Promise<{ bytes: Uint8Array; note?: string }>
  noMailProgram: string
  failed: string
}

const TITLE = 'إرسال نسخة بالبريد الإلكتروني'

type MailDialogs = Pick<Dialogs, 'form' | 'info'>

/** Asks again until each recipient has an address. None at all is fine: the mail program asks for them. */
async function askMessage(dialogs: MailDialogs, name: string, typed = { to: '', subject: name }) {
  const fields = [
    {
      name: 'to',
      label: 'إلى',
      en: 'To',
      dir: 'ltr' as const,
      placeholder: 'name@example.com',
      value: typed.to,
    },
    { name: 'subject', label: 'الموضوع', en: 'Subject', value: typed.subject },
  ]
  const values = await dialogs.form(TITLE, fields, 'إنشاء الرسالة')
  if (!values) return null
  const { to, subject } = values
  const recipients = recipientsFrom(to)
  if (recipients !== null) return { to: recipients, subject }
  await dialogs.info(TITLE, 'أدخل بريدًا إلكترونيًا صحيحًا.')
  return askMessage(dialogs, name, { to, subject })
}

export async function mailCopy(dialogs: MailDialogs, copy: MailedCopy): Promise<void> {
  const { name, extension, mime } = copy
  const values = await askMessage(dialogs, name)
  if (!values || !bridge) return
  try {
    const { bytes, note } = await copy.write()
    const message = buildEmail({
      to: values.to,
      subject: values.subject || name,
      format: 'attachment',
      body: bytes,
      attachmentName: `${name}.${extension}`,
      mime,
    })
    // Before the mail program comes to the front.
    if (note) await dialogs.info(TITLE, note)
    const failure = await bridge.openMailDraft(name, message)
    if (failure) await dialogs.info('تعذّر فتح برنامج البريد', copy.noMailProgram)
  } catch (error) {
    console.error('[mail]', error)
    await dialogs.info('تعذّر إنشاء الرسالة', copy.failed)
  }
}
