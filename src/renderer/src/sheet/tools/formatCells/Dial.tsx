// The dial on which the angle of a cell's text is picked.

import type { PointerEvent } from 'react'
import { tr } from '../../../i18n'

interface DialProps {
  /** Degrees, counter-clockwise. */
  value: number
  disabled: boolean
  onChange: (value: number) => void
}

const WIDTH = 120
const HEIGHT = 160
const CENTER = { x: 16, y: 80 }
const RADIUS = 66
const MARKS = Array.from({ length: 13 }, (_, i) => 15 * i - 90)

function onCircle(degrees: number) {
  const angle = (degrees * Math.PI) / 180
  return { cx: CENTER.x + RADIUS * Math.cos(angle), cy: CENTER.y - RADIUS * Math.sin(angle) }
}

export function Dial({ value, disabled, onChange }: DialProps) {
  const pick = ({ currentTarget, clientX, clientY }: PointerEvent) => {
    const box = currentTarget.getBoundingClientRect()
    const x = Math.max(0, ((clientX - box.left) / box.width) * WIDTH - CENTER.x)
    const y = CENTER.y - ((clientY - box.top) / box.height) * HEIGHT
    if (!disabled) onChange(Math.round((Math.atan2(y, x) * 180) / Math.PI))
  }
  return (
    <svg
      className={disabled ? 'dial disabled' : 'dial'}
      width={WIDTH}
      height={HEIGHT}
      aria-hidden="true"
      onPointerDown={event => {
        event.currentTarget.setPointerCapture(event.pointerId)
        pick(event)
      }}
      onPointerMove={event => event.buttons & 1 && pick(event)}
    >
      <path d={`M${CENTER.x} ${CENTER.y - RADIUS}a${RADIUS} ${RADIUS} 0 0 1 0 ${2 * RADIUS}`} />
      {MARKS.map(degrees => (
        <circle
          key={degrees}
          className={degrees % 45 ? 'minor' : undefined}
          r={degrees % 45 ? 1.4 : 2.6}
          {...onCircle(degrees)}
        />
      ))}
      <g transform={`rotate(${-value} ${CENTER.x} ${CENTER.y})`}>
        <text x={22} y={84}>
          {tr('نص')}
        </text>
        <line x1={50} y1={80} x2={76} y2={80} />
      </g>
      <circle className="knob" r={3.6} {...onCircle(value)} />
    </svg>
  )
}
