// The frame of a selected element. Its edges and handles take the pointer; its inside lets it through to the slide.

import { useLayoutEffect, useRef } from 'react'
import { tr } from '../../i18n'
import { type Frame, HANDLES } from './gestures'
import { drawnTableHeight } from './tableHeight'

interface SelectionFrameProps {
  id: string
  frame: Frame
  handles: boolean
  isTable: boolean
}

const EDGES = ['n', 'e', 's', 'w']
const CURSORS = ['nwse-resize', 'ns-resize', 'nesw-resize', 'ew-resize']

/** Of a handle by its place in `HANDLES`: it shows the way in which the turned frame is pulled. */
const cursorOf = (index: number, rot = 0) => CURSORS[(index + Math.round(rot / 45) + 80) % 4]

export function SelectionFrame({ id, frame: { x, y, w, h, rot }, handles, isTable }: SelectionFrameProps) {
  const root = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (isTable && root.current)
      root.current.style.minHeight = `${drawnTableHeight(root.current.closest('.editing-stage'), id)}px`
  })
  return (
    <div
      ref={root}
      className="selection-frame"
      data-hit={id}
      style={{
        left: x,
        top: y,
        width: w,
        height: h,
        rotate: rot ? `${rot}deg` : undefined,
        transformOrigin: `50% ${h / 2}px`,
      }}
    >
      {EDGES.map(edge => (
        <span key={edge} className={`frame-edge ${edge}`} />
      ))}
      {handles &&
        HANDLES.map((handle, index) => (
          <span
            key={handle}
            className="frame-handle"
            data-grip={handle}
            style={{ cursor: cursorOf(index, rot) }}
          />
        ))}
      {handles && <span className="frame-handle" data-grip="rotate" title={tr('تدوير')} />}
    </div>
  )
}
