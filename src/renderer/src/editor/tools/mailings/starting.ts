// Kinds of main documents: starting an envelope or a label sheet, and making the open one a normal document again.

import type { Editor } from '@tiptap/core'
import { Selection, type Transaction } from '@tiptap/pm/state'
import type { MergeType } from '../../mailings'
import { ENVELOPE_SIZES, envelopeLayout, envelopeTemplate } from '../../mailings/model/envelopes'
import { type LabelPreset, labelTemplate, updatedLabels } from '../../mailings/model/labels'
import { writeList } from '../../mailings/model/recipients'
import type { Stationery } from '../../mailings/model/stationery'
import { TRACK_SKIP } from '../../schema/trackSkip'
import { asOneStep } from '../../undo/steps'
import type { Merge } from './merge'

/**
 * Turns a document into a merge of envelopes or labels, ends a merge, and brings a label sheet up
 * to date. Both starters make a template of content and layout and pass it to begin, which chooses
 * between the open document and a new one. Changes to the open text go through replace, and its
 * answer decides whether the layout or the message that belongs to the change follows.
 */
export const ENVELOPE_CHOICES = ENVELOPE_SIZES.map(({ id, label }) => ({ value: id, label }))

/** False when protection refuses it. Untracked: text that is only struck out would push the labels off their places. */
function replace(editor: Editor, change: Transaction): boolean {
  const before = editor.state.doc
  editor.view.dispatch(change.setMeta(TRACK_SKIP, true))
  // Document nodes are immutable, so after a refused transaction the state still holds the very
  // same object.
  return editor.state.doc !== before
}

/** In the open document when it is empty, else in a new one with the same recipients: the letter stays as it is. */
function begin(merge: Merge, mergeType: MergeType, { content, layout }: Stationery): void {
  const { editor, actions, list, match } = merge
  const { childCount, firstChild } = editor.state.doc
  // textContent can pass over objects such as pictures, so a paragraph that holds nothing but a
  // picture would look empty without this.
  const holdsObjects = firstChild?.children.some(({ isText }) => !isText)
  // One paragraph of mere spaces counts as empty; a heading or two blank paragraphs do not.
  if (
    childCount > 1 ||
    firstChild?.type.name !== 'paragraph' ||
    firstChild.textContent.trim() ||
    holdsObjects
  ) {
    const title = mergeType === 'labels' ? '{0} (ملصقات)' : '{0} (مغلفات)'
    actions.openNewDocument(title, content, { ...layout, mergeType }, { recipients: { list, match } })
    return
  }
  // The text and the page layout change together, so they are grouped as one step for undo.
  asOneStep(editor, () => {
    const { tr: change, doc, schema } = editor.state
    change.replaceWith(0, doc.content.size, schema.nodeFromJSON(content).content)
    // The selection is made in change.doc because the positions of the old document no longer
    // hold. Labels begin at the top of the sheet, envelopes at the end of the template.
    change.setSelection(mergeType === 'labels' ? Selection.atStart(change.doc) : Selection.atEnd(change.doc))
    // The layout follows only when the text was replaced; otherwise a protected letter would end
    // up on an envelope's page.
    if (replace(editor, change.scrollIntoView())) actions.setLayout({ ...layout, mergeType })
  })
  editor.view.focus()
}

export async function startEnvelopes(merge: Merge): Promise<void> {
  const values = await merge.actions.dialogs.form('خيارات المغلف', [
    { name: 'size', label: 'حجم المغلف', value: 'DL', options: ENVELOPE_CHOICES },
    { name: 'sender', label: 'عنوان المرسل (اختياري)' },
  ])
  if (!values) return
  const { sender, size } = values
  // The same size goes to the template and to the layout, which have to fit each other.
  begin(merge, 'envelopes', { content: envelopeTemplate(sender, size), layout: envelopeLayout(size) })
}

export const startLabels = (merge: Merge, preset: LabelPreset) =>
  begin(merge, 'labels', labelTemplate(preset))

export async function endMerge({ actions, list }: Merge): Promise<void> {
  const message = 'سيتوقف الدمج وتُزال قائمة المستلمين من هذا المستند. تبقى الحقول في النص.'
  // Without a list there is nothing to lose, so no question is asked.
  if (list && !(await actions.dialogs.confirm('مستند عادي', message, { submit: 'متابعة' }))) return
  // Resets the index before the list goes, so that it never points into a list that has been
  // removed.
  actions.setMergeIndex(null)
  writeList(actions.ydoc, null)
  actions.setLayout({ mergeType: '' })
}

export function updateLabels({ editor, actions }: Merge): void {
  const { doc, schema, selection, tr: change } = editor.state
  // Looks at top-level nodes and takes the first table. Having no table and having nothing to
  // update from end in the same message.
  const at = doc.children.findIndex(({ type }) => type.name === 'table')
  const sheet = at >= 0 && updatedLabels(doc.child(at).toJSON())
  if (!sheet) {
    void actions.dialogs.info(
      'الملصق الأول فارغ',
      'اكتب ما تريده في الملصق الأول وأدرج فيه الحقول، ثم حدّث الملصقات.',
    )
    return
  }
  // Turns the child's index into a document position: a table after one empty paragraph, whose
  // size is 2, starts at 2.
  const start = doc.resolve(0).posAtIndex(at)
  change.replaceWith(start, start + doc.child(at).nodeSize, schema.nodeFromJSON(sheet))
  // The new sheet may be shorter, and resolving a position past the end throws. The old position
  // is therefore capped, and near finds a valid place around it.
  change.setSelection(Selection.near(change.doc.resolve(Math.min(selection.from, change.doc.content.size))))
  if (replace(editor, change)) actions.toast('تم تحديث الملصقات')
}
