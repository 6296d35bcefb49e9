// The frame of a selected picture: Word's way of resizing, the handle that turns it, its layout button.
import type { Editor, ResizableNodeView } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import { tr } from '../../i18n'
import { type DragEnd, startDrag } from '../../lib/drag'
import { pictureTransform, setImageAttrsAt } from './pictures'

/** Sent on the window with { x, y } in window px: where the screen shows its layout menu. */
export const LAYOUT_OPTIONS_EVENT = 'quorvel:layout-options'

const STEP_WITH_SHIFT = 15 // degrees
const MENU_GAP = 4 // px below the button

type GetPos = () => number | undefined
type Attrs = Record<string, any>

export function wordHandles(view: ResizableNodeView, editor: Editor, getPos: GetPos): void {
  resizeLikeWord(view)
  resizeUntilEscape(view)
  resizeAlongSides(view, editor, getPos)
  view.wrapper.append(rotateHandle(view, editor, getPos), layoutButton(editor, getPos))
}

/** Corners keep the proportions and sides stretch; Shift turns that round. */
function resizeLikeWord(view: ResizableNodeView): void {
  let corner = false
  let shift = false
  view.wrapper.addEventListener(
    'mousedown',
    event => {
      corner = !!(event.target as HTMLElement).dataset.resizeHandle?.includes('-')
      shift = event.shiftKey
    },
    true,
  )
  // The framework asks only whether Shift is held, and always keeps the proportions then.
  Object.defineProperty(view, 'isShiftKeyPressed', {
    get: () => corner !== shift,
    set: (held: boolean) => {
      shift = held
    },
  })
}

/** The framework knows no way back from a resize: it is told that nothing was resized. */
function resizeUntilEscape(view: ResizableNodeView): void {
  view.wrapper.addEventListener(
    'mousedown',
    press => {
      if (!(press.target as HTMLElement).dataset.resizeHandle) return
      const { style } = view.element
      const { width, height } = style
      const onEnd = (how: DragEnd) => {
        const commit = Reflect.get(view, 'onCommit')
        if (how !== 'dropped') Reflect.set(view, 'onCommit', () => undefined)
        Reflect.get(view, 'handleMouseUp')()
        Reflect.set(view, 'onCommit', commit)
        view.dom.style.translate = ''
        if (how !== 'dropped') Object.assign(style, { width, height })
      }
      startDrag(press, { onMove: Reflect.get(view, 'handleMouseMove'), onEnd })
    },
    true,
  )
}

/** The framework takes the way of the pointer for px of the page, and every picture for an upright one. */
function resizeAlongSides(view: ResizableNodeView, editor: Editor, getPos: GetPos): void {
  const resize: (dx: number, dy: number) => void = Reflect.get(view, 'handleResize')
  const value = (dx: number, dy: number) => {
    const { dom } = editor.view
    const zoom = dom.getBoundingClientRect().width / dom.offsetWidth
    const attrs = editor.state.doc.nodeAt(getPos() ?? 0)?.attrs ?? {}
    const { flipH, flipV } = attrs
    const angle = angleIn(attrs)
    const along = (dx * Math.cos(angle) + dy * Math.sin(angle)) / zoom
    const down = (dy * Math.cos(angle) - dx * Math.sin(angle)) / zoom
    resize.call(view, flipH ? -along : along, flipV ? -down : down)
    if (Reflect.get(view, 'isShiftKeyPressed'))
      keepProportions(view.element, Reflect.get(view, 'aspectRatio'))
    const { x, y } = shiftOf(view, attrs)
    view.dom.style.translate = `${x}px ${y}px`
  }
  Object.defineProperty(view, 'handleResize', { value })
}

const angleIn = ({ rotate }: Attrs) => ((Number(rotate) || 0) * Math.PI) / 180

/** How far a resize moves a picture with a spot of its own, so that the corner across from the handle stays. */
function shiftOf(view: ResizableNodeView, attrs: Attrs): { x: number; y: number } {
  const { dom, element } = view
  const handle: string | null = Reflect.get(view, 'activeHandle')
  if (!handle || !dom.dataset.objectPlaced) return { x: 0, y: 0 }
  const wider = (element.offsetWidth - Reflect.get(view, 'startWidth')) / 2
  const higher = (element.offsetHeight - Reflect.get(view, 'startHeight')) / 2
  // It is turned and mirrored around its centre: from there, that corner goes away by this much.
  const along = handle.includes('left') !== !!attrs.flipH ? wider : -wider
  const down = handle.includes('top') !== !!attrs.flipV ? higher : -higher
  const angle = angleIn(attrs)
  return {
    x: Math.round(-wider - along * Math.cos(angle) + down * Math.sin(angle)),
    y: Math.round(-higher - along * Math.sin(angle) - down * Math.cos(angle)),
  }
}

/** The spot to which a resize has taken a picture; nothing where it stays in its own, or has none. */
export function resizedSpot(view: ResizableNodeView, attrs: Attrs): Attrs {
  const { x, y } = shiftOf(view, attrs)
  if (!x && !y) return {}
  const { posX, posY, fromParagraph } = attrs
  const [left, top] = fromParagraph ? [posX, posY] : view.dom.dataset.objectPlaced!.split(',').map(Number)
  return { posX: Math.round(left + x), posY: Math.round(top + y), fromParagraph }
}

/** Where its column or its page lets it become no wider, a picture becomes no higher either. */
function keepProportions({ style, offsetWidth }: HTMLElement, ratio: number): void {
  if (offsetWidth >= Math.floor(Number.parseFloat(style.width))) return
  style.width = `${offsetWidth}px`
  style.height = `${offsetWidth / ratio}px`
}

/** The direction from the centre to a point: 0 straight above, growing clockwise. */
export function angleOf(dx: number, dy: number, stepped: boolean): number {
  const degrees = (Math.atan2(dx, -dy) * 180) / Math.PI
  const step = stepped ? STEP_WITH_SHIFT : 1
  return (((Math.round(degrees / step) * step) % 360) + 360) % 360
}

function rotateHandle(view: ResizableNodeView, editor: Editor, getPos: GetPos): HTMLElement {
  const handle = frameControl('span', 'rotate-handle', tr('استدارة'))
  handle.addEventListener('mousedown', press => {
    press.preventDefault()
    press.stopPropagation()
    if (press.button !== 0 || !editor.isEditable || !selectPicture(editor, getPos)) return
    const { attrs } = editor.state.doc.nodeAt(getPos()!)!
    const box = view.element.getBoundingClientRect()
    const centre = { x: box.left + box.width / 2, y: box.top + box.height / 2 }
    const frame = view.dom as HTMLElement
    const shown = frame.style.transform
    let rotate: number | null = null

    const turn = (move: MouseEvent) => {
      rotate = angleOf(move.clientX - centre.x, move.clientY - centre.y, move.shiftKey)
      frame.style.transform = pictureTransform({ ...attrs, rotate })
    }
    const end = (how: DragEnd) => {
      frame.style.transform = shown
      const pos = how === 'dropped' && !editor.isDestroyed ? getPos() : undefined
      if (rotate !== null && pos !== undefined) setImageAttrsAt(editor, pos, { rotate })
    }
    startDrag(press, { onMove: turn, onEnd: end })
  })
  return handle
}

function layoutButton(editor: Editor, getPos: GetPos): HTMLElement {
  const button = frameControl('button', 'layout-options', tr('خيارات التخطيط')) as HTMLButtonElement
  button.type = 'button'
  button.addEventListener('mousedown', event => {
    event.preventDefault()
    event.stopPropagation()
  })
  button.addEventListener('click', () => {
    if (!selectPicture(editor, getPos)) return
    const { left, bottom } = button.getBoundingClientRect()
    const detail = { x: left, y: bottom + MENU_GAP }
    window.dispatchEvent(new CustomEvent(LAYOUT_OPTIONS_EVENT, { detail }))
  })
  return button
}

function frameControl(tag: 'span' | 'button', className: string, label: string): HTMLElement {
  const control = document.createElement(tag)
  control.className = className
  control.contentEditable = 'false'
  control.title = label
  control.ariaLabel = label
  control.dataset.ui = ''
  return control
}

function selectPicture(editor: Editor, getPos: GetPos): boolean {
  const pos = getPos()
  const { doc, tr } = editor.state
  if (pos === undefined || doc.nodeAt(pos)?.type.name !== 'image') return false
  editor.view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)))
  return true
}
