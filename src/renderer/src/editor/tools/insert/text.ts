// Text boxes, drop caps, and the date and time.

import type { Editor } from '@tiptap/core'
import { english, tr } from '../../../i18n'
import type { DialogField, MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { columnWidth } from '../../formats/sections'
import { DATE_FORMATS, formatDate } from '../../insert'
import { columnsHere } from '../pageLayout/sections'
import { edit, insert, insertObject, insertText } from './insertion'

/**
 * Offers text boxes, drop caps and the date. A new box comes with a prompt inside, which is then
 * selected for typing over. Drop caps are attributes of the block at the caret, set at once or
 * after asking for their height. The date goes in as plain text or as a field that carries its
 * format.
 */
export const USUAL_DATE = english ? 'en-long' : 'ar-long'

/**
 * All but the label becomes attributes of the box. `float: 'none'` also decides the width: such a
 * box gets `lineWidth`, the others `BOX_WIDTH`.
 */
const TEXT_BOXES = [
  { label: 'بسيط', fill: '#ffffff', border: '#5e6b78', float: 'left' },
  { label: 'مظلل', fill: '#dff1f0', border: '#0f6e6e', float: 'left' },
  { label: 'اقتباس بارز', fill: '#fff8e6', border: '#d99a14', float: 'left' },
  { label: 'بعرض السطر', fill: '#ffffff', border: '#5e6b78', float: 'none' },
]

export const BOX_WIDTH = 260 // px, of one with text beside it
export const WIDEST_BOX = 800

/** That of a new text box which stands on a line of its own; px. */
export const lineWidth = ({ editor, actions: { layout } }: EditorContext): number =>
  Math.min(WIDEST_BOX, Math.floor(columnWidth(columnsHere(editor, layout), layout)))

export const textBoxMenu = (context: EditorContext): MenuRow[] =>
  TEXT_BOXES.map(({ label, ...look }) => ({
    label,
    // The width is worked out when the row is chosen, not when the menu is built, so it fits the
    // columns at the caret at that moment.
    run: () => {
      const { editor } = context
      const prompt = { type: 'text', text: tr('اكتب النص هنا') }
      const box = {
        type: 'textBox',
        attrs: { ...look, width: look.float === 'none' ? lineWidth(context) : BOX_WIDTH },
        content: [{ type: 'paragraph', content: [prompt] }],
      }
      if (insertObject(editor, box)) selectPrompt(editor, prompt.text)
    },
  }))

/** The first letter is to replace it. The caret stands in the new box, or behind it where a paragraph was split for it. */
function selectPrompt(editor: Editor, prompt: string): void {
  const { doc, selection } = editor.state
  let from = -1
  // Nodes come in document order and the last match wins, so an earlier box whose prompt is still
  // untouched is passed over.
  doc.nodesBetween(0, selection.to, (node, pos) => {
    // Two steps in: past the opening of the box and that of its paragraph. A box at 20 has its
    // first letter at 22.
    if (node.type.name === 'textBox' && node.textContent === prompt) from = pos + 2
    return !node.isTextblock
  })
  // Still -1 when no such box was found; the selection then stays as it is.
  if (from > 0) editor.commands.setTextSelection({ from, to: from + prompt.length })
}

const setDropCap = ({ editor }: EditorContext, dropCap: string | null, dropLines: number | null) =>
  edit(editor, () => editor.chain().focus().setBlockAttr({ dropCap, dropLines }).run())

async function askDropCap(context: EditorContext, mode: 'drop' | 'margin'): Promise<void> {
  const answer = await context.actions.dialogs.form(
    'حرف استهلالي',
    [{ name: 'lines', label: 'ارتفاعه بالأسطر', type: 'number', value: '3' }],
    'تطبيق',
  )
  // Rounded, then held between 2 and 10: "3.6" gives 4, "50" gives 10 and "1" gives 2. Letters, an
  // empty text and "0" give 3, because `||` replaces both NaN and 0.
  if (answer) setDropCap(context, mode, Math.min(10, Math.max(2, Math.round(Number(answer.lines)) || 3)))
}

export const dropCapMenu = (context: EditorContext): MenuRow[] => [
  { label: 'بدون', run: () => setDropCap(context, null, null) },
  { label: 'داخل النص', run: () => askDropCap(context, 'drop') },
  { label: 'في الهامش', run: () => askDropCap(context, 'margin') },
]

export async function dateTime({ editor, actions }: EditorContext): Promise<void> {
  // Read once, so that the inserted text is the one the list showed, even if the dialog stays open
  // past midnight.
  const now = Date.now()
  const formats = Object.keys(DATE_FORMATS).map(value => ({
    value,
    label: formatDate(value, now),
    own: true,
  }))
  const updates = [
    { value: 'no', label: 'يبقى كما هو' },
    { value: 'yes', label: 'يتحدث تلقائيًا عند الفتح' },
  ]
  const fields: DialogField[] = [
    { name: 'format', label: 'الشكل', en: 'Format', options: formats, value: USUAL_DATE },
  ]
  // A note's fields show nothing.
  if (editor.storage.docField?.meta)
    fields.push({ name: 'live', label: 'التحديث', options: updates, value: 'no' })
  const answer = await actions.dialogs.form('التاريخ والوقت', fields, 'إدراج')
  if (!answer) return
  const { format, live } = answer
  // Where the question about updates was not asked, `live` is undefined and the date goes in as
  // text.
  if (live === 'yes') insert(editor, { type: 'docField', attrs: { kind: 'date', format } })
  else insertText(editor, formatDate(format, now))
}
