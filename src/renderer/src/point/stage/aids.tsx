// Aids for placing objects: rulers beside the slide, and gridlines, guides and smart lines over it.

import { memo, type PointerEvent, useState } from 'react'
import type { StageGuides } from '../model'
import type { Stage } from './size'
import { type Axis, CM, gridOf, LENGTH_ON, type SmartLine } from './snapping'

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

interface GuidesOverlayProps {
  stage: Stage
  guides: StageGuides
  scale: number
  onChange: (guides: StageGuides) => void
}

export function GuidesOverlay({ stage, guides, scale, onChange }: GuidesOverlayProps) {
  return (['x', 'y'] as const).flatMap(axis => {
    const length = stage[LENGTH_ON[axis]]
    const drop = (index: number, at: number) => {
      const gone = at < -GUIDE_MARGIN || at > length + GUIDE_MARGIN
      const kept = gone ? [] : [Math.min(Math.max(at, 0), length)]
      onChange({ ...guides, [axis]: guides[axis].toSpliced(index, 1, ...kept) })
    }
    return guides[axis].map((at, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: guides have no ids, and two can lie at one place
      <Guide key={axis + index} {...{ axis, at, length, scale }} onDrop={to => drop(index, to)} />
    ))
  })
}

interface GuideProps extends SmartLine {
  length: number
  scale: number
  onDrop: (at: number) => void
}

function Guide({ axis, at, length, scale, onDrop }: GuideProps) {
  const [drag, setDrag] = useState<{ pressed: number; at: number } | null>(null)
  const pointerOf = (event: PointerEvent) => (axis === 'x' ? event.clientX : event.clientY)
  const placeOf = (event: PointerEvent, pressed: number) =>
    Math.round(at + (pointerOf(event) - pressed) / scale)
  const shown = drag?.at ?? at
  return (
    <div
      className={`stage-guide ${axis}`}
      style={axis === 'x' ? { left: shown } : { top: shown }}
      onPointerDown={event => {
        event.stopPropagation()
        if (event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        setDrag({ pressed: pointerOf(event), at })
      }}
      onPointerMove={event => drag && setDrag({ ...drag, at: placeOf(event, drag.pressed) })}
      onPointerUp={event => {
        if (drag && placeOf(event, drag.pressed) !== at) onDrop(placeOf(event, drag.pressed))
      }}
      onLostPointerCapture={() => setDrag(null)}
    >
      {drag && <span>{(Math.abs(shown - length / 2) / CM).toFixed(2)}</span>}
    </div>
  )
}
