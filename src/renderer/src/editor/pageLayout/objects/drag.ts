// Dragging a picture that has left its line to another spot, and one beside the text with its caption.
import type { Editor } from '@tiptap/core'
import { NodeSelection, Plugin, PluginKey } from '@tiptap/pm/state'
import { type DragEnd, startDrag } from '../../../lib/drag'
import { dropPicks, pickedPositions } from '../../input/picks'
import { seenSize } from '../../pictures'
import { findPosition, keepPosition, pageAt } from '../../positions'
import { isPositioned } from '../../schema/spots'
import { asOneStep } from '../../undo/steps'
import { zoomOf } from '../measure/elements'
import { dropBetween, takeAlone } from './betweenLines'
import { captionedAt } from './captionBox'
import { placeOnPage } from './otherPage'
import { type Attrs, dropCaptioned, onPage, pageRect, paperUnder, spotOf, wrapOf } from './place'

const IN_REACH = 24 // screen px that stay on the paper: what lies beside it is neither seen nor printed

interface Grip {
  frame: HTMLElement
  pos: number
  /** Where it is shown, in px from the corner of a page. */
  left: number
  top: number
  page: number
  isBoxed?: boolean
  /** It stands between two lines, and comes between others. */
  isBetween?: boolean
}

/** A picture in one box with its caption: both are dragged. */
function boxedGrip({ view }: Editor, target: Element): Grip | null {
  const box = target.closest<HTMLElement>('.text-box')
  const picture = box && target.closest('[data-node="image"], [data-resize-container]')?.querySelector('img')
  if (!picture) return null
  const near = view.posAtDOM(picture, 0, -1)
  const pos = [near, near - 1].find(at => at >= 0 && captionedAt(view.state.doc, at)?.isBoxed)
  return pos === undefined ? null : { frame: box, pos, left: 0, top: 0, page: 1, isBoxed: true }
}

/** The browser's own dragging would stop the wheel. */
function betweenGrip({ view }: Editor, target: Element): Grip | null {
  const frame = target.closest<HTMLElement>('.img-wrap-block')
  if (!frame) return null
  const after = view.posAtDOM(frame, 0, -1)
  const pos = [after, after - 1].find(at => at >= 0 && view.nodeDOM(at) === frame)
  const isOwn = pos !== undefined && view.state.doc.resolve(pos).depth === 1
  return isOwn ? { frame, pos, left: 0, top: 0, page: 1, isBetween: true } : null
}

/** None for pictures in a line, which are dragged to another place in the text. */
function gripOf(editor: Editor, { target }: Event): Grip | null {
  if (!(target instanceof Element)) return null // words are dragged
  const { view } = editor
  const frame = target.closest<HTMLElement>('[data-object-placed], .img-wrap-left, .img-wrap-right')
  if (!frame) return boxedGrip(editor, target) ?? betweenGrip(editor, target)
  const after = view.posAtDOM(frame, 0, -1)
  const pos = [after, after - 1].find(at => at >= 0 && view.nodeDOM(at) === frame)
  if (pos === undefined) return null
  const $pos = view.state.doc.resolve(pos)
  if (frame.dataset.objectPlaced && !$pos.nodeAfter?.attrs.fromParagraph) {
    const [left, top] = frame.dataset.objectPlaced.split(',').map(Number)
    return { frame, pos, left, top, page: pageAt(editor, $pos.before()) }
  }
  const rect = $pos.depth === 1 ? pageRect(editor, pos) : null
  if (!rect) return null
  const { posX, posY } = spotOf({ ...$pos.nodeAfter!.attrs, ...seenSize(editor, pos) }, rect)
  return { frame, pos, left: posX, top: posY, page: rect.page }
}

/** `onRefused` is called when a page has no place for what is dropped there. */
export const objectDrag = (editor: Editor, onRefused: () => void) => {
  let held: Grip | null = null
  return new Plugin({
    key: new PluginKey('objectDrag'),
    props: {
      handleDOMEvents: {
        dragstart({ state }, event) {
          // Of a selected picture the browser may name the box around it instead, where it would leave its caption.
          const isAlone = state.selection instanceof NodeSelection
          const grip = gripOf(editor, event) ?? (isAlone ? held : null)
          // With Ctrl, one between lines is copied to another place in the text.
          if (!grip || (grip.isBetween && (event.ctrlKey || event.metaKey))) return false
          event.preventDefault()
          return true
        },
        mousedown(view, event) {
          held = null
          const isPlain = event.button === 0 && !event.ctrlKey && !event.metaKey
          const onHandle = (event.target as Element).closest?.('[data-resize-handle]')
          if (!isPlain || onHandle || !view.editable) return false
          const grip = gripOf(editor, event)
          held = grip
          const isInText = !grip || grip.isBetween || !view.state.selection.empty
          if (isInText && !event.shiftKey) takeAlone(view, event.target as Element)
          if (grip) follow(editor, grip, event, onRefused)
          else dropPicks(view)
          return false // the editor still selects the picture
        },
      },
    },
  })
}

/** The other picked pictures with a spot on the same page: they are dragged along. */
function pickedBeside(editor: Editor, held: number, page: number) {
  const { view } = editor
  const picks = pickedPositions(editor)
  if (!picks.includes(held)) return []
  return picks.flatMap(pos => {
    const frame = view.nodeDOM(pos)
    const own = view.state.doc.nodeAt(pos)?.attrs
    const attrs: Attrs | undefined = own && { ...own, ...onPage(editor, pos, own) }
    const isAlong = pos !== held && attrs && isPositioned(attrs) && view.state.doc.resolve(pos).depth === 1
    if (!isAlong || !(frame instanceof HTMLElement) || pageAt(editor, pos) !== page) return []
    const kept = keepPosition(view.state, pos)
    const width = frame.getBoundingClientRect().width / zoomOf(view)
    const move = (by: { x: number; y: number }, pages: number) => {
      const at = findPosition(view.state, kept)
      const spot = { posX: Math.round(attrs.posX + by.x), posY: Math.round(attrs.posY + by.y) }
      if (at !== null) placeOnPage(editor, at, page + pages, { ...attrs, ...spot }, width)
    }
    return [{ frame, move }]
  })
}

function follow(
  editor: Editor,
  { frame, pos, left, top, page: from, isBoxed, isBetween }: Grip,
  press: MouseEvent,
  onRefused: () => void,
): void {
  const { view } = editor
  const kept = keepPosition(view.state, pos)
  const others = isBoxed || isBetween ? [] : pickedBeside(editor, pos, from)
  const zoom = zoomOf(view)
  let isDragged = false
  // Animations, because the editor would draw a box anew whose style changes.
  let shown: Animation[] = []
  const restore = () => {
    for (const animation of shown) animation.cancel()
    shown = []
  }

  const corner = view.dom.getBoundingClientRect()
  /** As it was last seen: once the button is let go, the editor selects the picture and may scroll. */
  let shift = { x: 0, y: 0 }
  let pointer = press
  /** Where it was dropped, in px from the corner of the page there. */
  const spotAt = (dropped: DOMRect) => {
    const { page, paper } = paperUnder(view, dropped)
    const before = view.dom.querySelectorAll('.pw-header')[from - 1]?.getBoundingClientRect() ?? paper
    const [least, most] = [paper.left + IN_REACH, paper.right - IN_REACH]
    const beside = Math.max(0, dropped.left - most) + Math.min(0, dropped.right - least)
    const posX = left + shift.x + (before.left - paper.left - beside) / zoom
    const posY = top + shift.y + (before.top - paper.top) / zoom
    return { page, posX: Math.round(posX), posY: Math.round(posY) }
  }
  /** Keeps the picture under the pointer, also while the page scrolls under both of them. */
  const hold = () => {
    if (!isDragged) return
    const now = view.dom.getBoundingClientRect()
    shift = {
      x: (pointer.clientX - press.clientX + corner.left - now.left) / zoom,
      y: (pointer.clientY - press.clientY + corner.top - now.top) / zoom,
    }
    restore()
    const translate = [`${shift.x}px ${shift.y}px`]
    shown = [frame, ...others.map(other => other.frame)].map(each =>
      each.animate({ translate }, { duration: 0, fill: 'forwards' }),
    )
  }
  const move = (event: MouseEvent) => {
    pointer = event
    isDragged = true
    hold()
  }
  /** The wheel drags by itself; other scrolling may be none of the writer's. */
  const turn = () => {
    isDragged = true
  }
  const ended = new AbortController()
  const end = (how: DragEnd) => {
    ended.abort()
    const dropped = frame.getBoundingClientRect()
    restore()
    if (how !== 'dropped') return
    if (!isDragged) dropPicks(view)
    if (!(shift.x || shift.y) || view.isDestroyed || !frame.isConnected) return
    const at = findPosition(view.state, kept)
    const node = at === null ? null : view.state.doc.nodeAt(at)
    if (at === null || node?.type.name !== 'image') return
    if (isBoxed) {
      editor.commands.setNodeSelection(at)
      dropCaptioned(editor, dropped)
      return
    }
    if (isBetween) {
      dropBetween(editor, at, dropped)
      return
    }
    const { attrs } = node
    const { page, posX, posY } = spotAt(dropped)
    const own = isPositioned(attrs) ? {} : { wrapType: wrapOf(attrs), wrap: 'inline', z: attrs.z ?? 1 }
    const placed = { ...attrs, ...seenSize(editor, at), ...own, posX, posY, fromParagraph: false }
    const isPlaced = asOneStep(editor, () => {
      for (const other of others) other.move({ x: posX - left, y: posY - top }, page - from)
      const held = findPosition(view.state, kept)
      return held !== null && placeOnPage(editor, held, page, placed, dropped.width / zoom)
    })
    if (!isPlaced) onRefused()
  }
  const { signal } = ended
  window.addEventListener('wheel', turn, { signal, passive: true })
  window.addEventListener('scroll', hold, { signal, capture: true })
  startDrag(press, { isClickable: true, onMove: move, onEnd: end })
}
