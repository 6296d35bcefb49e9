// A press where a page has no text, below its last line or in its bands: the caret goes to the nearest line of the page. One
// without any line gets one when something is typed.
import { GapCursor } from '@tiptap/pm/gapcursor'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type DragEnd, startDrag } from '../../lib/drag'
import { endsPage, isBreak, isOnEmptyPage } from '../schema'

const EMPTY = '.pw-fill, .pw-ground'
const BANDS = '.pw-header, .pw-footer'
/** What stands above the text of its page. */
const ABOVE = '.pw-header, .pw-share'

const isEmpty = (element: Element) => element.matches(EMPTY) || !!element.closest(BANDS)

type Place = ReturnType<EditorView['posAtCoords']>
type Point = Parameters<EditorView['posAtCoords']>[0]

/** Page widgets keep their events from the editor, so this listens by itself. Gives the function that ends it. */
export function watchEmptyPage(view: EditorView): () => void {
  const onPress = (event: MouseEvent) => {
    const { target } = event
    if (event.button !== 0 || event.defaultPrevented || !(target instanceof Element)) return
    const pos = isEmpty(target) ? nearestPlace(view, target, event.clientX) : null
    if (pos === null) return
    event.preventDefault()
    const { selection } = view.state
    const anchor = event.shiftKey ? selection.anchor : pos
    select(view, anchor, pos)
    view.focus()
    dragFrom(view, event, anchor, selection)
  }
  view.dom.addEventListener('mousedown', onPress)
  const { posAtCoords } = view
  view.posAtCoords = point => placeAtFoot(view, point) ?? posAtCoords.call(view, point)
  return () => view.dom.removeEventListener('mousedown', onPress)
}

/** What is dropped under the last block of a page comes behind that block, and not behind the break that ends the page. */
function placeAtFoot(view: EditorView, { left, top }: Point): Place {
  const empty = document.elementFromPoint(left, top)
  const widget = empty && isEmpty(empty) && !empty.closest(ABOVE) && empty.closest('.ProseMirror-widget')
  if (!widget || !view.dom.contains(widget)) return null
  const $pos = behindLast(view.state.doc.resolve(view.posAtDOM(widget, 0)))
  return $pos.depth ? null : { pos: $pos.pos, inside: -1, affinity: 0 }
}

/**
 * From the end of a page, back over the break there. What stands before it ends a section above, as one of two columns, or
 * the page before.
 */
function behindLast($end: ResolvedPos): ResolvedPos {
  let $pos = $end
  let hasEnded = false
  while ($pos.nodeBefore && isBreak($pos.nodeBefore) && !hasEnded) {
    hasEnded = endsPage($pos.nodeBefore)
    $pos = $pos.doc.resolve($pos.pos - 1)
  }
  return $pos
}

/** Without a line to write in: on an empty page, or between a block without letters, such as the contents, and the end of its page. */
function hasNoLine($pos: ResolvedPos): boolean {
  const { nodeBefore: above, nodeAfter: below } = $pos
  const isBelowBlock = !!above?.isAtom && above.isBlock
  return isOnEmptyPage($pos) || (isBelowBlock && !!below && endsPage(below) && !$pos.depth)
}

function select(view: EditorView, anchor: number, head: number): void {
  const { doc, tr } = view.state
  const at = (pos: number) => doc.resolve(Math.min(pos, doc.content.size))
  const $head = at(head)
  const isAlone = anchor === head && hasNoLine($head)
  view.dispatch(tr.setSelection(isAlone ? new GapCursor($head) : TextSelection.between(at(anchor), $head)))
}

function nearestPlace(view: EditorView, empty: Element, x: number): number | null {
  const widget = empty.closest('.ProseMirror-widget')
  if (!widget) return null
  const side = empty.closest(ABOVE) ? 1 : -1
  const $widget = view.state.doc.resolve(view.posAtDOM(widget, 0))
  const $page = side > 0 ? $widget : behindLast($widget)
  if (hasNoLine($page)) return $page.pos
  const near = Selection.findFrom($widget, side, true) ?? Selection.findFrom($widget, -side, true)
  if (!near) return null
  // A page's end inside a paragraph: its own position counts as the start of the lower line.
  const edge = $widget.parent.inlineContent && side < 0 ? near.head - 1 : near.head
  const { top, bottom } = view.coordsAtPos(edge, side)
  const found = view.posAtCoords({ left: x, top: (top + bottom) / 2 })?.pos ?? edge
  const { $head } = near
  return found >= $head.start() && found <= $head.end() && (found - edge) * side >= 0 ? found : edge
}

function dragFrom(view: EditorView, press: MouseEvent, anchor: number, before: Selection): void {
  const onMove = ({ clientX, clientY, target }: MouseEvent) => {
    if (view.isDestroyed) return
    const head =
      target instanceof Element && isEmpty(target)
        ? nearestPlace(view, target, clientX)
        : view.posAtCoords({ left: clientX, top: clientY })?.pos
    if (typeof head === 'number') select(view, anchor, head)
  }
  const onEnd = (how: DragEnd) => {
    if (how === 'givenUp' && !view.isDestroyed) select(view, before.anchor, before.head)
  }
  startDrag(press, { onMove, onEnd })
}
