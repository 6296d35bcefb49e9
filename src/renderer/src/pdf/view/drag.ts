// The one pointer routine behind every drag on a page.

import type { PointerEvent } from 'react'

const DRAG_THRESHOLD = 4 // px on screen: less is a click

interface Drag {
  /** How far the pointer has come, in page units. */
  onMove: (dx: number, dy: number) => void
  onRelease: (dragged: boolean, dx: number, dy: number) => void
}

export function trackDrag(event: PointerEvent<HTMLElement>, zoom: number, { onMove, onRelease }: Drag): void {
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
  const end = (last: globalThis.PointerEvent) => {
    element.removeEventListener('pointermove', move)
    element.removeEventListener('pointerup', end)
    element.removeEventListener('pointercancel', end)
    onRelease(dragged, ...distance(last))
  }
  element.setPointerCapture(pointerId)
  element.addEventListener('pointermove', move)
  element.addEventListener('pointerup', end)
  element.addEventListener('pointercancel', end)
}
