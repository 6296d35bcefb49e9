// The one pointer routine behind every drag on a page.

import type { PointerEvent } from 'react'
import { onGivenUp } from '../../lib/givingUp'

const DRAG_THRESHOLD = 4 // px on screen: less is a click

interface Drag {
  /** How far the pointer has come, in page units. */
  onMove: (dx: number, dy: number) => void
  onRelease: (dragged: boolean, dx: number, dy: number) => void
  onGiveUp: () => void
}

export function trackDrag(
  event: PointerEvent<HTMLElement>,
  zoom: number,
  { onMove, onRelease, onGiveUp }: Drag,
): void {
  if (event.button !== 0) return
  event.preventDefault()
  event.stopPropagation()
  // An open text ends first: its words belong to what is dragged next.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  const { currentTarget: element, pointerId, clientX, clientY } = event
  let dragged = false
  const distance = (move: globalThis.PointerEvent) =>
    [(move.clientX - clientX) / zoom, (move.clientY - clientY) / zoom] as const
  const move = (next: globalThis.PointerEvent) => {
    dragged ||= Math.hypot(next.clientX - clientX, next.clientY - clientY) >= DRAG_THRESHOLD
    if (dragged) onMove(...distance(next))
  }
  const ended = new AbortController()
  const end = (last: globalThis.PointerEvent) => {
    ended.abort()
    onRelease(dragged, ...distance(last))
  }
  const { signal } = ended
  element.setPointerCapture(pointerId)
  element.addEventListener('pointermove', move, { signal })
  element.addEventListener('pointerup', end, { signal })
  element.addEventListener('pointercancel', end, { signal })
  onGivenUp(signal, () => {
    ended.abort()
    onGiveUp()
  })
}
