// A thing on a page: a line of text, a picture of the file, or one that was put there; and how the pointer moves it.

import { type PointerEvent, useState } from 'react'
import { type Box, boxOnly } from '../model/geometry'
import { type Corner, resizedBox } from '../model/placing'
import { trackDrag } from './drag'

export interface Thing {
  key: string // the same for a line or picture of the file before and after it is edited
  box: Box
  /** What a click on it does. */
  open: () => void
  /** Gives it another place. None for a picture that was taken out. */
  put?: (place: Box) => void
  /** How it looks while it is dragged, where only the page itself shows it. */
  copy?: () => string | null
  /** Offered while it is chosen. */
  actions: readonly (readonly [label: string, run: () => void])[]
}

interface Dragged {
  key: string
  box: Box
  copy?: string | null
}

export function useDragged(zoom: number) {
  const [dragged, setDragged] = useState<Dragged | null>(null)

  const follow = (
    event: PointerEvent<HTMLElement>,
    { key, put, copy }: Thing,
    placeAt: (dx: number, dy: number) => Box,
    onClick?: () => void,
  ) => {
    const picture = copy?.()
    trackDrag(event, zoom, {
      onMove: (dx, dy) => setDragged({ key, box: placeAt(dx, dy), copy: picture }),
      onRelease: (isDragged, dx, dy) => {
        setDragged(null)
        if (isDragged) put?.(placeAt(dx, dy))
        else onClick?.()
      },
    })
  }
  const move = (event: PointerEvent<HTMLElement>, thing: Thing) => {
    const { x, y, w, h } = thing.box
    follow(event, thing, (dx, dy) => ({ x: x + dx, y: y + dy, w, h }), thing.open)
  }
  const resize = (event: PointerEvent<HTMLElement>, thing: Thing, corner: Corner) => {
    const base = boxOnly(thing.box)
    follow(event, thing, (dx, dy) => resizedBox(base, corner, dx, dy))
  }
  return { dragged, move, resize }
}
