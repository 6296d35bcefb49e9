// A drag: it follows the pointer from a press until the button is let go, wherever that happens.

import { useCallback, useEffect, useRef } from 'react'

/** Given up with Escape, everything is to be as it was before the press. Lost: the system took the pointer or the window. */
export type DragEnd = 'dropped' | 'givenUp' | 'lost'

export interface Drag {
  /** It can be clicked as well: a hand that trembles drags nothing. */
  isClickable?: boolean
  /** Not called for a press that is let go where it was. */
  onMove?: (event: PointerEvent) => void
  /** Called once, whatever happens. */
  onEnd?: (how: DragEnd) => void
}

/** A `pointerdown` or `mousedown`, also one of React's. */
export interface Press {
  type: string
  button: number
  target: EventTarget | null
  clientX: number
  clientY: number
  pointerId?: number
}

const TREMBLE = 3 // px on screen
const MAIN_BUTTON = 1 // in `buttons`

/** Those whose button is held, also after they were given up: a key that is held repeats. */
const held = new Set<() => void>()

function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || !held.size) return
  event.preventDefault()
  event.stopImmediatePropagation() // whatever Escape does otherwise waits
  for (const giveUp of held) giveUp()
}

/** Before a window's other listeners, such as the keys of a show: they hear nothing of the key. */
export function hearEscape(view: Window): void {
  view.addEventListener('keydown', onKeyDown, true)
}
if (typeof window !== 'undefined') hearEscape(window)

/**
 * Begins at a press of the main button. Gives the function that gives the drag up.
 *
 * The editor of texts hears the mouse, and after it has let go it still selects what was pressed. A drag that begins with
 * `mousedown` therefore follows the mouse, and ends behind the editor; all others follow their pointer, before others.
 */
export function startDrag(press: Press, { isClickable, onMove, onEnd }: Drag): () => void {
  if (press.button !== 0) return () => undefined
  const isMouse = press.type === 'mousedown'
  const target = press.target as Element
  const view = target.ownerDocument.defaultView ?? window // the audience of a show has a window of its own
  const listening = new AbortController()
  let isRunning = true
  let isMoving = false

  const end = (how: DragEnd) => {
    if (!isRunning) return
    isRunning = false
    onEnd?.(how)
  }
  const giveUp = () => end('givenUp')
  const letGo = (how: DragEnd) => {
    listening.abort()
    held.delete(giveUp)
    end(how)
  }
  const isOther = ({ pointerId }: PointerEvent) => !isMouse && pointerId !== press.pointerId
  const listen = (type: string, act: (event: any) => void, capture = true) =>
    view.addEventListener(type, act, { capture, signal: listening.signal })

  listen(isMouse ? 'mousemove' : 'pointermove', (event: PointerEvent) => {
    if (isOther(event)) return
    if (!(event.buttons & MAIN_BUTTON)) {
      letGo('dropped') // where nobody heard of it
      return
    }
    const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
    if (!isMoving && distance <= (isClickable ? TREMBLE : 0)) return
    // The cursor stays as it is. At the press it would take double clicks from what was pressed.
    if (!isMoving && !isMouse && event.isTrusted && target.isConnected)
      target.setPointerCapture(event.pointerId)
    isMoving = true
    event.stopPropagation()
    if (isRunning) onMove?.(event)
  })
  listen('pointerup', (event: PointerEvent) => {
    if (isOther(event)) return
    if (!isRunning) event.stopPropagation() // it ends nothing any more, such as the selection that a painter waits for
    if (!isMouse) letGo('dropped')
  })
  if (isMouse) listen('mouseup', () => letGo('dropped'), false)
  listen('pointercancel', event => isOther(event) || letGo('lost'))
  listen('pointerdown', (event: PointerEvent) => {
    if (!isOther(event)) return letGo('dropped')
    event.preventDefault() // a second finger, or the hand that holds the pen
    event.stopPropagation()
  })
  listen('blur', () => end('lost'), false) // of the window: those of its elements do not bubble
  held.add(giveUp)
  return giveUp
}

/** For components: what is dragged goes with them. */
export function useDrag(): typeof startDrag {
  const giveUp = useRef<() => void>(null)
  useEffect(() => () => giveUp.current?.(), [])
  return useCallback((press, drag) => {
    giveUp.current = startDrag(press, drag)
    return giveUp.current
  }, [])
}

/** For what the browser drags: a quick hand lets go on a place that it has only just come to, and nobody asked there. */
export const takesDrops = <Event>(onOver: (event: Event) => unknown) => ({
  onDragEnter: onOver,
  onDragOver: onOver,
})
