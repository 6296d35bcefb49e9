// The grid as a component: its elements, and the layers that stand over them.

import { useImperativeHandle, useLayoutEffect, useReducer, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ResizeLine } from './gestures'
import type { GridHandle, GridProps } from './props'
import { Surface } from './surface'
import './grid.css'

/** Fills the positioned element that it stands in. */
export function Grid(props: GridProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const layer = useRef<HTMLDivElement>(null)
  const spacer = useRef<HTMLDivElement>(null)
  const surface = useRef<Surface>(null)
  const latest = useRef(props)
  const [resizeLine, showResizeLine] = useState<ResizeLine | null>(null)
  const [, placeOverlay] = useReducer((count: number) => count + 1, 0)

  useLayoutEffect(() => {
    // In the frame of the canvas, or the layers would trail behind it while it scrolls.
    const onMoved = () => latest.current.overlay && flushSync(placeOverlay)
    const parts = { canvas: canvas.current!, layer: layer.current!, spacer: spacer.current! }
    const made = new Surface({ ...parts, showResizeLine, onMoved }, latest.current)
    surface.current = made
    placeOverlay()
    return () => made.close()
  }, [])
  useLayoutEffect(() => {
    latest.current = props
    surface.current?.update(props)
  }, [props])
  useImperativeHandle(props.ref, (): GridHandle => surface.current!, [])

  return (
    <div className="grid">
      <canvas ref={canvas} />
      <div ref={layer} className="grid-scroll" tabIndex={-1}>
        <div ref={spacer} />
      </div>
      {surface.current && props.overlay?.(surface.current.geometryFor(props))}
      {resizeLine && (
        <div
          className={`grid-resize-line ${resizeLine.what}`}
          style={resizeLine.what === 'cols' ? { left: resizeLine.at } : { top: resizeLine.at }}
        />
      )}
    </div>
  )
}
