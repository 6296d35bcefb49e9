// A menu at a point of the window, such as a context menu. Escape or a press elsewhere closes it.

import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { arrowKeys } from './focus'
import { usePopoverLayer } from './layers'
import { panelKeys, placeUnder } from './ribbon/Popover'

interface FloatingMenuProps {
  x: number // px from the window's left edge
  y: number
  label: string // the accessible name, as shown
  onClose: () => void
  children: ReactNode // elements of class "menu-item"
}

const MARGIN = 12 // px

const menuKeys = arrowKeys('.menu-item')

export function FloatingMenu({ x, y, label, onClose, children }: FloatingMenuProps) {
  const root = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<CSSProperties>({ visibility: 'hidden' })
  usePopoverLayer(true, root, onClose)
  useLayoutEffect(() => {
    const menu = root.current
    if (!menu) return
    // A long menu that fits neither under the point nor over it starts higher, rather than scroll.
    const lowest = window.innerHeight - menu.scrollHeight - MARGIN
    const top = y > lowest && y < menu.scrollHeight + MARGIN ? Math.max(MARGIN, lowest) : y
    const placed = placeUnder(new DOMRect(x, top, 0, 0), menu, 0)
    const over = top > lowest && top >= menu.scrollHeight + MARGIN
    setPlace(over ? { left: placed.left, bottom: window.innerHeight - y } : placed)
  }, [x, y])
  useLayoutEffect(() => {
    if (place.visibility !== 'hidden') root.current?.focus({ preventScroll: true })
  }, [place])

  return createPortal(
    <div
      ref={root}
      className="popover menu"
      role="menu"
      aria-label={label}
      tabIndex={-1}
      style={place}
      onKeyDown={event => {
        menuKeys(event)
        panelKeys(event)
      }}
      onContextMenu={event => event.preventDefault()}
    >
      {children}
    </div>,
    document.body,
  )
}
