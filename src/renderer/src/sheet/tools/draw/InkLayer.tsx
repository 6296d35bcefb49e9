// The clear sheet over the cells that takes the pen, the eraser and the lasso.

import { type PointerEvent, useRef } from 'react'
import { liveStroke, type Point, placesPassed, smoothPath } from '../../../ink'
import { useDrag } from '../../../lib/drag'
import { stop } from '../../../ui'
import { type GridLayer, useController, useWatch } from '../../commands'
import type { GridGeometry } from '../../grid'
import { addObject, deleteObjects } from '../../objects'
import { cellArea, selectObjects, wheelGrid } from '../objects'
import { type DrawTool, drawState } from './state'
import { ERASER_REACH, erasedAt, inkObject, lassoed, marginOf } from './strokes'

/** Points closer than this to the last one are dropped. */
const LEAST_STEP = 1.5

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** A quick hand leaps over a stroke between two events. */
function pointsBetween(from: Point, to: Point): Point[] {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
  // From x 0 to x 20 with a reach of 8 gives 3 steps: 20, 13.3 and 6.7. The start is left out,
  // since the move before has covered it. Two equal points give 0 steps, raised to 1, so the point
  // itself is still tested.
  const steps = Math.ceil(Math.hypot(dx, dy) / ERASER_REACH) || 1
  return Array.from({ length: steps }, (_, i) => [to[0] - (dx * i) / steps, to[1] - (dy * i) / steps])
}

export const InkLayer: GridLayer = ({ geo }) => {
  // Sheet and tool both go into the key below, so a change of either mounts a fresh surface, and
  // no half-drawn line or list of points passes from one to the next.
  const { tool, sheetId } = useWatch(ctl => ({ tool: ctl.cmd.draw.tool, sheetId: ctl.sheet.id }))
  if (!tool) return null
  return (
    <InkSurface key={`${sheetId} ${tool.kind === 'pen' ? tool.index : tool.kind}`} geo={geo} tool={tool} />
  )
}

function InkSurface({ geo, tool }: { geo: GridGeometry; tool: DrawTool }) {
  const ctl = useController()
  const startDrag = useDrag()
  // A ref, since nothing on screen depends on it: it only keeps the wheel from scrolling the cells
  // away under a stroke.
  const isDrawing = useRef(false)
  // The growing line is written straight into this element, so a move of the pointer needs no
  // render.
  const live = useRef<SVGSVGElement>(null)
  const area = cellArea(geo)
  const { book, sheet } = ctl

  // No anchor lies before the first row or column: a box that did would be stored away from the pen.
  const margin = tool.kind === 'pen' ? marginOf(tool.pen, geo.zoom) : 0
  // Gives grid pixels held inside the cell area, so a pointer that leaves the area draws along its
  // edge.
  const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const { x, y } = geo.pointAt(clientX, clientY)
    return [
      clamp(x, area.left + margin, area.left + area.width - margin),
      clamp(y, area.top + margin, area.top + area.height),
    ]
  }

  const erase = (passed: readonly Point[]) => {
    const ids = erasedAt(sheet, geo, passed)
    // Runs during the drag, so strokes vanish as they are touched. Moves that hit nothing apply no
    // change.
    if (ids.length) ctl.apply('objects', () => deleteObjects(book, sheet, ids))
  }

  const follow = (event: MouseEvent, points: number[], line: SVGElement) => {
    const passed: Point[] = []
    // One event can stand for several places that the pointer passed, and each is taken in turn.
    for (const point of placesPassed(event).map(pointOf)) {
      // The list is flat, so its last two numbers are the last point. The first point is its own
      // predecessor, which makes pointsBetween return just that point.
      const last: Point = points.length ? [points.at(-2)!, points.at(-1)!] : point
      // A dropped point does not become the last one, so slow steps of 1 px add up until one is
      // far enough. The first point is exempt, so a mere press still counts.
      if (points.length && Math.hypot(point[0] - last[0], point[1] - last[1]) < LEAST_STEP) continue
      points.push(...point)
      passed.push(...pointsBetween(last, point))
    }
    if (!passed.length) return
    if (tool.kind === 'eraser') erase(passed)
    else if (tool.kind === 'lasso') line.innerHTML = `<path class="ink-lasso" d="${smoothPath(points)} Z"/>`
    else line.innerHTML = liveStroke({ ...tool.pen, width: tool.pen.width * geo.zoom }, points)
  }

  const begin = (press: PointerEvent) => {
    if (press.button !== 0) return
    // Keeps the press from the handlers further up, which would otherwise act on it too.
    press.stopPropagation()
    // A tool chosen on another sheet stays chosen.
    if (!ctl.protection.permits('objects') || !ctl.editing.commit('none')) return
    ctl.focusGrid()
    // SVG elements need their namespace; one made with createElement would not be drawn.
    const line = live.current!.appendChild(document.createElementNS('http://www.w3.org/2000/svg', 'g'))
    /** x and y in turn, in the grid's pixels. */
    const points: number[] = []
    // From here on, follow fills the points array and the end of the drag reads the same array.
    isDrawing.current = true
    startDrag(press, {
      onMove: event => follow(event, points, line),
      onEnd: how => {
        isDrawing.current = false
        // A frame later: the picture that takes its place has to load first.
        requestAnimationFrame(() => setTimeout(() => line.remove()))
        // A drag that was given up stores nothing. The event's time stamp and performance.now()
        // count from the same origin, so their difference is the length of the stroke in
        // milliseconds.
        if (how !== 'givenUp') end(points, performance.now() - press.timeStamp)
      },
    })
    // The press itself is the first point, so a click without a move leaves a dot or erases what
    // lies under it.
    follow(press.nativeEvent, points, line)
  }

  // The eraser has no branch here, as its work was done during the drag.
  const end = (points: readonly number[], ms: number) => {
    if (tool.kind === 'lasso') {
      selectObjects(ctl, lassoed(sheet, geo, points))
      // The lasso is put away after one loop. This clears the tool but not the selection just
      // made.
      ctl.cmd.draw.select()
    } else if (tool.kind === 'pen') {
      const { inkToShape } = drawState.get(ctl)
      const object = inkObject({ pen: tool.pen, points, ms, inkToShape }, geo)
      ctl.apply('objects', () => addObject(book, sheet, object))
    }
  }

  return (
    <div
      className="sheet-ink"
      data-tool={tool.kind}
      style={area}
      onMouseDown={stop}
      onContextMenu={stop}
      onWheel={event => isDrawing.current || wheelGrid(ctl, event)}
      onPointerDown={begin}
    >
      <svg ref={live} aria-hidden="true" viewBox={`${area.left} ${area.top} ${area.width} ${area.height}`} />
    </div>
  )
}
