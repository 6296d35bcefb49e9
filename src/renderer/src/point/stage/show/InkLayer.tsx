// The layer over a shown slide on which the speaker points, draws and erases.

import { memo, type PointerEvent, useRef, useState } from 'react'
import { type StagePoint, strokeErased, strokePath } from '../../ink'
import { STAGE_H } from '../../model'
import type { PointerTool, ShowStroke } from '../../show'

interface InkLayerProps {
  strokes: readonly ShowStroke[]
  tool: PointerTool
  color: string // of the pen
  laser: string
  stageW: number
  onStroke: (stroke: ShowStroke) => void
  onErase: (index: number) => void
}

const NIBS: Partial<Record<PointerTool, { width: number; alpha: number; color?: string }>> = {
  pen: { width: 4, alpha: 1 },
  highlighter: { width: 22, alpha: 0.4, color: '#ffff00' },
}

const Stroke = memo(function Stroke({ pts, color, width, alpha }: ShowStroke) {
  return (
    <path
      d={strokePath(pts)}
      stroke={color}
      strokeWidth={width}
      opacity={alpha}
      strokeLinecap={alpha < 1 ? 'square' : 'round'}
    />
  )
})

export function InkLayer({ strokes, tool, color, laser, stageW, onStroke, onErase }: InkLayerProps) {
  const [live, setLive] = useState<ShowStroke | null>(null)
  const [dot, setDot] = useState<StagePoint | null>(null)
  /** Moves can come faster than they are drawn. */
  const drawing = useRef<ShowStroke | null>(null)
  const erasedAt = useRef<StagePoint | null>(null)
  const draw = (stroke: ShowStroke | null) => {
    drawing.current = stroke
    setLive(stroke)
  }

  const pointOf = (
    event: PointerEvent,
    { clientX, clientY }: { clientX: number; clientY: number } = event,
  ) => {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    return { x: ((clientX - left) / width) * stageW, y: ((clientY - top) / height) * STAGE_H }
  }
  const erase = (at: StagePoint) => {
    const index = strokeErased(strokes, erasedAt.current ?? at, at)
    erasedAt.current = at
    if (index >= 0) onErase(index)
  }
  const down = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    const nib = NIBS[tool]
    if (nib) draw({ color, ...nib, pts: [pointOf(event)] })
    else if (tool === 'eraser') erase(pointOf(event))
  }
  const move = (event: PointerEvent) => {
    const at = pointOf(event)
    // The browser hands over one move for each frame, with the others inside it.
    const passed = event.nativeEvent
      .getCoalescedEvents()
      .slice(0, -1)
      .map(move => pointOf(event, move))
    if (drawing.current) draw({ ...drawing.current, pts: [...drawing.current.pts, ...passed, at] })
    else if (tool === 'laser') setDot(at)
    else if (tool === 'eraser' && event.buttons) erase(at)
  }
  const up = () => {
    if (drawing.current) onStroke(drawing.current)
    draw(null)
    erasedAt.current = null
  }

  return (
    <svg
      className="show-ink"
      data-tool={tool}
      viewBox={`0 0 ${stageW} ${STAGE_H}`}
      aria-hidden="true"
      onPointerDown={down}
      onPointerMove={move}
      onPointerUp={up}
      onPointerCancel={up}
      onPointerLeave={() => setDot(null)}
      onClick={event => event.stopPropagation()}
    >
      {strokes.map((stroke, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stroke has no state
        <Stroke key={i} {...stroke} />
      ))}
      {live && <Stroke {...live} />}
      {tool === 'laser' && dot && <circle cx={dot.x} cy={dot.y} r={9} color={laser} />}
    </svg>
  )
}
