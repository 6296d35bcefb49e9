// Pictures behind the text lie under its lines, where the pointer does not reach them. A click beside the lines takes hold
// of one, and so do two clicks where no letter stands. One in hand is pulled through the lines, while a click goes to them.
import { NodeSelection, Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

const LINES = 'p, h1, h2, h3, h4, h5, h6, li, pre, table'

interface Point {
  clientX: number
  clientY: number
}

function pictureUnder(view: EditorView, { clientX, clientY }: Point): number | null {
  const frame = document
    .elementsFromPoint(clientX, clientY)
    .map(element => element.closest('[data-object-placed]'))
    .find(found => found && view.dom.contains(found))
  if (!frame) return null
  const after = view.posAtDOM(frame, 0, -1)
  return [after, after - 1].find(at => at >= 0 && view.nodeDOM(at) === frame) ?? null
}

function isOnLetter({ clientX, clientY }: Point): boolean {
  const place = document.caretPositionFromPoint(clientX, clientY)
  if (place?.offsetNode.nodeType !== Node.TEXT_NODE) return false
  const letters = document.createRange()
  letters.setStart(place.offsetNode, Math.max(0, place.offset - 1))
  letters.setEnd(place.offsetNode, Math.min(place.offset + 1, place.offsetNode.nodeValue!.length))
  return [...letters.getClientRects()].some(
    ({ left, right, top, bottom }) =>
      left <= clientX && clientX <= right && top <= clientY && clientY <= bottom,
  )
}

const IN_HAND = '[data-object-free="behind"].ProseMirror-selectednode'
const TOOLS = '[data-resize-handle], .rotate-handle, .layout-options'
const MOVED = 4 // screen px from which a press is no click

/** The place in the line that lies over a picture in hand; null where none does. */
function placeInLine(view: EditorView, { clientX: left, clientY: top }: Point): number | null {
  const { dom } = view
  dom.classList.add('under-pictures')
  const line = document.elementFromPoint(left, top)?.closest(LINES)
  const place = line && dom.contains(line) ? view.posAtCoords({ left, top }) : null
  dom.classList.remove('under-pictures')
  return place?.pos ?? null
}

export const picturesBehind = () =>
  new Plugin({
    view(view) {
      // The editor may let go of the picture before the click comes.
      let press = { clientX: 0, clientY: 0, isInHand: false }
      const onPress = ({ clientX, clientY, target }: MouseEvent) => {
        const isInHand = (target as Element).closest(IN_HAND) !== null
        press = { clientX, clientY, isInHand: isInHand && !(target as Element).closest(TOOLS) }
      }
      const goToLine = (event: MouseEvent) => {
        const isClick = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) < MOVED
        const place = isClick ? placeInLine(view, event) : null
        if (place === null) return
        const { doc, tr } = view.state
        const caret = TextSelection.near(doc.resolve(place))
        const { $from } = caret
        const line = event.detail > 2 && TextSelection.create(doc, $from.start(), $from.end())
        view.dispatch(tr.setSelection(line || caret))
      }
      // The paper below the last line tells the editor nothing of a click.
      const onClick = (event: MouseEvent) => {
        if (press.isInHand) {
          goToLine(event)
          return
        }
        const target = event.target as Element
        if (target.closest(IN_HAND)) return
        const isInLine = target.closest(LINES) !== null
        const isMeant = isInLine ? event.detail === 2 && !isOnLetter(event) : event.detail === 1
        const pos = isMeant && !event.shiftKey && view.editable ? pictureUnder(view, event) : null
        if (pos !== null) view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)))
      }
      view.dom.addEventListener('mousedown', onPress, true)
      view.dom.addEventListener('click', onClick)
      return {
        destroy: () => {
          view.dom.removeEventListener('mousedown', onPress, true)
          view.dom.removeEventListener('click', onClick)
        },
      }
    },
  })
