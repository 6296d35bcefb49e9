// The cross-reference command: what can be referred to, and the hidden bookmark that a reference holds on to.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { tr, trWith } from '../../../i18n'
import type { Dialogs } from '../../../ui'
import type { Command } from '../../actions'
import { edit, insert } from '../../actions/edit'
import { COVER_MARK } from '../../cover'
import { findBookmark, listBookmarks } from '../../insert/bookmarks'
import { SIDE_MARKS } from '../../pageLayout/model/bandWords'
import { askFollowing } from '../../positions'
import { collectNotes, DEFAULT_NOTES, isLeftEmpty, lineNumbersIn } from '../../references'
import { seqNumber } from '../../references/model/sequences'
import { firstUnits } from '../../references/model/texts'
import { isDeleted, liveText } from '../../schema'
import { letteredSide } from '../../schema/sides'
import { beforeNumber } from './captions'

/**
 * Builds the list of places that a reference can point at, asks for one of them and for what to
 * show, and inserts a `crossRef` node. The node keeps the name of a bookmark, not a position, so
 * it goes on finding its place after edits. `insertCrossReference` takes the list before the form
 * opens, and afterwards finds the chosen place again, by name for a bookmark and by its followed
 * position for the rest. `hiddenMark` then supplies a name where the target has none, and `showOf`
 * narrows the wish to what that kind of target can show.
 */
interface Target {
  kind: 'heading' | 'clause' | 'caption' | 'bookmark' | 'note'
  label: string // as shown
  pos: number
  isNumbered?: boolean // its line
  name?: string // of a bookmark
}

/**
 * Bookmarks whose names begin so are kept out of the choices, and are the only ones that
 * `hiddenMark` takes up again.
 */
const HIDDEN = '_Ref'
const MOST_LETTERS = 60

const SHOWS = [
  { value: 'text', label: 'النص' },
  { value: 'page', label: 'رقم الصفحة' },
  { value: 'position', label: 'أعلاه / أدناه' },
  { value: 'labelNumber', label: 'التسمية والرقم فقط (للتسميات)' },
  { value: 'captionText', label: 'نص التسمية فقط (للتسميات)' },
  { value: 'noteNumber', label: 'رقم الحاشية (للحواشي)' },
  { value: 'fullNumber', label: 'رقم البند (للبنود المرقمة)' },
]

/**
 * The answer of the form is an index into this array. Headings, numbered paragraphs and captions
 * come first in document order, then bookmarks, then notes, then the items of lists.
 */
function targetsOf(doc: PmNode): Target[] {
  const targets: Target[] = []
  const items: Target[] = [] // of numbered lists, which may be long
  const counts = new Map<string, number>()
  const numbers = lineNumbersIn(doc)
  doc.descendants((node, pos) => {
    if (!node.isTextblock) return true
    const { caption, numbered } = node.attrs
    const number = numbers.get(pos)?.fullNumber
    if (isLeftEmpty(node)) return false
    const text = liveText(node).trim()
    if (node.type.name === 'heading') {
      if (text)
        targets.push({ kind: 'heading', pos, label: trWith('عنوان: {0}', text), isNumbered: !!number })
    } else if (number && text && !caption) {
      // A paragraph without the `numbered` attribute that still has a number got it from the list
      // around it.
      const clauses = numbered ? targets : items
      clauses.push({
        kind: 'clause',
        pos,
        label: clauseLabel(number, firstUnits(text, MOST_LETTERS)),
        isNumbered: true,
      })
    } else if (caption) {
      // Counted before the text is looked at, so a caption without words is not offered but still
      // moves the count on.
      const count = (counts.get(caption) ?? 0) + 1
      counts.set(caption, count)
      // The running count stands in only where the caption has no number field: a fourth caption
      // with plain words gets 4.
      const { head, tail, number = count } = captionWords(doc, pos)
      const words = firstUnits(tail, MOST_LETTERS)
      const label = `${beforeNumber(head || caption)}${number}${words && `: ${words}`}`
      if (text) targets.push({ kind: 'caption', pos, label })
    }
    // The walk stops at lines, because their inline content has been read already.
    return false
  })
  // A bookmark counts as numbered when the line around it has a number; `before()` gives the
  // position of that line, which is the key in `numbers`.
  for (const { name, pos } of listBookmarks(doc))
    if (name !== COVER_MARK && !name.startsWith(HIDDEN))
      targets.push({
        kind: 'bookmark',
        pos,
        name,
        label: trWith('إشارة: {0}', name),
        isNumbered: numbers.has(doc.resolve(pos).before()),
      })
  for (const { kind, pos, label, struckBy } of collectNotes(doc, DEFAULT_NOTES, () => 1)) {
    if (struckBy !== undefined) continue
    targets.push({
      kind: 'note',
      pos,
      label: `${tr(kind === 'endnote' ? 'حاشية ختامية' : 'حاشية سفلية')} ${label}`,
    })
  }
  return [...targets, ...items]
}

/** It runs as its words do, also where the number has a letter of the other side: 1.1(a). */
function clauseLabel(number: string, words: string): string {
  // With Arabic words and the number 1(a) the sides differ, so the mark of the words' side goes in
  // front. A number without letters, such as 1, falls back to the side of the words and gets no
  // mark; nor do words that have no side.
  const side = letteredSide(null, words)
  const isOther = side && (letteredSide(null, number) ?? side) !== side
  return `${isOther ? SIDE_MARKS[side] : ''}${number} ${words}`
}

/** What a caption says before its number and after it. */
function captionWords(doc: PmNode, pos: number): { head: string; number?: string; tail: string } {
  const caption = doc.nodeAt(pos)!
  const words = (from: number, to?: number) => liveText(caption.cut(from, to)).trim()
  let offset = 0
  // The first number field that is not deleted divides the caption. Offsets count from the start
  // of its content, hence the `pos + 1` for a place in the document.
  for (const child of caption.children) {
    const { label, format } = child.attrs
    const end = offset + child.nodeSize
    if (child.type.name === 'seqField' && !isDeleted(child))
      return {
        head: words(0, offset),
        number: seqNumber(doc, pos + 1 + offset, label, format),
        tail: words(end).replace(/^:\s*/, ''),
      }
    offset = end
  }
  // Without a field all the words are the tail, and the undefined number lets the caller put in
  // its own count.
  return { head: '', tail: words(0) }
}

/** What a target can show of what was asked for. */
function showOf({ kind, isNumbered }: Target, show: string): string {
  // Page and position suit every target. A full number needs a numbered line; otherwise a note
  // gives its own number and the rest their text. A heading asked for `noteNumber` also falls back
  // to its text.
  if (show === 'page' || show === 'position') return show
  if (show === 'fullNumber') return isNumbered ? show : kind === 'note' ? 'noteNumber' : 'text'
  if (kind === 'note') return 'noteNumber'
  return kind === 'caption' && show !== 'noteNumber' ? show : 'text'
}

/** The name of the hidden bookmark at a block or note, placed when there is none; null when that was refused. */
function hiddenMark(editor: Editor, { kind }: Target, pos: number): string | null {
  const { doc, schema, tr } = editor.state
  // A block has its mark as the first thing inside it, a note directly before itself. For a
  // heading at 5 the place is 6.
  const place = kind === 'note' ? pos : pos + 1
  const $place = doc.resolve(place)
  const near = kind === 'note' ? $place.nodeBefore : $place.nodeAfter
  // A copied heading brings its bookmark along, and references go to the first of a name.
  const known = near?.type.name === 'bookmark' && near.attrs.name.startsWith(HIDDEN) && near.attrs.name
  // The name is used again only if its first holder is this very bookmark; otherwise the target
  // gets a new name of its own.
  if (known && findBookmark(doc, known)?.pos === (kind === 'note' ? pos - 1 : place)) return known
  const name = HIDDEN + crypto.randomUUID().replaceAll('-', '').slice(0, 10)
  editor.view.dispatch(tr.insert(place, schema.nodes.bookmark.create({ name })))
  // An unchanged document after the dispatch means that the insertion was refused.
  return editor.state.doc === doc ? null : name
}

export async function insertCrossReference(
  editor: Editor,
  dialogs: Pick<Dialogs, 'form' | 'info'>,
): Promise<void> {
  const targets = targetsOf(editor.state.doc)
  if (!targets.length)
    return dialogs.info('لا يوجد ما يُشار إليه', 'أضف عنوانًا أو إشارة مرجعية أو تسمية توضيحية أو حاشية أولًا.')
  // The value is the index because two targets may have the same label.
  const options = targets.map(({ label }, index) => ({ value: String(index), label, own: true }))
  const fields = [
    { name: 'target', label: 'الإشارة إلى', options, value: '0' },
    { name: 'show', label: 'إدراج', options: SHOWS, value: 'text' },
  ]
  const { answer, find } = await askFollowing(editor, () => dialogs.form('إسناد ترافقي', fields, 'إدراج'))
  if (!answer || editor.isDestroyed) return
  const target = targets[Number(answer.target)]
  // Positions in `targets` date from before the form, so they have to go through `find`, which
  // gives no number once the target is gone.
  const pos = target.name ? findBookmark(editor.state.doc, target.name)?.pos : find(target.pos)
  if (typeof pos !== 'number')
    return dialogs.info('إسناد ترافقي', 'حُذف العنصر الذي اخترته من جهاز آخر، فلم يُدرج الإسناد.')
  // The hidden bookmark and the reference go in within one `edit`. If the bookmark is refused
  // there is no name, and no reference is inserted either.
  edit(editor, () => {
    const name = target.name ?? hiddenMark(editor, target, pos)
    if (name) insert(editor, { type: 'crossRef', attrs: { target: name, show: showOf(target, answer.show) } })
  })
}

export const CROSS_REFERENCE: Command = {
  id: 'crossReference',
  label: 'إسناد ترافقي',
  icon: 'cross-reference',
  allowed: ({ editor }) => editor.isEditable,
  run: ({ editor, actions }) => insertCrossReference(editor, actions.dialogs),
}
