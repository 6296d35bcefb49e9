// Dragging a picture through the text to another line. One that stands alone between two lines leaves no line cut there.
import type { Editor } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { NodeSelection, type Transaction } from '@tiptap/pm/state'
import { dropPoint } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { isPositioned } from '../../schema/spots'

/** A picture that is pressed is dragged alone, and not with the text that is selected around it. */
export function takeAlone(view: EditorView, target: Element): void {
  const { selection, doc, tr } = view.state
  const frame = target.closest('[data-node="image"], [data-resize-container]')
  if (!frame) return
  const after = view.posAtDOM(frame, 0, -1)
  const at = [after, after - 1].find(pos => pos >= 0 && doc.nodeAt(pos)?.type.name === 'image')
  const isTaken = selection instanceof NodeSelection && selection.from === at
  if (at !== undefined && !isTaken) view.dispatch(tr.setSelection(NodeSelection.create(doc, at)))
}

/** To be called when a picture is let go; what it gives, once the picture stands in its new place. */
export function dropInText(editor: Editor): () => void {
  const { $from, node } = editor.state.selection as NodeSelection
  const isAlone = node?.type.name === 'image' && $from.depth === 1 && $from.parent.childCount === 1
  let line = isAlone ? $from.before() : null
  const follow = ({ transaction }: { transaction: Transaction }) => {
    line = line === null ? null : transaction.mapping.map(line)
  }
  editor.on('transaction', follow)
  return () => {
    if (!editor.isDestroyed) {
      goUnderLine(editor)
      closeLine(editor, line)
    }
    editor.off('transaction', follow)
  }
}

/** The picture that stands alone between two lines at `pos` was let go with its upper edge at another line. */
export function dropBetween(editor: Editor, pos: number, { left, width, top }: DOMRect): void {
  const { view } = editor
  const { doc, tr } = view.state
  const picture = doc.nodeAt(pos)
  const under = view.posAtCoords({ left: left + width / 2, top })?.pos
  if (!picture || under === undefined) return
  const to = dropPoint(doc, under, new Slice(Fragment.from(picture), 0, 0)) ?? under
  if (to === pos || to === pos + 1) return
  editor.commands.setNodeSelection(pos)
  const settle = dropInText(editor)
  const at = tr.delete(pos, pos + 1).mapping.map(to)
  tr.insert(at, picture)
  view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, at)))
  settle()
}

/** The paragraph that held nothing but the picture goes with it. */
function closeLine({ view }: Editor, pos: number | null): void {
  const { doc, tr } = view.state
  const line = pos === null ? null : doc.nodeAt(pos)
  if (line?.isTextblock && !line.childCount) view.dispatch(tr.delete(pos!, pos! + line.nodeSize))
}

/** Takes the selected picture from the middle of a line to its end. */
export function goUnderLine({ view }: Editor): void {
  const { selection, doc, tr } = view.state
  const picture = selection instanceof NodeSelection ? selection.node : null
  if (picture?.type.name !== 'image' || picture.attrs.wrapType !== 'topBottom') return
  const { $from, from, to } = selection
  if (isPositioned(picture.attrs) || !$from.parentOffset || !doc.resolve(to).nodeAfter) return
  view.dispatch(tr.delete(from, to)) // the line closes
  const moved = view.state.tr
  const at = endOfLine(view, from)
  moved.insert(at, picture)
  view.dispatch(moved.setSelection(NodeSelection.create(moved.doc, at)))
}

/** The place before the first letter that stands lower than the one before `pos`. */
function endOfLine(view: EditorView, pos: number): number {
  const { bottom } = view.coordsAtPos(pos, -1)
  let [low, high] = [pos, view.state.doc.resolve(pos).end()]
  while (low < high) {
    const middle = (low + high) >> 1
    const next = view.coordsAtPos(middle, 1)
    if ((next.top + next.bottom) / 2 > bottom) high = middle
    else low = middle + 1
  }
  return low
}
