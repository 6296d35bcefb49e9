// The ruler on the slide: the pointer drags it and the wheel turns it.

import { type ComponentProps, type PointerEvent, useEffect, useRef } from 'react'
import { tr } from '../../../i18n'
import { useDrag } from '../../../lib/drag'
import type { StageLayer } from '../../commands'
import { type InkRuler, RULER_LENGTH, RULER_THICKNESS, type StagePoint, turned } from '../../ink'
import { drawState, setDraw } from './state'

/**
 * A tick every 12 units with both ends left out, drawn inwards from both long edges. Every fifth
 * is 16 long and the others 8: index 4 gives x = 60 and a long tick.
 */
const TICKS = Array.from({ length: RULER_LENGTH / 12 - 1 }, (_, i) => {
  const [x, length] = [12 * (i + 1), (i + 1) % 5 ? 8 : 16]
  return `M${x} 0v${length}M${x} ${RULER_THICKNESS}v${-length}`
}).join('')

export const RulerLayer: StageLayer = props => {
  const { ruler } = drawState(props.controller)
  return ruler && <Ruler ruler={ruler} {...props} />
}

/**
 * The ruler's x and y are its centre, so half the length and half the thickness are taken off to
 * place the box. The figure turns back by the same angle and stays upright.
 */
function Ruler({ ruler, controller, stagePoint }: ComponentProps<StageLayer> & { ruler: InkRuler }) {
  const bar = useRef<HTMLDivElement>(null)
  const startDrag = useDrag()

  // React listens to the wheel passively, and a zoomed canvas would scroll.
  useEffect(() => {
    const element = bar.current as HTMLElement
    const onWheel = (event: WheelEvent) => {
      // Read afresh at each event. The listener is bound once for each controller, so the `ruler`
      // prop it closed over would soon be out of date.
      const { ruler } = drawState(controller)
      const notch = Math.sign(event.deltaY || event.deltaX) // with Shift the wheel reports sideways
      // With Ctrl held the event is left untouched, before `preventDefault`, for whatever else
      // listens to it.
      if (!ruler || event.ctrlKey) return
      event.preventDefault()
      // Only the direction of the wheel counts, not its distance: each event turns by 1, or by 15
      // with Shift.
      setDraw(controller, { ruler: turned(ruler, notch * (event.shiftKey ? 15 : 1)) })
    }
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => element.removeEventListener('wheel', onWheel)
  }, [controller])

  const onPointerDown = (press: PointerEvent) => {
    press.stopPropagation()
    // The press point and the `ruler` of this render stay fixed for the whole drag. Each move is
    // measured from them, so rounding does not add up.
    const from = stagePoint(press)
    // The wheel may turn it meanwhile.
    const put = (centre: StagePoint) => {
      // Only x and y are replaced, so an angle changed during the drag survives. If the ruler has
      // been put away meanwhile, nothing is written and it does not come back.
      const { ruler } = drawState(controller)
      if (ruler) setDraw(controller, { ruler: { ...ruler, ...centre } })
    }
    startDrag(press, {
      onMove: event => {
        const { x, y } = stagePoint(event)
        // With the ruler at x = 400, a press at 420 and the pointer now at 431.4, the new x is
        // 411.
        put({ x: Math.round(ruler.x + x - from.x), y: Math.round(ruler.y + y - from.y) })
      },
      // Any end other than a drop puts the ruler back where it was at the press.
      onEnd: how => how === 'dropped' || put({ x: ruler.x, y: ruler.y }),
    })
  }

  return (
    <div
      ref={bar}
      className="ink-ruler"
      title={tr('اسحب المسطرة لتحريكها، ودوّرها بعجلة الفأرة')}
      style={{
        width: RULER_LENGTH,
        height: RULER_THICKNESS,
        translate: `${ruler.x - RULER_LENGTH / 2}px ${ruler.y - RULER_THICKNESS / 2}px`,
        rotate: `${ruler.angle}deg`,
      }}
      onPointerDown={onPointerDown}
    >
      <svg aria-hidden="true">
        <path d={TICKS} />
      </svg>
      <span className="figures" dir="ltr" style={{ rotate: `${-ruler.angle}deg` }}>
        {ruler.angle}°
      </span>
    </div>
  )
}
