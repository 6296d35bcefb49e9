// Pictures behind the text lie under its lines, where the pointer does not reach them. A click beside the lines takes hold
// of one, and so do two clicks where no letter stands.
import { NodeSelection, Plugin } from '@tiptap/pm/state'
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

export const picturesBehind = () =>
  new Plugin({
    view(view) {
      // The paper below the last line tells the editor nothing of a click.
      const onClick = (event: MouseEvent) => {
        const isInLine = (event.target as Element).closest(LINES) !== null
        const isMeant = isInLine ? event.detail === 2 && !isOnLetter(event) : event.detail === 1
        const pos = isMeant && !event.shiftKey && view.editable ? pictureUnder(view, event) : null
        if (pos !== null) view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)))
      }
      view.dom.addEventListener('click', onClick)
      return { destroy: () => view.dom.removeEventListener('click', onClick) }
    },
  })
