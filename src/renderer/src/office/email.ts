// Unsent e-mail messages as files, which a mail program opens ready to send.
import { toBase64 } from './base64'

export interface EmailMessage {
  to: string
  subject: string
  format: 'html' | 'text' | 'attachment'
  /** The text in UTF-8, or the attached file. */
  body: Uint8Array
  attachmentName?: string
  mime?: string
}

const DOCX = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'
const TEXT_TYPES = { html: 'text/html; charset=utf-8', text: 'text/plain; charset=utf-8' }
const IN_BASE64 = 'Content-Transfer-Encoding: base64'
const LINE = 76
const ADDRESS = /^[^\s@<>,;:"()[\]\\]+@[^\s@<>,;:"()[\]\\]+\.[^\s@<>,;:"()[\]\\.]+$/
const NAME = String.raw`\s*[^\s"@<>,;،؛][^"@<>,;،؛]*`
/** Also as address books copy them, with the family name and a comma first. */
const PERSON = new RegExp(`${NAME}[,،]${NAME}<[^<>]*>|(?:"[^"]*"|[^",;،؛])+`, 'g')

/** An address that is copied out of Arabic text brings marks of direction along, and no server knows it with them. */
const UNSEEN = /[^\P{Cf}\u200c\u200d]/gu

const utf8 = (text: string) => new TextEncoder().encode(text)
/** A line break would begin another header. */
const oneLine = (text: string) => text.replace(/[\r\n]+/g, ' ')
const header = (text: string) => `=?UTF-8?B?${toBase64(utf8(oneLine(text)))}?=`

function base64(bytes: Uint8Array): string {
  const text = toBase64(bytes)
  const lines: string[] = []
  for (let at = 0; at < text.length; at += LINE) lines.push(text.slice(at, at + LINE))
  return lines.join('\r\n')
}

function attached({ body, attachmentName = 'document.docx', mime = DOCX }: EmailMessage): string[] {
  const boundary = `quorvel-${crypto.randomUUID()}`
  const words = [`Content-Type: ${TEXT_TYPES.text}`, IN_BASE64, '', '']
  const disposition = `Content-Disposition: attachment; filename="${header(attachmentName)}"`
  const file = [`Content-Type: ${mime}`, IN_BASE64, disposition, '', base64(body)]
  const parts = [words, file].flatMap(part => [`--${boundary}`, ...part])
  return [`Content-Type: multipart/mixed; boundary="${boundary}"`, '', ...parts, `--${boundary}--`]
}

export function buildEmail(message: EmailMessage): Uint8Array {
  const { to, subject, format, body } = message
  const head = [
    `To: ${oneLine(to).replace(UNSEEN, '').trim()}`,
    `Subject: ${header(subject)}`,
    'X-Unsent: 1',
    'MIME-Version: 1.0',
  ]
  const rest =
    format === 'attachment'
      ? attached(message)
      : [`Content-Type: ${TEXT_TYPES[format]}`, IN_BASE64, '', base64(body)]
  return utf8([...head, ...rest, ''].join('\r\n'))
}

/** One plain address, without a name or brackets. */
export const isEmailAddress = (text: string): boolean => ADDRESS.test(text.trim())

/** Typed addresses, with or without names, as a message's "To" lists them. Null when one of them isn't an address. */
export function recipientsFrom(typed: string): string | null {
  const people = typed.match(PERSON) ?? []
  const written: string[] = []
  for (const person of people.map(text => text.trim()).filter(Boolean)) {
    const [, name, address] = /^(.*)<([^<>]*)>$/.exec(person) ?? [null, '', person]
    if (!isEmailAddress(address)) return null
    const plainName = name.replaceAll('"', '').trim()
    written.push(plainName ? `${header(plainName)} <${address.trim()}>` : address.trim())
  }
  return written.join(', ')
}
