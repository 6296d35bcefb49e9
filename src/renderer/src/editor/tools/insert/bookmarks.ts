// The Bookmark menu: naming a place, going there and forgetting it.

import type { Editor } from '@tiptap/core'
import { type EditorState, Selection } from '@tiptap/pm/state'
import { isolate, trWith } from '../../../i18n'
import type { MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { COVER_MARK } from '../../cover'
import { jumpToBookmark, listBookmarks } from '../../insert'
import { edit, lineEdge } from './insertion'

/**
 * One letter or underscore, then up to 39 letters, digits or underscores, which makes 40 at most.
 * "قسم_1" passes, "two words" fails at its blank, "1a" at its first sign. The `u` flag is what
 * makes `\p{…}` work.
 */
const NAME_RE = /^[\p{L}_][\p{L}\p{N}_]{0,39}$/u

/**
 * Compares exactly, unlike `isTaken`, and gives the first of several with one name.
 */
const find = (editor: Editor, name: string) =>
  listBookmarks(editor.state.doc).find(mark => mark.name === name)

/** Word takes names that differ in capital letters alone for one, and drops the second. */
const isTaken = (editor: Editor, name: string) =>
  [COVER_MARK, ...listBookmarks(editor.state.doc).map(mark => mark.name)].some(
    known => known.toLowerCase() === name.toLowerCase(),
  )

/** Code holds nothing but letters: its bookmark stands beside it. Null where no other line is next to it. */
function bookmarkPlace({ doc, selection }: EditorState): number | null {
  const place = lineEdge(selection, '$from')
  const $place = doc.resolve(place)
  if (!$place.parent.type.spec.code) return place
  // The edges lie outside the code block: the search goes backwards from the upper one (`i` is 0)
  // and forwards from the lower one (`i` is 1), and takes text lines alone.
  const [above, below] = [$place.before(), $place.after()].map((edge, i) =>
    Selection.findFrom(doc.resolve(edge), i ? 1 : -1, true),
  )
  // The line above is preferred, at its end; else the one below, at its start. A neighbour that is
  // code itself is passed over, without a search beyond it.
  const beside = [above, below].find(line => line && !line.$from.parent.type.spec.code)
  return beside?.from ?? null
}

export async function addBookmark({ editor, actions: { dialogs, toast } }: EditorContext): Promise<void> {
  const answer = await dialogs.form(
    'إشارة مرجعية جديدة',
    [{ name: 'name', label: 'الاسم (حروف وأرقام بلا مسافات)' }],
    'إضافة',
  )
  const name = answer?.name.trim()
  if (!name) return
  if (!NAME_RE.test(name))
    return dialogs.info('اسم غير صالح', 'يبدأ الاسم بحرف، وبلا مسافات، وبحد أقصى 40 حرفًا.')
  // Under the cover's name it would make a cover of all the text before it.
  if (isTaken(editor, name)) {
    return dialogs.info('الاسم مستخدم', trWith('توجد إشارة مرجعية باسم "{0}" بالفعل.', isolate(name)))
  }
  // The toast hangs on what `edit` reports: in a read-only document a valid name gets neither a
  // bookmark nor a message.
  const added = edit(editor, () => {
    const { tr, schema } = editor.state
    const place = bookmarkPlace(editor.state)
    if (place !== null) editor.view.dispatch(tr.insert(place, schema.nodes.bookmark.create({ name })))
    editor.view.focus()
  })
  if (added) toast(trWith('تمت إضافة "{0}"', isolate(name)))
}

function deleteBookmark(editor: Editor, name: string): void {
  const mark = find(editor, name)
  // A bookmark takes up one position. It is looked up on the click, since the text may have
  // changed after the menu was built.
  if (mark) edit(editor, () => editor.view.dispatch(editor.state.tr.delete(mark.pos, mark.pos + 1)))
}

export function bookmarkMenu(context: EditorContext): MenuRow[] {
  const { editor } = context
  // Repeated names give one row. The cover's name is hidden here, yet still counts as taken in
  // `isTaken`.
  const names = [...new Set(listBookmarks(editor.state.doc).map(({ name }) => name))].filter(
    name => name !== COVER_MARK && !name.startsWith('_Ref'),
  )
  const forEach = (label: string, run: (editor: Editor, name: string) => unknown): MenuRow[] =>
    names.map(name => ({ label: trWith(label, name), own: true, run: () => run(editor, name) }))
  return [
    { label: 'إضافة إشارة مرجعية…', run: () => addBookmark(context) },
    names.length > 0 && 'line',
    ...forEach('انتقال إلى {0}', jumpToBookmark),
    names.length > 0 && 'line',
    ...forEach('حذف {0}', deleteBookmark),
  ]
}
