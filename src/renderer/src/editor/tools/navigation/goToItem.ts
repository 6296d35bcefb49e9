// Go To: the way to a page, heading, table, picture, bookmark, comment or note by its number or name.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { latinDigits } from '../../../../../common/digits'
import type { Command, EditorContext } from '../../actions'
import { withPages } from '../../actions/withPages'
import { jumpToBookmark } from '../../insert'
import { pageFinder } from '../../pageLayout/model/pageFlow'
import { commentsOn } from '../../schema'

/**
 * Takes a kind and a typed number or name, finds the position meant and puts the caret there. The
 * command asks with a form and hands the answer to goToItem, which leaves bookmarks to their own
 * lookup and resolves the rest in placeOf. Pages are found in a map from positions to page
 * numbers, other kinds by walking the document. A place that is not found comes back as false and
 * ends in a toast.
 */
export const GO_TO_KINDS = [
  { value: 'page', label: 'صفحة' },
  { value: 'heading', label: 'عنوان', en: 'Heading' },
  { value: 'table', label: 'جدول' },
  { value: 'picture', label: 'صورة' },
  { value: 'bookmark', label: 'إشارة مرجعية' },
  { value: 'comment', label: 'تعليق' },
  { value: 'note', label: 'حاشية' },
] as const
export type GoToKind = (typeof GO_TO_KINDS)[number]['value']

/** The type of node, and how far inside it the caret goes. */
const NODES = {
  heading: ['heading', 1],
  table: ['table', 1],
  picture: ['image', 0],
  note: ['noteRef', 0],
} as const

const isCommented = (node?: PmNode | null) => !!node && commentsOn(node).length > 0

/**
 * The places ascend, which placeOf needs to find the one at the caret. For comments, a node right
 * after a commented sibling is skipped: a comment over "ab" and a bold "cd" is one place, not two.
 */
function placesOfKind(doc: PmNode, kind: keyof typeof NODES | 'comment'): number[] {
  const places: number[] = []
  doc.descendants((node, pos, parent, index) => {
    if (kind !== 'comment') {
      if (node.type.name === NODES[kind][0]) places.push(pos + NODES[kind][1])
    } else if (
      (node.isText || node.isBlock) &&
      isCommented(node) &&
      !(places.length && isCommented(parent?.maybeChild(index - 1)))
    )
      places.push(pos)
  })
  return places
}

function placeOf(
  { state }: Editor,
  kind: Exclude<GoToKind, 'bookmark'>,
  value: string,
  pageByPos: ReadonlyMap<number, number>,
): number | undefined {
  // An empty value becomes 0 and passes on; "2.5" or a word ends here.
  const number = Number(value)
  if (!Number.isInteger(number)) return
  // Any sign makes it relative, so "+1" and "1" differ.
  const isRelative = /^[+-]\d+$/.test(value)
  const caret = state.selection.from
  if (kind === 'page') {
    const page = number + (isRelative ? pageFinder(pageByPos)(caret) : 0)
    // Takes the first entry at or after the wanted page, so the map must be in document order. A
    // page without an entry leads to the next that has one; beyond the last there is none.
    const start = page < 1 ? undefined : [...pageByPos].find(([, other]) => other >= page)?.[0]
    // A page that begins inside a paragraph begins at a letter.
    return start === undefined || state.doc.resolve(start).parent.inlineContent ? start : start + 1
  }
  const places = placesOfKind(state.doc, kind)
  // "1" is index 0, and an empty value also means the first. "0" asks for index -1 and finds
  // nothing.
  if (!isRelative) return places[value ? number - 1 : 0]
  // With places 1, 5, 9 and 20 and the caret at 14, this is index 2: "+1" gives 20, "-1" gives 5,
  // and "-3" falls before the list. Ahead of all places it is -1, so "+1" gives the first.
  const last = places.findLastIndex(pos => pos <= caret)
  return last < 0 && number <= 0 ? undefined : places[last + number]
}

/** False when there is no such place. */
export function goToItem(
  editor: Editor,
  kind: GoToKind,
  value: string,
  pageByPos: ReadonlyMap<number, number>,
): boolean {
  // The name goes through as typed; only numbers have their digits converted.
  if (kind === 'bookmark') return jumpToBookmark(editor, value)
  const place = placeOf(editor, kind, latinDigits(value), pageByPos)
  if (place === undefined) return false
  const { doc, tr } = editor.state
  editor.view.focus()
  editor.view.dispatch(tr.setSelection(Selection.near(doc.resolve(place))).scrollIntoView())
  return true
}

async function askWhere(context: EditorContext): Promise<void> {
  const { editor, actions } = context
  const fields = [
    { name: 'kind', label: 'الانتقال إلى', options: GO_TO_KINDS, value: 'page' },
    { name: 'value', label: 'الرقم أو الاسم (+1 أو -1 للتالي والسابق)' },
  ]
  const answer = await actions.dialogs.form('انتقال إلى', fields, 'انتقال')
  // The editor can be destroyed while the form is open.
  if (!answer || editor.isDestroyed) return
  // Only pages need the page map; for other kinds placeOf never reads it.
  const pages =
    answer.kind === 'page' ? withPages(context, () => editor.storage.pagination.pageByPos) : new Map()
  if (!goToItem(editor, answer.kind as GoToKind, answer.value.trim(), pages))
    actions.toast('لم نجد هذا العنصر')
}

export const GO_TO: Command = {
  id: 'goTo',
  label: 'انتقال إلى…',
  icon: 'go-to',
  keys: ['Ctrl+G', 'Ctrl+Shift+G'],
  everywhere: true,
  run: askWhere,
}
