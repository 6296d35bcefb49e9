// Keys at blocks that have no letters: the caret passes a break like the end of a line, and what is typed while such a
// block is selected goes beside it. In its place it would take the columns of whole pages away. So it does at pictures that
// have left their line, which often are still selected after a drag.
import { Extension } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import {
  type EditorState,
  NodeSelection,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { cellAround, nextCell } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { isBreak, isOnEmptyPage } from '../schema'
import { isOutOfLineSelected } from '../schema/spots'

export const BreakKeys = Extension.create({
  name: 'breakKeys',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, event) {
          const beside = isWriting(event) && besideKept(view.state)
          if (beside) view.dispatch(beside)
          const passed = beside ? null : beyondBreaks(view, event)
          if (passed) view.dispatch(view.state.tr.setSelection(passed).scrollIntoView())
          return passed !== null // a letter is still written, from its new place
        },
        // Text that no key announced, as from a macro.
        handleTextInput(view, _from, _to, text) {
          const beside = besideKept(view.state)
          if (beside) view.dispatch(beside.insertText(text).scrollIntoView())
          return beside !== null
        },
      },
    }),
  ],
})

const NAMED_KEY = /^[A-Z][A-Za-z\d]+$/

/** Letters (one key writes لا), or a key that an input method takes. */
export const isWriting = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  !ctrlKey && !altKey && !metaKey && (!NAMED_KEY.test(key) || key === 'Process' || key === 'Dead')

/** Whether an arrow to the side leads back in the text; null for other keys. */
export function leadsBack(view: EditorView, { key }: KeyboardEvent): boolean | null {
  if (key !== 'ArrowLeft' && key !== 'ArrowRight') return null
  const { node } = view.domAtPos(view.state.selection.head)
  const block = node instanceof Element ? node : node.parentElement
  const isRtl = block !== null && getComputedStyle(block).direction === 'rtl'
  return (key === 'ArrowLeft') !== isRtl
}

/**
 * The caret behind the selected picture, or in the line behind the selected block, else in the one before it, else in a new
 * one. Contents get a new line above them: a document may begin with them, and its title has no other way in. So does the
 * place beside a table that has no line.
 */
export function besideKept({
  doc,
  selection,
  schema,
  tr,
}: Pick<EditorState, 'doc' | 'selection' | 'schema' | 'tr'>): Transaction | null {
  const inNewLine = (at: number) => {
    tr.insert(at, schema.nodes.paragraph.create())
    return tr.setSelection(TextSelection.create(tr.doc, at + 1))
  }
  if (selection instanceof GapCursor) return inNewLine(selection.from)
  if (isOutOfLineSelected(selection)) return tr.setSelection(TextSelection.create(doc, selection.to))
  if (!(selection instanceof NodeSelection) || !selection.node.isBlock || !selection.node.isLeaf) return null
  const { $from, $to, from, to, node } = selection
  const isContents = node.type.name === 'tableOfContents'
  const isLine = (next: Node | null) => !isContents && next?.isTextblock
  if (isLine($to.nodeAfter)) return tr.setSelection(TextSelection.create(doc, to + 1))
  if (isLine($from.nodeBefore)) return tr.setSelection(TextSelection.create(doc, from - 1))
  return inNewLine(isContents ? from : to)
}

/** Where an arrow leads that would select a break; null for all others. */
function beyondBreaks(view: EditorView, event: KeyboardEvent): Selection | null {
  const { selection, doc } = view.state
  const { $head, empty } = selection
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event
  const isPlain = !shiftKey && !ctrlKey && !altKey && !metaKey
  const isUpright = key === 'ArrowUp' || key === 'ArrowDown'
  const isBack = isUpright ? key === 'ArrowUp' : leadsBack(view, event)
  const isBetween = selection instanceof GapCursor
  if (isBack === null || !isPlain || !empty || !(isBetween || $head.parent.isTextblock)) return null
  const way = isBack ? -1 : 1
  const next = (pos: number) => Selection.findFrom(doc.resolve(pos), way)
  const isAtBreak = (found: Selection | null) => found instanceof NodeSelection && isBreak(found.node)
  const side = isUpright ? (isBack ? 'up' : 'down') : isBack ? 'backward' : 'forward'
  let found = next(isBetween ? $head.pos : edgeOf($head, way, isUpright))
  if (!isAtBreak(found) || !(isBetween || view.endOfTextblock(side))) return null
  while (found && isAtBreak(found)) {
    const [near, far] = isBack ? [found.to, found.from] : [found.from, found.to]
    const stop = [near, far].find(pos => pos !== $head.pos && hasNoLine(doc.resolve(pos)))
    if (stop !== undefined) return new GapCursor(doc.resolve(stop))
    found = next(far)
  }
  return found && isUpright ? straightBelow(view, found) : found
}

/** Where the caret's line ends; for an upright key in the outer row of a table, where that does. */
function edgeOf($head: ResolvedPos, way: 1 | -1, isUpright: boolean): number {
  const edge = way > 0 ? $head.after() : $head.before()
  const $cell = isUpright && cellAround($head)
  if (!$cell || nextCell($cell, 'vert', way)) return edge
  const isOuter = edge === (way > 0 ? $cell.pos + $cell.nodeAfter!.nodeSize - 1 : $cell.pos + 1)
  if (!isOuter) return edge
  return way > 0 ? $cell.after(-1) : $cell.before(-1)
}

/**
 * Between a break and a table stands no line, and none on a page between two breaks: the caret stops there, and what is
 * typed gets one.
 */
const hasNoLine = ($pos: ResolvedPos) =>
  isOnEmptyPage($pos) || [$pos.nodeBefore, $pos.nodeAfter].some(node => node?.type.name === 'table')

/** In the line of a caret, the place under or above the one where the caret stands now. */
export function straightBelow(view: EditorView, found: Selection): Selection {
  if (!(found instanceof TextSelection)) return found
  const { $head } = view.state.selection
  // Behind an Arabic word with marks of its own, the place before what follows is found at the word's beginning.
  const { left } = view.coordsAtPos($head.pos, $head.parentOffset ? -1 : 1)
  const { top, bottom } = view.coordsAtPos(found.head)
  const pos = view.posAtCoords({ left, top: (top + bottom) / 2 })?.pos
  const $pos = pos === undefined ? found.$head : view.state.doc.resolve(pos)
  return $pos.sameParent(found.$head) ? new TextSelection($pos) : found
}
