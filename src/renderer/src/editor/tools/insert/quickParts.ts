// Quick parts: pieces of text that a user keeps on this device, for any document.

import type { Selection } from '@tiptap/pm/state'
import { isolate, tr, trWith } from '../../../i18n'
import { readPreference } from '../../../lib/preferences'
import { highlighted } from '../../../lib/selectedParagraphs'
import type { MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { FIELD_KINDS, sliceFromText } from '../../insert'
import { columnsTaken } from '../../pageLayout'
import type { NodeJson } from '../../schema'
import { insertForeign } from './foreign'
import { insert } from './insertion'
import { USUAL_DATE } from './text'

/**
 * Keeps named pieces of a document on this device, one list per user, and puts them back into any
 * document. The list is one JSON text: each change reads it whole and writes it whole, with the
 * name as the key. Stored nodes are plain JSON, so insertion first parses them against the schema
 * of the open editor. The menu offers each part twice, at the top to insert it and at the bottom
 * to delete it.
 */
interface QuickPart {
  name: string
  content: NodeJson[]
  /** That its end brings along. */
  columns?: string
}

const partsKey = (userId: string) => `quorvel:parts:${userId}`

export function readParts(userId: string): QuickPart[] {
  try {
    const saved: any[] = JSON.parse(readPreference(partsKey(userId)) ?? '[]')
    // Entries are checked one by one, so a malformed one is dropped and the others stay. JSON that
    // parses but is no list, such as an object, has no `filter` and ends in the catch.
    return saved.filter(part => typeof part?.name === 'string' && Array.isArray(part.content))
  } catch {
    return [] // damaged, or no list
  }
}

/** Writes the list without the part of that name, with `added` at its end, and tells how it went. */
async function replacePart({ actions }: EditorContext, name: string, added: QuickPart[], done: string) {
  // Saving and deleting share this line. With a part in `added`, one of the same name is replaced
  // and moves to the end; with an empty `added` it is just left out.
  const parts = [...readParts(actions.userId).filter(part => part.name !== name), ...added]
  try {
    // `setItem` throws when the storage is full and then leaves the old value in place, which is
    // what the message below promises.
    localStorage.setItem(partsKey(actions.userId), JSON.stringify(parts))
    actions.toast(trWith(done, isolate(name)))
  } catch (error) {
    console.warn('[quick parts]', error)
    await actions.dialogs.info(
      'تعذّر الحفظ',
      'لا تتسع مساحة التخزين على هذا الجهاز لذلك. بقيت أجزاؤك السريعة كما كانت.',
    )
  }
}

/** Words of one paragraph come without the list or table that they stand in. */
function selectedNodes(selection: Selection): NodeJson[] {
  const { $from, $to } = selection
  // The JSON of an empty fragment is null, hence the empty list.
  if (!$from.sameParent($to) || !$from.parent.isTextblock) return selection.content().content.toJSON() ?? []
  // `cut` counts from the start of the paragraph, not of the document. It returns the paragraph
  // itself, with its attributes, around the chosen words.
  return [$from.parent.cut($from.parentOffset, $to.parentOffset).toJSON()]
}

export async function saveQuickPart(context: EditorContext): Promise<void> {
  const { editor, actions } = context
  if (editor.state.selection.empty) {
    return actions.dialogs.info('حدّد نصًا أولًا', 'حدّد ما تريد حفظه لتستخدمه لاحقًا في أي مستند.')
  }
  const answer = await actions.dialogs.form('حفظ كجزء سريع', [{ name: 'name', label: 'الاسم' }], 'حفظ')
  const name = answer?.name.trim()
  if (!name) return
  const selection = highlighted(editor.state.selection)
  const { from, to, $from } = selection
  const columns = columnsTaken($from.doc, from, to, actions.layout.columns)
  await replacePart(context, name, [{ name, content: selectedNodes(selection), columns }], 'تم حفظ "{0}"')
}

export async function insertPart(
  context: EditorContext,
  { name, content, columns }: QuickPart,
): Promise<void> {
  const { editor, actions } = context
  const part = sliceFromText(editor.schema, JSON.stringify({ content }))?.content
  if (!part) return actions.dialogs.info('أجزاء سريعة', trWith('لم نتمكن من قراءة "{0}".', isolate(name)))
  // A phrase goes into the sentence at the caret, and does not part it.
  const isPhrase =
    part.childCount === 1 && part.child(0).isTextblock && editor.state.selection.$from.parent.childCount
  // In an empty paragraph `childCount` is 0, so a saved paragraph goes in whole, with its own
  // attributes. Beside other words only its content goes in.
  const nodes: NodeJson[] = (isPhrase ? part.child(0).content : part).toJSON() ?? []
  // The part may come from another document, so its comment threads are looked up in this one.
  insertForeign(context, nodes, { hasThread: id => actions.ydoc.getMap('comments').has(id), columns })
}

export function quickPartMenu(context: EditorContext): MenuRow[] {
  const parts = readParts(context.actions.userId)
  return [
    ...parts.map(part => ({ label: part.name, own: true, run: () => insertPart(context, part) })),
    { label: 'حفظ التحديد كجزء سريع…', run: () => saveQuickPart(context) },
    'line',
    ...FIELD_KINDS.map(({ kind, label }) => ({
      label: `حقل: ${label}`,
      en: trWith('حقل: {0}', tr(label)),
      run: () => insert(context.editor, { type: 'docField', attrs: { kind, format: USUAL_DATE } }),
    })),
    parts.length > 0 && 'line',
    ...parts.map(({ name }) => ({
      label: trWith('حذف "{0}"', name),
      own: true,
      run: () => replacePart(context, name, [], 'تم حذف "{0}"'),
    })),
  ]
}
