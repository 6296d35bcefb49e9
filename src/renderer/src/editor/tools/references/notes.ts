// Notes from the ribbon: the way from one to the next, their numbering, and turning one kind into the other.

import type { Editor } from '@tiptap/core'
import type { MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { edit } from '../../actions/edit'
import { placesOf } from '../../positions/objectPositions'
import { cleanNotes, jumpToNote, type NoteEntry, NUMBER_FORMATS } from '../../references'

/**
 * Serves the note commands: a menu that jumps between notes, and a form that sets their numbering
 * and converts one kind into the other. The form starts from the cleaned settings of the layout.
 * Its answer is applied in a single `edit`, first to the kinds of the notes in the document and
 * then to the layout.
 */
type NoteKind = NoteEntry['kind']

const JUMPS = [
  ['الحاشية السفلية التالية', 'footnote', 1],
  ['الحاشية السفلية السابقة', 'footnote', -1],
  ['الحاشية الختامية التالية', 'endnote', 1],
  ['الحاشية الختامية السابقة', 'endnote', -1],
] as const

export const jumpMenu = ({ editor, actions }: EditorContext): MenuRow[] =>
  JUMPS.map(([label, kind, direction]) => ({
    label,
    // A jump that finds no further note answers with something falsy, and only then does the
    // message appear.
    run: () => jumpToNote(editor, kind, direction) || actions.toast('لا توجد حاشية أخرى'),
  }))

const FORMATS = NUMBER_FORMATS.map(({ id, label }) => ({ value: id, label }))
const PLACES = [
  { value: 'page', label: 'أسفل الصفحة' },
  { value: 'text', label: 'أسفل النص' },
]
const RESTARTS = [
  { value: 'continuous', label: 'مستمر' },
  { value: 'page', label: 'إعادة البدء كل صفحة' },
]
/** What becomes of each kind. */
const CONVERSIONS: readonly ({ value: string; label: string } & Record<NoteKind, NoteKind>)[] = [
  { value: 'none', label: 'بدون', footnote: 'footnote', endnote: 'endnote' },
  { value: 'toEnd', label: 'كل السفلية إلى ختامية', footnote: 'endnote', endnote: 'endnote' },
  { value: 'toFoot', label: 'كل الختامية إلى سفلية', footnote: 'footnote', endnote: 'footnote' },
  { value: 'swap', label: 'تبديلهما', footnote: 'endnote', endnote: 'footnote' },
]

/**
 * Each note is read from the document as it was and changed once at most, so swapping cannot turn
 * a note back.
 */
function convertNotes(editor: Editor, conversion: Record<NoteKind, NoteKind>): void {
  const { doc, tr } = editor.state
  for (const { node, pos } of placesOf(doc, 'noteRef')) {
    // Whatever is not marked as an endnote counts as a footnote.
    const kind = node.attrs.kind === 'endnote' ? 'endnote' : 'footnote'
    // Setting an attribute moves nothing, so the positions gathered beforehand hold for the whole
    // loop.
    if (conversion[kind] !== kind) tr.setNodeAttribute(pos, 'kind', conversion[kind])
  }
  // With nothing to convert, no empty transaction is sent.
  if (tr.docChanged) editor.view.dispatch(tr)
}

export async function noteOptions({ editor, actions }: EditorContext): Promise<void> {
  const now = cleanNotes(actions.layout.notes)
  const answer = await actions.dialogs.form(
    'الحواشي السفلية والختامية',
    [
      { name: 'footPosition', label: 'موضع الحواشي السفلية', options: PLACES, value: now.footPosition },
      { name: 'footFormat', label: 'تنسيق أرقام السفلية', options: FORMATS, value: now.footFormat },
      { name: 'footStart', label: 'بدء السفلية من', type: 'number', value: String(now.footStart) },
      { name: 'footRestart', label: 'ترقيم السفلية', options: RESTARTS, value: now.footRestart },
      { name: 'endFormat', label: 'تنسيق أرقام الختامية', options: FORMATS, value: now.endFormat },
      { name: 'endStart', label: 'بدء الختامية من', type: 'number', value: String(now.endStart) },
      { name: 'convert', label: 'تحويل', options: CONVERSIONS, value: 'none' },
    ],
    'تطبيق',
  )
  if (!answer) return
  // The form answers in strings, so the two starts are made numbers and laid over the answer
  // before `cleanNotes` sees it.
  const starts = { footStart: Number(answer.footStart), endStart: Number(answer.endStart) }
  edit(editor, () => {
    // An unknown choice falls back to the first row, which leaves both kinds as they are.
    convertNotes(editor, CONVERSIONS.find(({ value }) => value === answer.convert) ?? CONVERSIONS[0])
    actions.setLayout({ notes: cleanNotes({ ...answer, ...starts }) }, { notes: now })
  })
}
