// The replay of a sheet's ink: one stroke after the other, over the cells.

import { useEffect, useLayoutEffect, useRef } from 'react'
import { drawOver } from '../../../ink'
import { type GridLayer, useController, useWatch } from '../../commands'
import type { GridGeometry } from '../../grid'
import { objectClip, objectRect } from '../../objects'
import { cellArea, turnOf } from '../objects'
import { drawState } from './state'
import type { ReplayedStroke } from './strokes'

export const InkReplay: GridLayer = ({ geo }) => {
  const ctl = useController()
  const { replaying, sheet } = useWatch(() => ({ replaying: drawState.get(ctl).replaying, sheet: ctl.sheet }))
  const isHere = replaying?.sheet === sheet
  useEffect(() => {
    // While its sheet is shown, the replay is cleared after its full length; if another sheet is
    // shown, it is cleared at once and does not resume on return. The cleanup cancels the old
    // timer, so it cannot cut short a newer replay.
    if (!replaying) return
    const timer = setTimeout(() => drawState.set(ctl, { replaying: null }), isHere ? replaying.end : 0)
    return () => clearTimeout(timer)
  }, [ctl, replaying, isHere])
  if (!isHere) return null
  return (
    <div className="sheet-replay" style={cellArea(geo)}>
      {replaying.strokes.map(stroke => (
        <Stroke key={stroke.id} stroke={stroke} geo={geo} />
      ))}
    </div>
  )
}

function Stroke({ stroke, geo }: { stroke: ReplayedStroke; geo: GridGeometry }) {
  const { object } = stroke
  const body = useRef<HTMLDivElement>(null)
  // It depends on the stroke alone, so scrolling or zooming moves the boxes without starting the
  // drawing again. As a layout effect it fills the box before the browser paints.
  useLayoutEffect(() => {
    body.current?.replaceChildren(drawOver(stroke.spec, stroke.object.w, stroke.object.h, stroke))
  }, [stroke])
  const { left, top } = cellArea(geo)
  const { x, y, w, h } = objectRect(object, geo)
  const clip = objectClip(object, geo)
  // The clip is counted from the stroke's own corner: with the clip at x 100 and the box at 80,
  // the first 20 px are hidden.
  const clipPath = `xywh(${clip.x - x}px ${clip.y - y}px ${clip.w}px ${geo.height}px)`
  return (
    <div style={{ left: x - left, top: y - top, width: w, height: h, clipPath }}>
      <div ref={body} style={{ width: object.w, height: object.h, zoom: geo.zoom, ...turnOf(object) }} />
    </div>
  )
}
