// The layer over a shown slide on which the speaker points, draws and erases.

import { memo, type PointerEvent, useEffect, useRef, useSyncExternalStore } from 'react'
import { type StagePoint, strokeErased, strokePath } from '../../ink'
import { STAGE_H } from '../../model'
import { LASER_COLOR, PEN_COLOR, type PointerTool, type ShowStroke } from '../../show'
import type { ShowProps } from './controls'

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

/** The speaker's slide and the audience's have one each, and draw the same. */
export function InkLayer({ show }: ShowProps) {
  const { strokes, pointing } = show
  const { tool } = show.state
  const { stageW, opts } = show.setup
  const { stroke: live, laser } = useSyncExternalStore(pointing.subscribe, () => pointing.state)
  /** The stroke that was begun on this layer. Moves can come faster than they are drawn. */
  const drawing = useRef<ShowStroke | null>(null)
  const erasedAt = useRef<StagePoint | null>(null)
  // The slide is left: nothing that was begun on it goes on.
  useEffect(() => () => pointing.set({}), [pointing])
  const draw = (stroke: ShowStroke) => {
    drawing.current = stroke
    pointing.set({ stroke })
  }

  const pointOf = (
    event: PointerEvent,
    { clientX, clientY }: { clientX: number; clientY: number } = event,
  ) => {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    return { x: ((clientX - left) / width) * stageW, y: ((clientY - top) / height) * STAGE_H }
  }
  const erase = (at: StagePoint) => {
    const { strokes } = show // not those of the last drawing: moves come faster
    const index = strokeErased(strokes, erasedAt.current ?? at, at)
    erasedAt.current = at
    if (index >= 0) show.setStrokes(strokes.filter((_, i) => i !== index))
  }
  const down = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    const nib = NIBS[tool]
    if (nib) draw({ color: opts.penColor ?? PEN_COLOR, ...nib, pts: [pointOf(event)] })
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
    else if (tool === 'laser') pointing.set({ laser: at })
    else if (tool === 'eraser' && event.buttons) erase(at)
  }
  const up = () => {
    if (drawing.current) {
      pointing.set({})
      show.setStrokes([...show.strokes, drawing.current])
    }
    drawing.current = null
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
      onPointerLeave={() => laser && pointing.set({})}
      onClick={event => event.stopPropagation()}
    >
      {strokes.map((stroke, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stroke has no state
        <Stroke key={i} {...stroke} />
      ))}
      {live && <Stroke {...live} />}
      {tool === 'laser' && laser && (
        <circle cx={laser.x} cy={laser.y} r={9} color={opts.laserColor ?? LASER_COLOR} />
      )}
    </svg>
  )
}
