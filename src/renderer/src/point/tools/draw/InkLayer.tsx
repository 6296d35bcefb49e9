// The layer that takes the pointer while an ink tool is on. A stroke under way is drawn past React.

import { type ComponentProps, type PointerEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { StageLayer } from '../../commands'
import { type InkPen, strokePath } from '../../ink'
import { GESTURES, type InkGesture } from './gestures'
import { currentPen, type InkTool } from './state'

const OPACITY = { pen: 1, pencil: 0.85, highlighter: 0.4 }

const paintOf = ({ kind, color, width }: InkPen): ComponentProps<'path'> => ({
  stroke: color,
  strokeWidth: width,
  strokeOpacity: OPACITY[kind],
  strokeLinecap: kind === 'highlighter' ? 'square' : 'round',
  strokeLinejoin: 'round',
})

export const InkLayer: StageLayer = props =>
  props.cmd.ink && <Surface key={props.cmd.ink} tool={props.cmd.ink} {...props} />

function Surface({ tool, controller, stagePoint }: ComponentProps<StageLayer> & { tool: InkTool }) {
  const line = useRef<SVGPathElement>(null)
  const running = useRef<{ pointerId: number; gesture: InkGesture }>(null)
  const gestureOf = ({ pointerId }: PointerEvent) =>
    running.current?.pointerId === pointerId ? running.current.gesture : undefined

  const show = () => {
    const points = running.current?.gesture.stroke?.points
    if (points) line.current?.setAttribute('d', strokePath(points) + (tool === 'lasso' ? ' Z' : ''))
    else line.current?.removeAttribute('d')
  }

  const inkDown = (event: PointerEvent) => {
    const { slide } = controller
    if (event.button !== 0 || !slide) return
    event.stopPropagation()
    if (running.current) return // a second finger, or the hand that holds the pen
    event.currentTarget.setPointerCapture(event.pointerId)
    const gesture = GESTURES[tool](controller, slide.id, stagePoint(event))
    running.current = { pointerId: event.pointerId, gesture }
    show()
  }

  const inkMove = (event: PointerEvent) => {
    const gesture = gestureOf(event)
    if (!gesture) return
    const coalesced = event.nativeEvent.getCoalescedEvents()
    gesture.move((coalesced.length ? coalesced : [event]).map(stagePoint))
    show()
  }

  const inkUp = (event: PointerEvent) => {
    const gesture = gestureOf(event)
    if (!gesture) return
    running.current = null
    flushSync(() => gesture.end?.()) // the stored stroke appears in the frame in which the live one goes
    show()
  }

  return (
    <svg
      className="ink-surface"
      data-tool={tool}
      aria-hidden="true"
      onPointerDown={inkDown}
      onPointerMove={inkMove}
      onPointerUp={inkUp}
      onPointerCancel={inkUp}
      onLostPointerCapture={inkUp}
    >
      <path ref={line} {...(tool !== 'lasso' && paintOf(currentPen(controller)))} />
    </svg>
  )
}
