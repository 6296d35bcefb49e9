// The dial on which the angle of a cell's text is picked.

import type { PointerEvent } from 'react'
import { tr } from '../../../i18n'
import { useDrag } from '../../../lib/drag'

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
/**
 * From -90 to 90 degrees in steps of 15, both ends included.
 */
const MARKS = Array.from({ length: 13 }, (_, i) => 15 * i - 90)

/**
 * SVG's y grows downward, so the sine is subtracted to make positive angles point up: 90 gives a
 * point at 16, 14, and 0 gives 82, 80.
 */
function onCircle(degrees: number) {
  const angle = (degrees * Math.PI) / 180
  return { cx: CENTER.x + RADIUS * Math.cos(angle), cy: CENTER.y - RADIUS * Math.sin(angle) }
}

export function Dial({ value, disabled, onChange }: DialProps) {
  const startDrag = useDrag()
  const turn = (press: PointerEvent) => {
    if (disabled || press.button !== 0) return
    // Measured once at the press and used for the whole drag. Positions are scaled by it, so the
    // angle stays right if the dial is drawn at another size.
    const box = press.currentTarget.getBoundingClientRect()
    const pick = ({ clientX, clientY }: MouseEvent) => {
      // Pointers left of the centre count as straight above or below it, which keeps the result
      // within -90 to 90.
      const x = Math.max(0, ((clientX - box.left) / box.width) * WIDTH - CENTER.x)
      const y = CENTER.y - ((clientY - box.top) / box.height) * HEIGHT
      onChange(Math.round((Math.atan2(y, x) * 180) / Math.PI))
    }
    // Any end other than a drop puts back the value held when the press began.
    startDrag(press, { onMove: pick, onEnd: how => how === 'dropped' || onChange(value) })
    // The press itself already turns the dial, without waiting for a move.
    pick(press.nativeEvent)
  }
  return (
    <svg
      className={disabled ? 'dial disabled' : 'dial'}
      width={WIDTH}
      height={HEIGHT}
      aria-hidden="true"
      onPointerDown={turn}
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
