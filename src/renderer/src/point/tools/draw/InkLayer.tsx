// The layer that takes the pointer while an ink tool is on. A stroke under way is drawn past React.

import { type ComponentProps, type PointerEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import { placesPassed } from '../../../ink'
import type { StageLayer } from '../../commands'
import { GESTURES, type InkGesture } from './gestures'
import { paintLasso, paintStroke } from './liveStroke'
import { currentPen, type InkTool } from './state'

/** Px across. A slide at the greatest zoom would take 60 MB. */
const WIDEST = 2560

export const InkLayer: StageLayer = props =>
  props.cmd.ink && <Surface key={props.cmd.ink} tool={props.cmd.ink} {...props} />

function Surface({ tool, controller, scale, stagePoint }: ComponentProps<StageLayer> & { tool: InkTool }) {
  const { stage } = controller
  const density = Math.min(scale * devicePixelRatio, WIDEST / stage.w)
  const surface = useRef<HTMLCanvasElement>(null)
  const running = useRef<{ pointerId: number; gesture: InkGesture }>(null)
  const gestureOf = ({ pointerId }: PointerEvent) =>
    running.current?.pointerId === pointerId ? running.current.gesture : undefined

  const show = () => {
    const context = surface.current?.getContext('2d')
    const points = running.current?.gesture.stroke?.points
    if (!context || tool === 'eraser') return
    context.reset()
    context.scale(density, density)
    if (points && tool === 'lasso') paintLasso(context, points, 1 / scale)
    else if (points) paintStroke(context, points, currentPen(controller))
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
    gesture.move(placesPassed(event.nativeEvent).map(stagePoint))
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
    <canvas
      ref={surface}
      width={Math.round(stage.w * density)}
      height={Math.round(stage.h * density)}
      className="ink-surface"
      data-tool={tool}
      onPointerDown={inkDown}
      onPointerMove={inkMove}
      onPointerUp={inkUp}
      onPointerCancel={inkUp}
      onLostPointerCapture={inkUp}
    />
  )
}
