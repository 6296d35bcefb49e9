// Opening files: each by its kind becomes a new document of the account. The file itself never changes.

import type { Mark } from '@tiptap/pm/model'
import { bridge, type OpenedFile } from '../../../../bridge'
import { COMMA, isolate, tr, trWith } from '../../i18n'
import type { DocStore } from '../../lib/docStore'
import { extensionOf, nameOfPath } from '../../lib/fileNames'
import { openFileOnce, readDespiteDamage } from '../../lib/openedFile'
import { openFault } from '../../lib/openFault'
import { whileReading } from '../../lib/reading'
import { isLocked, isPackedFile } from '../../office/archive'
import { NEW_LAYOUT } from '../pageLayout/model'
import { type DocumentJson, documentSchema, type NodeJson } from '../schema'
import { isEmbedded, mapImages } from './pictures'
import { importDocx, readBy, readXlsx } from './readers'
import { OPEN_FORMATS, type ParsedDocument } from './records'
import type { WordSeed } from './seed'
import { readTxt } from './textReading'
import { readHtml } from './webPage/reading'
import { emptySheet } from './workbookTables'

export interface OpenHandlers {
  onOpen: (id: string, seed?: WordSeed) => void
  onOpenPdf: (file: OpenedFile) => void
  /** Shows a message and waits until it is closed. */
  notify: (title: string, message: string) => Promise<void>
}

type Reader = (data: Uint8Array) => ParsedDocument | Promise<ParsedDocument>

const textOnly = (content: DocumentJson): ParsedDocument => ({ content, layout: NEW_LAYOUT, warnings: [] })

/** A page names its pictures; those that lie beside it or elsewhere are not in the file. */
function webPage(data: Uint8Array): ParsedDocument {
  const page = readHtml(data)
  let isLeftOut = false
  mapImages(page, src => {
    isLeftOut ||= !isEmbedded(src)
    return src
  })
  return { ...textOnly(dropRemoteImages(page)), warnings: isLeftOut ? ['الصور'] : [] }
}

/** Without it, a misnamed Word file would open as pages of signs. */
const textFile =
  (read: Reader): Reader =>
  data => {
    if (isPackedFile(data)) throw new Error('not_text')
    return read(data)
  }

/** The worker that reads workbooks does not know the language of the interface. */
const workbook: Reader = async data => {
  const { content: doc, layout, ...rest } = await readXlsx(data)
  const content = doc.content.map(block =>
    block.type === 'paragraph' && block.content ? emptySheet(tr('ورقة فارغة')) : block,
  )
  return { ...rest, layout: { ...NEW_LAYOUT, ...layout }, content: { ...doc, content } }
}

const READERS: Record<string, Reader> = {
  dodo: data => readBy('dodo', data),
  docx: importDocx,
  xlsx: workbook,
  txt: textFile(data => textOnly(readTxt(data))),
  html: textFile(webPage),
  htm: textFile(webPage),
}

/** Throws for a kind without a reader ("unsupported") and for what its reader refuses. */
export async function parse(name: string, data: Uint8Array): Promise<ParsedDocument> {
  const extension = extensionOf(name)
  if (!Object.hasOwn(READERS, extension)) throw new Error('unsupported')
  return READERS[extension](data)
}

/** Throws unless the editor can hold the document, and show it: an attribute may be of a kind that nothing expects. */
export function assertValid(content: DocumentJson): void {
  const doc = documentSchema().nodeFromJSON(content)
  doc.check()
  const shown = new Set<Mark>()
  doc.descendants(node => {
    node.type.spec.toDOM?.(node)
    for (const mark of node.marks) {
      if (shown.has(mark)) continue
      shown.add(mark)
      if (Object.values(mark.attrs).some(value => value !== null && typeof value === 'object'))
        throw new Error(`${mark.type.name} has a list or a record in the place of a text`)
      mark.type.spec.toDOM?.(mark, node.isInline)
    }
  })
}

export async function parseDocument(name: string, data: Uint8Array): Promise<ParsedDocument> {
  const parsed = await parse(name, data)
  assertValid(parsed.content)
  return parsed
}

/** An opened page fetches nothing: that would tell a picture's owner each time. */
export const dropRemoteImages = (content: DocumentJson): DocumentJson =>
  mapImages(withoutRemote(content), src => (isEmbedded(src) ? src : null))

const withoutRemote = <T extends NodeJson>(node: T): T => {
  const kept = node.content?.filter(({ type, attrs }) => type !== 'image' || isEmbedded(attrs?.src ?? ''))
  return kept ? { ...node, content: kept.map(withoutRemote) } : node
}

const NO_DOCX = 'الملف "{0}" ليس ملف docx صالحًا. الصيغة القديمة .doc غير مدعومة بعد؛ احفظه بصيغة docx أولًا.'
const REFUSED: Record<string, string> = {
  xlsx: 'الملف "{0}" ليس ملف xlsx صالحًا. الصيغة القديمة .xls غير مدعومة بعد؛ احفظه بصيغة xlsx أولًا.',
  docx: NO_DOCX,
  doc: NO_DOCX,
}
const WRITTEN_ONLY =
  'الملف "{0}" بصيغة {1}. يمكن الحفظ بها هنا ولا يمكن فتحها. احفظه بصيغة docx في البرنامج الذي أنشأه، ثم افتحه.'
const NEWER = 'الملف "{0}" محفوظ بإصدار أحدث من Quorvel. حدّث التطبيق ثم افتحه.'

/** By how the files begin. An ODT says so in its first entry. */
const WRITTEN_FORMATS = {
  RTF: /^\{\\rtf/,
  ODT: /^PK[\s\S]{28}mimetypeapplication\/vnd\.oasis\.opendocument\.text/,
}

const writtenFormat = (data: Uint8Array): string | undefined => {
  const start = new TextDecoder('latin1').decode(data.subarray(0, 100))
  return Object.entries(WRITTEN_FORMATS).find(([, pattern]) => pattern.test(start))?.[0]
}

/** What to tell about a file that was not opened; `data` is what it holds. */
export function openErrorMessage(name: string, error: unknown, data?: Uint8Array): string {
  const extension = extensionOf(name)
  const format = data && writtenFormat(data)
  if (format) return trWith(WRITTEN_ONLY, isolate(nameOfPath(name)), format)
  const refusal =
    (error as { reason?: string } | null)?.reason === 'newer'
      ? NEWER
      : Object.hasOwn(REFUSED, extension) && !(data && isLocked(data))
        ? REFUSED[extension]
        : null
  return refusal ? trWith(refusal, isolate(nameOfPath(name))) : openFault(nameOfPath(name), data)
}

const DIFFERING = 'هذه العناصر لا تظهر هنا، أو تظهر بشكل مختلف، وتعود إلى ملف Word كما هي: {0}.'
const SIGNED = 'الملف موقّع رقميًا. يزول التوقيع منه حين تحفظ تغييراتك فيه.'
const LEFT_OUT = 'هذه العناصر غير مدعومة بعد ولم تُنقل إلى النسخة الجديدة: {0}. ملفك الأصلي لم يتغير.'

export const openDocument = (
  store: DocStore,
  file: OpenedFile,
  onOpen: OpenHandlers['onOpen'],
  notify: OpenHandlers['notify'],
): Promise<void> =>
  openFileOnce<WordSeed>(file, {
    ...{ store, onOpen, notify, kind: 'word' },
    async read() {
      try {
        const reading = readDespiteDamage(file, data => parseDocument(file.name, data))
        const [{ warnings, differing = [], unseen = [], isSigned, ...seed }, damage] =
          await whileReading(reading)
        const note = (text: string, names: string[]) =>
          names.length ? [trWith(text, names.map(tr).join(COMMA))] : []
        const notes = seed.carried?.original
          ? note(DIFFERING, [...warnings, ...differing])
          : [...note(LEFT_OUT, [...warnings, ...unseen]), ...note(DIFFERING, differing)]
        if (isSigned) notes.push(tr(SIGNED))
        return {
          seed,
          leftOut: [...damage.leftOut, ...warnings, ...unseen],
          notes: [...damage.notes, ...notes],
        }
      } catch (error) {
        console.error('[open]', error)
        await notify('تعذّر فتح الملف', openErrorMessage(file.name, error, file.data))
        return null
      }
    },
  })

/** Shows the open dialog, starting in the folder. A file that is too large for the host fails with "too_large". */
export async function pickAndOpenDocument(
  store: DocStore,
  { onOpen, onOpenPdf, notify }: OpenHandlers,
  folder?: string,
): Promise<void> {
  const filters = OPEN_FORMATS.map(({ name, extensions }) => ({ name, extensions: [...extensions] }))
  const file = await bridge?.openFile(filters, folder)
  if (!file) return
  if (extensionOf(file.name) === 'pdf') onOpenPdf(file)
  else await openDocument(store, file, onOpen, notify)
}
