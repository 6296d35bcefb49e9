// The handles and the buttons of a chosen picture: as large on screen at every zoom.

import { type PointerEvent, useEffect, useRef, useState } from 'react'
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

export function ChosenTools({ thing: { key, box, put, actions }, zoom, onResize }: ChosenToolsProps) {
  const bar = useRef<HTMLDivElement>(null)
  const above = Math.max(0, box.y - BAR_HEIGHT / zoom)
  const [seenFrom, setSeenFrom] = useState(0) // of the page, when the picture was chosen
  // Once the focus has come to it, which may scroll.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each picture anew
  useEffect(() => {
    const [view, layer] = ['.pdf-workspace', '.pdf-layer'].map(
      part => bar.current?.closest(part)?.getBoundingClientRect().top ?? 0,
    )
    setSeenFrom((view! - layer!) / zoom)
  }, [key, zoom])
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
        ref={bar}
        className="pdf-bar"
        role="toolbar"
        dir={document.documentElement.dir}
        style={{ left: Math.max(0, box.x), top: Math.max(above, Math.min(seenFrom, box.y + box.h)) }}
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
