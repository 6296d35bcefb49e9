// Finishing a merge: into a new document, on paper, as separate files or as e-mail messages.

import { bridge, type FolderFile } from '../../../../../bridge'
import { COMMA, tr, trWith } from '../../../i18n'
import { buildEmail, type EmailMessage, isEmailAddress } from '../../../office'
import type { DialogField } from '../../../ui'
import type { SaveInput } from '../../actions'
import { saveInput } from '../../actions/saveInput'
import { tablesIn, withNewResults } from '../../formats/tableResults'
import { effectiveMatch } from '../../mailings'
import { breather } from '../../mailings/model/breather'
import { copyContents, fileNameFor, joinCopies, nameColumn, runsOn } from '../../mailings/model/copies'
import { type MergeCopy, type MergeQuestion, mergeAsking } from '../../mailings/model/engine'
import { carriedByLetters, sectionsOfLetters } from '../../mailings/model/letterheads'
import { missingFields } from '../../mailings/model/usedFields'
import { carriedPages } from '../../pageLayout/model/carried'
import { acceptedDoc } from '../../review'
import type { DocumentJson } from '../../schema'
import { bringUpToDate } from '../references/tables'
import { columnChoices, hasRecipients, type Merge } from './merge'
import { upToDate } from './upToDate'

/**
 * Positions in the records from 0, with the end left out: from 2 to 5 means the third, fourth and
 * fifth. An empty range means everyone.
 */
interface Range {
  from?: number
  to?: number
}

type Values = Record<string, string>

/** Text files begin with a mark that tells their encoding. A message tells it in its head. */
const withoutMark = (text: Uint8Array) => new TextEncoder().encode(new TextDecoder().decode(text))

/** A set goes to the host in one request, for which page and host each hold it more than once. */
const MOST_BYTES = 256 * 2 ** 20

const RANGES = [
  { value: 'all', label: 'الكل' },
  { value: 'current', label: 'السجل الحالي' },
  { value: 'some', label: 'من… إلى…' },
]
/**
 * The extension decides how runForFiles writes a copy. The const assertion keeps the values as
 * literal types, which sendEmails puts into the message as its format.
 */
const MAIL_FORMATS = [
  { value: 'html', label: 'HTML', extension: '.html' },
  { value: 'text', label: 'نص عادي', extension: '.txt' },
  { value: 'attachment', label: 'مرفق', extension: '.docx' },
] as const

export const listed = (items: readonly (string | number)[]) => items.join(COMMA)

export const missingLine = (name: string) =>
  trWith('الحقل «{0}» غير موجود في القائمة، وسيظهر في المستندات كما هو.', name)

/** False when the user doesn't want what the list can't fill, as after a column of it got another name. */
async function takesMissing({ editor, columns, actions: { dialogs } }: Merge): Promise<boolean> {
  // With nothing missing the message is empty, and the answer is yes without a dialog.
  const missing = missingFields(acceptedDoc(editor.getJSON() as DocumentJson), columns)
  const message = missing.map(missingLine).join('\n')
  return !message || (await dialogs.confirm('خطأ في الدمج', message, { submit: 'متابعة' }))
}

/** An output's form, with the range at its end. Null when it is cancelled or there is nobody to merge. */
async function askOutput(merge: Merge, title: string, fields: DialogField[] = [], submit?: string) {
  // The order spares the user needless questions: first whether anyone is there, then whether
  // missing fields are acceptable, and only then the form.
  if (!hasRecipients(merge, merge.records) || !(await takesMissing(merge))) return null
  const chooses = { range: 'some' }
  const range: DialogField[] = [
    { name: 'range', label: 'دمج السجلات', value: 'all', options: RANGES },
    { name: 'from', label: 'من', en: 'From', type: 'number', value: '1', chooses },
    { name: 'to', label: 'إلى', en: 'To', type: 'number', value: String(merge.records.length), chooses },
  ]
  return merge.actions.dialogs.form(title, [...fields, ...range], submit)
}

/**
 * Turns the form's numbers, counted from 1 with both ends included, into a Range. From 3 to 5
 * gives 2 and 5. From 5 to 2 gives 4 and 5, only the fifth record. An empty start becomes 1, and
 * an empty end becomes the start. The end isn't held to the number of records here.
 */
function rangeFrom({ actions }: Merge, { range, from, to }: Values): Range {
  if (range === 'all') return {}
  // Without a preview the current record is the first one.
  const current = actions.mergeIndex ?? 0
  if (range === 'current') return { from: current, to: current + 1 }
  const first = Math.max(1, Math.trunc(Number(from)) || 1)
  return { from: first - 1, to: Math.max(first, Math.trunc(Number(to)) || first) }
}

/** The main document as it is for saving, without revisions; what is made of it is a normal document. */
function mainDocument(merge: Merge): SaveInput {
  // Has to come before saveInput, which takes the document as it then stands.
  bringUpToDate(merge)
  const { editor, actions } = merge
  const main = saveInput(editor, actions.ydoc, actions.title)
  const { doc, layout, title, toc, home, figures } = main
  return {
    ...{ doc: acceptedDoc(doc), layout: { ...layout, mergeType: '' }, title, toc, home, figures },
    carried: carriedPages(main.carried),
  }
}

/**
 * Null means that there is nothing to go on with. It also comes when merging leaves no copies, and
 * hasRecipients then tells the user.
 */
async function runMerge(merge: Merge, doc: SaveInput['doc'], range: Range): Promise<MergeCopy[] | null> {
  const { actions, records, match, columns } = merge
  // Only a cancelled form gives null; an empty answer stays an empty string and counts as an
  // answer.
  const ask = async ({ prompt, fallback, recipient }: MergeQuestion) => {
    const field = { name: 'answer', label: prompt || 'الإجابة', own: !!prompt, value: fallback }
    const values = await actions.dialogs.form(trWith('المستلم {0}', recipient + 1), [field], 'متابعة')
    return values ? values.answer : null
  }
  const copies = await mergeAsking(doc, records, { ...range, match, columns }, ask)
  if (!copies || !hasRecipients(merge, copies)) return null
  // Taken from the very document that is merged, because the set compares by identity: tables from
  // an equal copy of it wouldn't be recognised.
  const unfilled = new Set(tablesIn(doc)) // the copies share those without fields
  return copies.map(copy => ({ ...copy, doc: withNewResults(copy.doc, unfilled) }))
}

/**
 * Called without a range, as by checkErrors, it merges everyone.
 */
export async function showMerged(merge: Merge, range: Range = {}, print = false): Promise<void> {
  const { doc, layout, carried } = mainDocument(merge)
  const copies = await runMerge(merge, doc, range)
  if (!copies) return
  const { actions } = merge
  // Read from the actions, since the layout from mainDocument has its mergeType emptied.
  const { mergeType } = actions.layout
  // For types that run on there are no sections, and what is carried goes over unchanged.
  // Otherwise the same sections serve both joinCopies and carriedByLetters, which must agree. The
  // number of copies is the one after merging, not that of the records.
  const sections = runsOn(mergeType) ? null : sectionsOfLetters(carried, layout.columns)
  actions.openNewDocument('{0} (دمج)', joinCopies(copies, mergeType, sections), layout, {
    print,
    carried: carried && sections ? carriedByLetters(carried, sections, copies.length) : carried,
  })
}

/**
 * Each step can end the run without a document: no merge from upToDate, or a form that is
 * cancelled or never shown.
 */
export async function finishToDocument(shown: Merge, print: boolean): Promise<void> {
  const merge = await upToDate(shown)
  if (!merge) return
  const values = await askOutput(merge, print ? 'دمج إلى الطابعة' : 'دمج إلى مستند جديد')
  if (values) await showMerged(merge, rangeFrom(merge, values), print)
}

/** The copies for a folder, their pictures made ready once, and the way to write one of them. */
async function runForFiles(merge: Merge, values: Values) {
  const main = mainDocument(merge)
  // Loaded only when files are to be made, and both at once.
  const [{ renderFile }, { exportDocxCopy, withWordPictures }] = await Promise.all([
    import('../../formats/save'),
    import('../../formats/writers'),
  ])
  const copies = await runMerge(merge, await withWordPictures(main.doc), rangeFrom(merge, values))
  // Layout and the rest come from the main document, but the contents are made again for each
  // copy, from that copy's own text.
  const write = async ({ doc }: MergeCopy, extension: string, title: string) => {
    const input = { ...main, doc, title, toc: copyContents(main.toc, { doc }) }
    return extension === '.docx'
      ? exportDocxCopy(input)
      : ((await renderFile(extension, input)) as Uint8Array)
  }
  return copies && { copies, write }
}

/** Builds every file, then has the host write them. Answers how many it wrote; null when cancelled or failed. */
async function saveAll<Item>(
  { actions: { dialogs, toast } }: Merge,
  notice: string,
  items: readonly Item[],
  build: (item: Item) => Promise<FolderFile>,
): Promise<number | null> {
  // Files are held in memory until all are built, so a failure while building leaves nothing in
  // the folder.
  const files: FolderFile[] = []
  const breathe = breather()
  let size = 0
  let failure = 'تعذّر تجهيز الملفات. لم يُحفظ شيء.'
  toast(notice)
  try {
    for (const [number, item] of items.entries()) {
      const file = await build(item)
      size += file.data.length
      // Tested before the file is added, so its position equals the number that fitted: exceeding
      // the limit at position 40 suggests 40 recipients. The floor of 1 is for a first file that
      // is too big alone.
      if (size > MOST_BYTES) {
        const message = 'الملفات أكبر من أن تُحفظ دفعة واحدة. اختر نطاقًا أصغر، لا يزيد على {0} مستلم.'
        await dialogs.info('تعذّر الحفظ', trWith(message, Math.max(1, number)))
        return null
      }
      files.push(file)
      await breathe()
    }
    // From here on some files may have been written, so the catch below must no longer say that
    // nothing was saved.
    failure = 'تعذّرت الكتابة في المجلد، وقد يكون فيه بعض الملفات فقط. اختر مجلدًا آخر ثم حاول مجددًا.'
    return (await bridge?.saveFilesToFolder(files)) ?? null
  } catch (error) {
    console.error('[merge]', error)
    await dialogs.info('تعذّر الحفظ', failure)
    return null
  }
}

export async function mergeToFiles(shown: Merge): Promise<void> {
  const merge = await upToDate(shown)
  if (!merge) return
  const { actions, columns } = merge
  const naming = {
    name: 'column',
    label: 'تسمية كل ملف من العمود',
    value: nameColumn(columns),
    options: columnChoices(columns),
  }
  const values = await askOutput(merge, 'ملفات منفصلة', [naming], 'اختيار المجلد')
  // A cancelled form stops here, before any copy is built.
  const run = values && (await runForFiles(merge, values))
  if (!values || !run) return
  const saved = await saveAll(merge, 'جارٍ تجهيز الملفات…', run.copies, async copy => {
    // The name also becomes the title inside the file.
    const name = fileNameFor(copy, values.column)
    return { name, data: await run.write(copy, '.docx', name) }
  })
  // Null stays silent, as saveAll has already shown its failure or the user cancelled.
  if (saved !== null) actions.toast(trWith('تم حفظ {0} ملف', saved))
}

/**
 * Sends nothing itself: it writes one eml file for each copy with a valid address, which the user
 * then opens and sends.
 */
export async function sendEmails(shown: Merge): Promise<void> {
  const merge = await upToDate(shown)
  if (!merge) return
  const { actions, columns, match } = merge
  // An empty match falls back to the first column as well.
  const proposed = effectiveMatch(columns, match).email || columns[0]
  const fields = [
    { name: 'column', label: 'إلى', en: 'To', value: proposed, options: columnChoices(columns) },
    { name: 'subject', label: 'سطر الموضوع', value: actions.title },
    { name: 'format', label: 'تنسيق البريد', value: 'html', options: MAIL_FORMATS },
  ]
  const values = await askOutput(merge, 'دمج إلى بريد إلكتروني', fields, 'إنشاء الرسائل')
  const run = values && (await runForFiles(merge, values))
  if (!values || !run) return
  const { column, subject } = values
  const hasAddress = ({ record }: MergeCopy) => isEmailAddress(record[column] ?? '')
  // Only these are built and saved; the others are named in the closing message.
  const addressed = run.copies.filter(hasAddress)
  if (!addressed.length)
    return actions.dialogs.info(
      'لا توجد عناوين صحيحة',
      trWith('لا يوجد في العمود «{0}» عنوان بريد صحيح.', column),
    )

  const title = actions.title || tr('رسالة')
  const { value: format, extension } = MAIL_FORMATS.find(({ value }) => value === values.format)!
  const saved = await saveAll(merge, 'جارٍ تجهيز الرسائل…', addressed, async copy => {
    const file = await run.write(copy, extension, title)
    // Decoding drops a leading byte order mark and encoding adds none. The other formats go in as
    // they were written.
    const body = format === 'text' ? withoutMark(file) : file
    const message: EmailMessage = {
      to: copy.record[column],
      subject,
      format,
      body,
      attachmentName: `${title}.docx`,
    }
    return { name: fileNameFor(copy, column), data: buildEmail(message), ext: 'eml' }
  })
  if (saved === null) return
  // Uses the index that each copy carries, since its place among the copies shifts with a chosen
  // range.
  const invalid = run.copies.filter(copy => !hasAddress(copy)).map(({ index }) => index + 1)
  const lines = [
    trWith('حُفظت {0} رسالة في المجلد. افتح كل ملف ببرنامج البريد (مثل Outlook) ثم اضغط إرسال.', saved),
  ]
  if (invalid.length)
    lines.push(trWith('لم تُنشأ رسالة للمستلمين ذوي الأرقام {0} لأن عنوان البريد غير صحيح.', listed(invalid)))
  await actions.dialogs.info('تم تجهيز الرسائل', lines.join('\n'))
}
