// Dragging a placed picture to another spot on its page.
import { NodeSelection, Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { findPosition, keepPosition } from '../../positions'
import { zoomOf } from '../measure/elements'

const THRESHOLD = 4 // screen px before a press becomes a drag

const placedFrame = (event: Event) =>
  (event.target as Element).closest?.<HTMLElement>('[data-object-placed]') ?? null

export const objectDrag = () =>
  new Plugin({
    key: new PluginKey('objectDrag'),
    props: {
      handleDOMEvents: {
        dragstart(_view, event) {
          if (!placedFrame(event)) return false
          event.preventDefault()
          return true
        },
        mousedown(view, event) {
          const frame = placedFrame(event)
          const isPlain = event.button === 0 && !event.ctrlKey && !event.metaKey
          const onHandle = (event.target as Element).closest?.('[data-resize-handle]')
          if (frame && isPlain && !onHandle && view.editable) follow(view, frame, event)
          return false // the editor still selects the picture
        },
      },
    },
  })

function follow(view: EditorView, frame: HTMLElement, press: MouseEvent): void {
  const pos = view.posAtDOM(frame, 0, -1)
  const start = [pos, pos - 1].find(at => at >= 0 && view.nodeDOM(at) === frame)
  if (start === undefined) return
  const kept = keepPosition(view.state, start)
  const zoom = zoomOf(view)
  const [left, top] = frame.dataset.objectPlaced!.split(',').map(Number) // where it is shown
  let isDragged = false

  const shiftOf = ({ clientX, clientY }: MouseEvent) => ({
    x: (clientX - press.clientX) / zoom,
    y: (clientY - press.clientY) / zoom,
  })
  const move = (event: MouseEvent) => {
    if (!event.buttons) {
      release(event) // let go outside the window
      return
    }
    const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
    isDragged ||= distance >= THRESHOLD
    const { x, y } = shiftOf(event)
    if (isDragged) frame.style.translate = `${x}px ${y}px`
  }
  const release = (event: MouseEvent) => {
    window.removeEventListener('mousemove', move)
    window.removeEventListener('mouseup', release)
    frame.style.translate = ''
    if (!isDragged || view.isDestroyed) return
    const at = findPosition(view.state, kept)
    const node = at === null ? null : view.state.doc.nodeAt(at)
    if (at === null || node?.type.name !== 'image') return
    const { x, y } = shiftOf(event)
    const posX = Math.round(left + x)
    const posY = Math.round(top + y)
    const tr = view.state.tr.setNodeMarkup(at, undefined, { ...node.attrs, posX, posY }, node.marks)
    view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, at)))
  }
  window.addEventListener('mousemove', move)
  window.addEventListener('mouseup', release)
}
