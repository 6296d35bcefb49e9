// A drag on the stage, from the press to the release. Only the release reaches the deck.

import { useCallback, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { onGivenUp } from '../../lib/givingUp'
import { type Drag, type Frames, type Point, type Preview, previewOf } from './gestures'

/** In stage pixels: a click that wiggles less moves nothing. */
const THRESHOLD = 3

/** Where the pointer is in the window. */
export type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>

export function useDrag(stagePoint: (event: Pointer) => Point) {
  const [preview, setPreview] = useState<Preview | null>(null)
  const running = useRef<AbortController>(null)

  const end = useCallback(() => {
    running.current?.abort()
    setPreview(null)
  }, [])
  useEffect(() => end, [end])

  // The window listens in place of a pointer capture, which would take double clicks from the elements.
  const beginDrag = (press: Pointer, held: Omit<Drag, 'start'>, onDrop: (frames: Frames) => void) => {
    end()
    running.current = new AbortController()
    const options = { signal: running.current.signal }
    let start: Point
    let last: Preview | null = null
    const onMove = (event: PointerEvent) => {
      const to = stagePoint(event)
      // Only the pointer begins a drag, not a stage that has moved under it since the press.
      if (!last) start = stagePoint(press)
      if (!last && Math.abs(to.x - start.x) + Math.abs(to.y - start.y) < THRESHOLD) return
      last = previewOf({ ...held, start }, to, event)
      flushSync(() => setPreview(last)) // in the frame of the move, not in the next
    }
    const onRelease = () => {
      end()
      if (last) onDrop(last.frames)
    }
    window.addEventListener('pointermove', onMove, options)
    window.addEventListener('pointerup', onRelease, options)
    window.addEventListener('pointercancel', end, options)
    onGivenUp(options.signal, end)
  }
  return { preview, beginDrag }
}
