// Bookmarks that a line begins with, as Word sets one for each cross-reference, or ends with, as the last one of a cover. Nobody
// sees them, so what is typed over the line, or deleted from it, is its words alone: references go on leading there.
import { Extension } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, TextSelection } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { replaced } from '../../lib/selectedParagraphs'
import { leaveBookmarks } from '../input/besideSelected'
import { isFromSync } from '../positions'
import { bookmarksAt, isHiddenBookmark } from '../schema'
import { findBookmark } from './bookmarks'

/** The place beside the letter that a key deletes, or at the start of the line: past bookmarks that nobody sees. */
function beside($from: ResolvedPos, back: boolean): number {
  const start = $from.start()
  if (back && $from.pos <= start + bookmarksAt($from.doc.resolve(start))) return start
  let $place = $from
  while (isHiddenBookmark(back ? $place.nodeBefore : $place.nodeAfter))
    $place = $from.doc.resolve($place.pos + (back ? -1 : 1))
  return $place.pos
}

const isWordless = (node: PmNode | null): boolean =>
  !!node?.isTextblock && node.childCount > 0 && node.children.every(isHiddenBookmark)

/** The line that a key takes away though it still holds bookmarks: the caret's own, or the one that it is joined with. */
function wordlessLine({ doc, selection: { $from } }: EditorState, back: boolean): ResolvedPos | null {
  const beyond = doc.resolve(back ? $from.before() : $from.after())
  const neighbour = back ? beyond.nodeBefore : beyond.nodeAfter
  if (!neighbour?.isTextblock) return null
  if (isWordless($from.parent)) return $from
  const isAtEdge = $from.parentOffset === (back ? 0 : $from.parent.content.size)
  return isAtEdge && isWordless(neighbour) ? doc.resolve(beyond.pos + (back ? -1 : 1)) : null
}

/**
 * Whoever selects from the first letter of a line on to another one means the line: its bookmarks go with it. Else they would
 * stay behind, and references lead to the line that comes in its place. Words that are cut take them along too, and those that
 * are typed over leave them.
 */
function selectBookmarks({ state, dispatch }: EditorView, isMoved: boolean, isDeleted: boolean): void {
  const { doc, selection, tr } = state
  const { $from, anchor, to: end } = selection
  const { to } = isMoved || isDeleted ? selection : replaced(selection)
  if (!(selection instanceof TextSelection) || selection.empty || !$from.parent.isTextblock) return
  const start = $from.start()
  const size = bookmarksAt(doc.resolve(start))
  if (!size || $from.pos !== start + size || to < $from.end() || (to === $from.end() && !isMoved)) return
  const ends = anchor === end ? [end, start] : [start, end]
  dispatch(tr.setSelection(TextSelection.create(doc, ends[0], ends[1])))
}

/**
 * The browser puts the caret behind bookmarks that a line begins with, so a selection of the lines above ends there. They stay
 * with the words that follow them.
 */
function leaveNextBookmarks({ state, dispatch }: EditorView): void {
  const { doc, selection, tr } = state
  const { $to, from, to, anchor } = selection
  if (!(selection instanceof TextSelection) || !$to.parent.isTextblock) return
  const start = $to.start()
  if (from >= start || to === start || to > start + bookmarksAt(doc.resolve(start))) return
  const ends = anchor === to ? [start, from] : [from, start]
  dispatch(tr.setSelection(TextSelection.create(doc, ends[0], ends[1])))
}

/** A new line in front of the words is another one: it takes none of their bookmarks. */
function leaveToWords({ state: { tr }, dispatch }: EditorView): void {
  leaveBookmarks(tr)
  if (tr.selectionSet) dispatch(tr)
}

/** Whether it goes into the line with the caret, and neither parts it nor stands above it. */
function isWithinLine({ content, openStart }: Slice): boolean {
  let [inside, depth] = [content, 0]
  while (inside.childCount === 1 && depth < openStart) {
    inside = inside.firstChild!.content
    depth++
  }
  return inside.content.every(node => node.isInline)
}

const DELETING = ['Backspace', 'Delete', 'Enter']

const selectFirst = (isMoved: boolean) => (view: EditorView, event: Event) => {
  const isKey = event instanceof KeyboardEvent
  const isDeleted = isKey
    ? DELETING.includes(event.key)
    : event instanceof InputEvent && event.inputType.startsWith('delete')
  selectBookmarks(view, isMoved, isDeleted)
  // A selection that an arrow is to move on would stay at the line's start for ever.
  if (!isKey || isDeleted) leaveNextBookmarks(view)
  return false
}

export const LeadingBookmarks = Extension.create({
  name: 'leadingBookmarks',
  priority: 1000, // the keys of paragraphs ask whether the caret stands at the start
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          keydown: selectFirst(false),
          beforeinput: selectFirst(false),
          copy: selectFirst(true),
          cut: selectFirst(true),
          dragstart: selectFirst(true),
        },
        handleKeyDown(view, { key }) {
          const { state, dispatch } = view
          const { $from, empty } = state.selection
          if (key === 'Enter') leaveToWords(view)
          if (!empty || !$from.parent.isTextblock || (key !== 'Backspace' && key !== 'Delete')) return false
          const place = beside($from, key === 'Backspace')
          const line = wordlessLine(state, key === 'Backspace')
          // The lines around it would take them over, and references would lead there.
          if (line) dispatch(state.tr.delete(line.start(), line.end()))
          else if (place !== $from.pos)
            dispatch(state.tr.setSelection(TextSelection.create(state.doc, place)))
          return false
        },
        handlePaste(view, _event, slice) {
          if (!isWithinLine(slice)) leaveToWords(view)
          return false
        },
      },
      appendTransaction(transactions, { selection, doc: before }, { doc, tr, selection: now }) {
        const { $from, from, to, empty } = selection
        const isOther = transactions.some(one => isFromSync(one) || one.getMeta('uiEvent') === 'cut')
        if (empty || isOther || !$from.parent.isTextblock || !transactions.some(one => one.docChanged))
          return null
        const { children } = $from.parent
        const [start, end] = [$from.start(), $from.end()]
        const size = bookmarksAt(before.resolve(start))
        const last =
          end - children.length + 1 + children.findLastIndex(({ type }) => type.name !== 'bookmark')
        const lostOf = (bookmarks: readonly PmNode[]) =>
          bookmarks.filter(({ attrs }) => findBookmark(before, attrs.name) && !findBookmark(doc, attrs.name))
        const mapping = new Mapping(transactions.flatMap(one => one.mapping.maps))
        /** Words and bookmarks were both selected, and both are gone. */
        const isOver = (edge: number) => {
          const { deletedBefore, deletedAfter } = mapping.mapResult(edge)
          return from < edge && to > edge && deletedBefore && deletedAfter
        }
        const first = isOver(start + size) ? lostOf(children.slice(from - start, size)) : []
        const behind = isOver(last) && to <= end ? lostOf(children.slice(last - end)) : []
        if (!first.length && !behind.length) return null
        const { pos: place, deletedAfter } = mapping.mapResult($from.before())
        const line = doc.nodeAt(place)
        if (deletedAfter || !line?.inlineContent) return null // with its line
        const close = place + 1 + line.content.size
        tr.insert(close, behind)
        // What is typed next stands before them, too.
        if (now.empty && now.head === close) tr.setSelection(TextSelection.create(tr.doc, close))
        return tr.insert(place + 1 + (from - start), first)
      },
    }),
  ],
})
