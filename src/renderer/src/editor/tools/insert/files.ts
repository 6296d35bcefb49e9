// Other files in a document: attached whole, or their text taken in.

import { isolate, trWith } from '../../../i18n'
import { toBase64 } from '../../../office'
import type { MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { openData } from '../../actions/dataFiles'
import { columnsTaken } from '../../pageLayout'
import { insertForeign } from './foreign'
import { insertObject } from './insertion'

const ALL_FILES = [{ name: 'كل الملفات', extensions: ['*'] }]
const TEXT_FILES = [{ name: 'مستند', extensions: ['docx', 'dodo', 'txt', 'html', 'htm'] }]
/**
 * 10,485,760 bytes, measured on the raw file. A file of just that size still goes in; as base64 it
 * grows by a third, to about 14 million characters.
 */
const LARGEST_ATTACHMENT = 10 * 2 ** 20 // bytes

async function attachFile({ editor, actions }: EditorContext): Promise<void> {
  const file = await openData(actions, ALL_FILES)
  if (!file) return
  const { name, data } = file
  if (data.length > LARGEST_ATTACHMENT)
    return actions.dialogs.info('الملف كبير', 'الحد الأقصى للمرفق 10 ميجابايت.')
  // `size` is the count of raw bytes, not the length of the base64 text in `data`.
  const attached = insertObject(editor, {
    type: 'attachment',
    attrs: { name, size: data.length, data: toBase64(data) },
  })
  if (attached) actions.toast('لحفظ المرفق: انقر عليه ثم اختر حفظ المرفق من تبويب تنسيق')
}

async function textFromFile(context: EditorContext): Promise<void> {
  const file = await openData(context.actions, TEXT_FILES)
  if (!file) return
  try {
    // Loaded when first needed. As it stands inside the `try`, a parser that fails to load is
    // reported like a file that cannot be read.
    const { parseDocument } = await import('../../formats/open')
    const { content, layout } = await parseDocument(file.name, file.data)
    // Its comments stay behind, and their ids may be those of other threads here.
    const doc = context.editor.schema.nodeFromJSON(content)
    // The node tree serves to work out the columns over the file's whole length; what goes in is
    // the JSON, which `insertForeign` still has to fit to this document.
    const columns = columnsTaken(doc, 0, doc.content.size, layout.columns)
    const { importedSources: sources, numberLevels: levels } = layout
    insertForeign(context, content.content, { sources, columns, levels })
  } catch (error) {
    // The details go to the console, the user is told the file's name alone. An error thrown while
    // inserting ends here too.
    console.warn('[insert]', error)
    await context.actions.dialogs.info(
      'تعذّر قراءة الملف',
      trWith('لم نتمكن من قراءة "{0}".', isolate(file.name)),
    )
  }
}

export const objectMenu = (context: EditorContext): MenuRow[] => [
  { label: 'إرفاق ملف…', run: () => attachFile(context) },
  { label: 'نص من ملف…', run: () => textFromFile(context) },
]
