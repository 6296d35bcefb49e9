// Aids for placing objects: rulers beside the slide, and gridlines, guides and smart lines over it.

import { memo, useState } from 'react'
import { useDrag } from '../../lib/drag'
import type { StageGuides } from '../model'
import type { Stage } from './size'
import { type Axis, CM, gridOf, LENGTH_ON, type SmartLine } from './snapping'
import type { Pointer } from './useStageDrag'

const RULER_PX = 20
const LEAST_LABELLED_PX = 14 // for a centimetre
/** A guide that is let go further than this outside the slide is removed. */
const GUIDE_MARGIN = 10

/** Counts centimetres from the middle of the slide. */
function Ruler({ axis, length, scale }: { axis: Axis; length: number; scale: number }) {
  const across = axis === 'x'
  const most = 4 * Math.ceil(length / 2 / CM)
  const ticks = Array.from({ length: 2 * most + 1 }, (_, i) => i - most)
    .map(quarter => ({ quarter, at: (length / 2 + (quarter * CM) / 4) * scale }))
    .filter(({ at }) => at >= 0 && at <= length * scale)
  const path = ticks.map(({ quarter, at }) => {
    const size = quarter % 4 === 0 ? 8 : quarter % 2 === 0 ? 5 : 3
    return across ? `M${at} ${RULER_PX}v${-size}` : `M${RULER_PX} ${at}h${-size}`
  })
  const labelled = scale * CM > LEAST_LABELLED_PX ? ticks.filter(({ quarter }) => quarter % 4 === 0) : []
  return (
    <svg
      className="stage-ruler"
      width={across ? length * scale : RULER_PX}
      height={across ? RULER_PX : length * scale}
      aria-hidden="true"
    >
      <path d={path.join('')} />
      {labelled.map(({ quarter, at }) => (
        <text key={quarter} x={across ? at : 9} y={across ? 10 : at + 3}>
          {Math.abs(quarter / 4)}
        </text>
      ))}
    </svg>
  )
}

/** The first three cells of a grid of two by two; the slide is the fourth. */
export const Rulers = memo(({ stage, width }: { stage: Stage; width: number }) => (
  <>
    <span />
    <Ruler axis="x" length={stage.w} scale={width / stage.w} />
    <Ruler axis="y" length={stage.h} scale={width / stage.w} />
  </>
))

const lineAt = (stage: Stage, { axis, at }: SmartLine) =>
  axis === 'x' ? `M${at} 0V${stage.h}` : `M0 ${at}H${stage.w}`

function gridlines(stage: Stage, axis: Axis, spacing: number): string {
  const length = stage[LENGTH_ON[axis]]
  const { origin, step } = gridOf(length, spacing)
  const count = Math.ceil((length - origin) / step)
  return Array.from({ length: count }, (_, i) => lineAt(stage, { axis, at: origin + i * step })).join('')
}

export const GridOverlay = memo(({ stage, spacing }: { stage: Stage; spacing: number }) => (
  <svg className="stage-gridlines" width={stage.w} height={stage.h} aria-hidden="true">
    <path d={gridlines(stage, 'x', spacing) + gridlines(stage, 'y', spacing)} />
  </svg>
))

export function SmartLines({ stage, lines }: { stage: Stage; lines: readonly SmartLine[] }) {
  return (
    <svg className="smart-lines" width={stage.w} height={stage.h} aria-hidden="true">
      {/* One path for both would have the whole slide painted again whenever either moves. */}
      {lines.map(line => (
        <path key={line.axis} d={lineAt(stage, line)} />
      ))}
    </svg>
  )
}

/** From where it was to where it was dropped; null takes it away. */
export type MoveGuide = (axis: Axis, from: number, to: number | null) => void

interface GuidesOverlayProps {
  stage: Stage
  guides: StageGuides
  scale: number
  onMove: MoveGuide
}

export function GuidesOverlay({ stage, guides, scale, onMove }: GuidesOverlayProps) {
  return (['x', 'y'] as const).flatMap(axis => {
    const length = stage[LENGTH_ON[axis]]
    const drop = (at: number, to: number) => {
      const isGone = to < -GUIDE_MARGIN || to > length + GUIDE_MARGIN
      onMove(axis, at, isGone ? null : Math.min(Math.max(to, 0), length))
    }
    // A narrower slide may have left some beside it, until it is wide again.
    const shown = guides[axis].filter(at => at >= 0 && at <= length)
    return shown.map((at, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: guides have no ids, and two can lie at one place
      <Guide key={axis + index} {...{ axis, at, length, scale }} onDrop={to => drop(at, to)} />
    ))
  })
}

interface GuideProps extends SmartLine {
  length: number
  scale: number
  onDrop: (at: number) => void
}

function Guide({ axis, at, length, scale, onDrop }: GuideProps) {
  const [dragged, setDragged] = useState<number | null>(null)
  const startDrag = useDrag()
  const pointerOf = (event: Pointer) => (axis === 'x' ? event.clientX : event.clientY)
  const shown = dragged ?? at
  return (
    <div
      className={`stage-guide ${axis}`}
      style={axis === 'x' ? { left: shown } : { top: shown }}
      onPointerDown={press => {
        press.stopPropagation()
        if (press.button !== 0) return
        let last = at
        setDragged(at)
        startDrag(press, {
          onMove: event => {
            last = Math.round(at + (pointerOf(event) - pointerOf(press)) / scale)
            setDragged(last)
          },
          onEnd: how => {
            setDragged(null)
            if (how === 'dropped' && last !== at) onDrop(last)
          },
        })
      }}
    >
      {dragged !== null && <span>{(Math.abs(shown - length / 2) / CM).toFixed(2)}</span>}
    </div>
  )
}
