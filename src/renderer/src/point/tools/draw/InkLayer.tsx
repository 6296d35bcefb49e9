// The layer that takes the pointer while an ink tool is on. A stroke under way is drawn past React.

import { type ComponentProps, type PointerEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import { placesPassed } from '../../../ink'
import { useDrag } from '../../../lib/drag'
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
  const startDrag = useDrag()

  const show = (gesture?: InkGesture) => {
    const context = surface.current?.getContext('2d')
    const points = gesture?.stroke?.points
    if (!context || tool === 'eraser') return
    context.reset()
    context.scale(density, density)
    if (points && tool === 'lasso') paintLasso(context, points, 1 / scale)
    else if (points) paintStroke(context, points, currentPen(controller))
  }

  const inkDown = (press: PointerEvent) => {
    const { slide } = controller
    if (press.button !== 0 || !slide) return
    press.stopPropagation()
    const gesture = GESTURES[tool](controller, slide.id, stagePoint(press))
    startDrag(press, {
      onMove: event => {
        gesture.move(placesPassed(event).map(stagePoint))
        show(gesture)
      },
      onEnd: how => {
        // The stored stroke appears in the frame in which the live one goes.
        if (how !== 'givenUp') flushSync(() => gesture.end?.())
        show()
      },
    })
    show(gesture)
  }

  return (
    <canvas
      ref={surface}
      width={Math.round(stage.w * density)}
      height={Math.round(stage.h * density)}
      className="ink-surface"
      data-tool={tool}
      onPointerDown={inkDown}
    />
  )
}
