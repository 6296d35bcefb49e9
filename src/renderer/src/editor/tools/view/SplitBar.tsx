// The bar between the two halves of a split view.

import type { KeyboardEvent, PointerEvent } from 'react'
import { tr } from '../../../i18n'
import { useDrag } from '../../../lib/drag'
import { stop } from '../../../ui'
import './views.css'

const LEAST = 120 // px
/**
 * The height is of the lower half, so moving the bar up enlarges it.
 */
const KEY_STEPS: Record<string, number> = { ArrowUp: 20, ArrowDown: -20 }

/**
 * In a window 800 px high this gives 120 to 600. Below 160 px three quarters are less than LEAST,
 * and LEAST wins.
 */
const limited = (height: number) => Math.max(LEAST, Math.min(height, Math.round(0.75 * innerHeight)))

interface SplitBarProps {
  height: number // of the lower half
  onResize: (height: number) => void
  onClose: () => void
}

export function SplitBar({ height, onResize, onClose }: SplitBarProps) {
  const startDrag = useDrag()
  const grip = (press: PointerEvent) =>
    startDrag(press, {
      // `height` is the one from the press, so moves don't add up: pressed at 500 with 300, the
      // pointer at 450 gives 350.
      onMove: ({ clientY }) => onResize(limited(press.clientY + height - clientY)),
      // An end other than a drop gives back the height from before the press.
      onEnd: how => how === 'dropped' || onResize(height),
    })
  const step = ({ key }: KeyboardEvent) => key in KEY_STEPS && onResize(limited(height + KEY_STEPS[key]))
  return (
    <hr
      className="split-bar"
      tabIndex={0}
      aria-label={tr('حد التقسيم')}
      aria-valuenow={height}
      onMouseDown={stop}
      onPointerDown={grip}
      onKeyDown={step}
      onDoubleClick={onClose}
    />
  )
}
