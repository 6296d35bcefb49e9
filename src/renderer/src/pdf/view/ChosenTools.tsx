// The handles and the buttons of a chosen picture: as large on screen at every zoom.

import type { PointerEvent } from 'react'
import { tr } from '../../i18n'
import { CORNERS, type Corner } from '../model/placing'
import type { Thing } from './thing'

interface ChosenToolsProps {
  thing: Thing
  zoom: number
  onResize: (event: PointerEvent<HTMLElement>, corner: Corner) => void
}

const BAR_HEIGHT = 42 // px above the box

const stay = (event: { stopPropagation: () => void }) => event.stopPropagation()

export function ChosenTools({ thing: { box, put, actions }, zoom, onResize }: ChosenToolsProps) {
  return (
    <>
      {put &&
        CORNERS.map(corner => (
          <span
            key={corner}
            className="pdf-handle"
            data-corner={corner}
            style={{
              left: corner.endsWith('e') ? box.x + box.w : box.x,
              top: corner.startsWith('s') ? box.y + box.h : box.y,
            }}
            onPointerDown={event => onResize(event, corner)}
            onClick={stay}
          />
        ))}
      <div
        className="pdf-bar"
        role="toolbar"
        dir={document.documentElement.dir}
        style={{ left: Math.max(0, box.x), top: Math.max(0, box.y - BAR_HEIGHT / zoom) }}
        onClick={stay}
        onPointerDown={stay}
      >
        {actions.map(([label, run]) => (
          <button key={label} type="button" className="btn" onClick={run}>
            {tr(label)}
          </button>
        ))}
      </div>
    </>
  )
}
