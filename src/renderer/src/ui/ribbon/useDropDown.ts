// What a ribbon button's floating panel does with focus and keys.

import { type MouseEvent, type RefObject, useRef, useState } from 'react'
import { usePopoverLayer } from '../layers'
import { enterDocument } from '../regions'
import { bringFocusInto, isChord } from './menuFocus'

export interface DropDown {
  open: boolean
  /** By a key: the panel takes the focus at once. */
  byKeyboard: boolean
  /** Holds the button and the panel. */
  root: RefObject<HTMLDivElement | null>
  button: RefObject<HTMLButtonElement | null>
  toggle: (event: MouseEvent) => void
  close: () => void
  /** Closes because something was chosen, which ends the way by keys through the ribbon. */
  choose: () => void
}

/** `panel` selects the panel from the root. */
export function useDropDown(panel: string): DropDown {
  const [open, setOpen] = useState(false)
  const root = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  const byKeyboard = useRef(false)
  /** What a key took the focus from, in a panel that the pointer opened. */
  const before = useRef<HTMLElement | null>(null)

  const close = () => {
    const inside = root.current?.contains(document.activeElement)
    setOpen(false)
    if (!inside) return
    const next = before.current?.isConnected ? before.current : button.current
    next?.focus({ preventScroll: true })
  }
  const choose = () => {
    close()
    if (document.activeElement === button.current) enterDocument()
  }
  const onKey = (event: KeyboardEvent) => {
    const element = root.current?.querySelector<HTMLElement>(panel)
    const { activeElement } = document
    if (!element || element.contains(activeElement) || activeElement === button.current) return
    if (bringFocusInto(element, event)) before.current = activeElement as HTMLElement | null
    else if (isChord(event) && event.key.length === 1) close()
  }
  usePopoverLayer(open, root, close, onKey)

  const toggle = ({ detail }: MouseEvent) => {
    byKeyboard.current = detail === 0
    before.current = null
    setOpen(!open)
  }
  return { open, byKeyboard: byKeyboard.current, root, button, toggle, close, choose }
}
