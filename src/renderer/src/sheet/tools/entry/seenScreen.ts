// Whoever types from paper sees nothing of what others move. Whoever moves the pointer or scrolls looks at the screen.

import type { OpenListener } from '../../commands'

/** A pointer that goes less far was only pushed. In pixels. */
const FAR = 40

export const watchSeenScreen: OpenListener = ({ run }) => {
  let way = 0
  const closing = new AbortController()
  const options = { capture: true, passive: true, signal: closing.signal }
  const onMove = ({ movementX, movementY }: PointerEvent) => {
    way += Math.abs(movementX) + Math.abs(movementY)
    if (way < FAR) return
    way = 0
    run.see()
  }
  window.addEventListener('pointermove', onMove, options)
  window.addEventListener('wheel', () => run.see(), options)
  return () => closing.abort()
}
