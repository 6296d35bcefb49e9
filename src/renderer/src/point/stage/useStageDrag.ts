// A drag on the stage, from the press to the release. Only the release reaches the deck.

import { useState } from 'react'
import { flushSync } from 'react-dom'
import { type DragEnd, type Press, useDrag } from '../../lib/drag'
import { type Drag, type Frames, type Point, type Preview, previewOf } from './gestures'

/** Where the pointer is in the window. */
export type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>

interface StagePress {
  onDrop: (frames: Frames) => void
  /** It was let go where it was. */
  onClick: () => void
}

export function useStageDrag(stagePoint: (event: Pointer) => Point) {
  const [preview, setPreview] = useState<Preview | null>(null)
  const startDrag = useDrag()

  const beginDrag = (press: Press, held: Omit<Drag, 'start'>, { onDrop, onClick }: StagePress) => {
    let start: Point
    let last: Preview | null = null
    const onMove = (event: PointerEvent) => {
      // Only the pointer begins a drag, not a stage that has moved under it since the press.
      if (!last) start = stagePoint(press)
      last = previewOf({ ...held, start }, stagePoint(event), event)
      flushSync(() => setPreview(last)) // in the frame of the move, not in the next
    }
    const onEnd = (how: DragEnd) => {
      setPreview(null)
      if (how !== 'dropped') return
      if (last) onDrop(last.frames)
      else onClick()
    }
    startDrag(press, { isClickable: true, onMove, onEnd })
  }
  return { preview, beginDrag }
}
