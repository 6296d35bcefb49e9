// Dragging a picture that has left its line to another spot on its page, and one beside the text with its caption.
import type { Editor } from '@tiptap/core'
import { NodeSelection, Plugin, PluginKey } from '@tiptap/pm/state'
import { seenSize } from '../../pictures'
import { findPosition, keepPosition } from '../../positions'
import { px, zoomOf } from '../measure/elements'
import { isSideBySide } from '../measure/upright'
import { isPositioned } from '../model/spots'
import { captionedAt } from './captionBox'
import { dropCaptioned, pageRect, paperUnder, spotOf, wrapOf } from './place'

const THRESHOLD = 4 // screen px before a press becomes a drag
const IN_REACH = 24 // screen px that stay on the paper: what lies beside it is neither seen nor printed

interface Grip {
  frame: HTMLElement
  pos: number
  /** Where it is shown, in page px. */
  left: number
  top: number
  isBoxed?: boolean
}

/** A picture in one box with its caption: both are dragged. */
function boxedGrip({ view }: Editor, target: Element): Grip | null {
  const box = target.closest<HTMLElement>('.text-box')
  const picture = box && target.closest('img')
  if (!picture) return null
  const near = view.posAtDOM(picture, 0, -1)
  const pos = [near, near - 1].find(at => at >= 0 && captionedAt(view.state.doc, at)?.isBoxed)
  return pos === undefined ? null : { frame: box, pos, left: 0, top: 0, isBoxed: true }
}

/** None for pictures in a line, which are dragged to another place in the text. */
function gripOf(editor: Editor, event: Event): Grip | null {
  const { view } = editor
  const frame = (event.target as Element).closest?.<HTMLElement>(
    '[data-object-placed], .img-wrap-left, .img-wrap-right',
  )
  if (!frame) return boxedGrip(editor, event.target as Element)
  const after = view.posAtDOM(frame, 0, -1)
  const pos = [after, after - 1].find(at => at >= 0 && view.nodeDOM(at) === frame)
  if (pos === undefined) return null
  if (frame.dataset.objectPlaced) {
    const [left, top] = frame.dataset.objectPlaced.split(',').map(Number)
    return { frame, pos, left, top }
  }
  const $pos = view.state.doc.resolve(pos)
  const rect = $pos.depth === 1 ? pageRect(editor, pos) : null
  if (!rect) return null
  const { posX, posY } = spotOf({ ...$pos.nodeAfter!.attrs, ...seenSize(editor, pos) }, rect)
  return { frame, pos, left: posX, top: posY }
}

export const objectDrag = (editor: Editor) =>
  new Plugin({
    key: new PluginKey('objectDrag'),
    props: {
      handleDOMEvents: {
        dragstart(_view, event) {
          if (!gripOf(editor, event)) return false
          event.preventDefault()
          return true
        },
        mousedown(view, event) {
          const isPlain = event.button === 0 && !event.ctrlKey && !event.metaKey
          const onHandle = (event.target as Element).closest?.('[data-resize-handle]')
          const grip = isPlain && !onHandle && view.editable ? gripOf(editor, event) : null
          if (grip) follow(editor, grip, event)
          return false // the editor still selects the picture
        },
      },
    },
  })

function follow(editor: Editor, { frame, pos, left, top, isBoxed }: Grip, press: MouseEvent): void {
  const { view } = editor
  const kept = keepPosition(view.state, pos)
  const zoom = zoomOf(view)
  let isDragged = false
  // An animation, because the editor would draw a box anew whose style changes.
  let shown: Animation | undefined

  const shiftOf = ({ clientX, clientY }: MouseEvent) => ({
    x: (clientX - press.clientX) / zoom,
    y: (clientY - press.clientY) / zoom,
  })
  /** The spot to which it was dragged, as if the pages stood under each other. */
  const spotAt = (dropped: DOMRect, event: MouseEvent) => {
    const { x, y } = shiftOf(event)
    const before = paperUnder(view, frame.getBoundingClientRect())
    const { page, paper } = paperUnder(view, dropped)
    const [least, most] = [paper.left + IN_REACH, paper.right - IN_REACH]
    const beside = Math.max(0, dropped.left - most) + Math.min(0, dropped.right - least)
    const along = paper.left - before.paper.left + beside
    const step = px(getComputedStyle(view.dom).getPropertyValue('--page-step'))
    const down = isSideBySide(view) ? (page - before.page) * step : 0
    return { posX: Math.round(left + x - along / zoom), posY: Math.round(top + y + down) }
  }
  const move = (event: MouseEvent) => {
    if (!event.buttons) {
      release(event) // let go outside the window
      return
    }
    const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
    isDragged ||= distance >= THRESHOLD
    const { x, y } = shiftOf(event)
    if (!isDragged) return
    shown?.cancel()
    shown = frame.animate({ translate: [`${x}px ${y}px`] }, { duration: 0, fill: 'forwards' })
  }
  const release = (event: MouseEvent) => {
    window.removeEventListener('mousemove', move)
    window.removeEventListener('mouseup', release)
    const dropped = frame.getBoundingClientRect()
    shown?.cancel()
    if (!isDragged || view.isDestroyed || !frame.isConnected) return
    const at = findPosition(view.state, kept)
    const node = at === null ? null : view.state.doc.nodeAt(at)
    if (at === null || node?.type.name !== 'image') return
    if (isBoxed) {
      editor.commands.setNodeSelection(at)
      dropCaptioned(editor, dropped)
      return
    }
    const { attrs, marks } = node
    const spot = spotAt(dropped, event)
    const own = isPositioned(attrs) ? {} : { wrapType: wrapOf(attrs), wrap: 'inline', z: attrs.z ?? 1 }
    const tr = view.state.tr.setNodeMarkup(
      at,
      undefined,
      { ...attrs, ...seenSize(editor, at), ...own, ...spot },
      marks,
    )
    view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, at)))
  }
  window.addEventListener('mousemove', move)
  window.addEventListener('mouseup', release)
}
