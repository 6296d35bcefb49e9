// The frame of a selected element. Its edges and handles take the pointer; its inside lets it through to the slide.

import { tr } from '../../i18n'
import { type Frame, HANDLES } from './gestures'

interface SelectionFrameProps {
  id: string
  frame: Frame
  handles: boolean
}

const EDGES = ['n', 'e', 's', 'w']

export function SelectionFrame({ id, frame: { x, y, w, h, rot }, handles }: SelectionFrameProps) {
  return (
    <div
      className="selection-frame"
      data-hit={id}
      style={{ left: x, top: y, width: w, height: h, rotate: rot ? `${rot}deg` : undefined }}
    >
      {EDGES.map(edge => (
        <span key={edge} className={`frame-edge ${edge}`} />
      ))}
      {handles && HANDLES.map(handle => <span key={handle} className="frame-handle" data-grip={handle} />)}
      {handles && <span className="frame-handle" data-grip="rotate" title={tr('تدوير')} />}
    </div>
  )
}
