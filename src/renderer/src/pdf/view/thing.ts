// A thing on a page: a line of text, a picture of the file, or one that was put there; and how pointer and keys move it.

import { type PointerEvent, useRef, useState } from 'react'
import { trWith } from '../../i18n'
import { useDrag } from '../../lib/drag'
import { type Box, boxOnly } from '../model/geometry'
import { type Corner, resizedBox } from '../model/placing'

export interface Thing {
  /** Deleted, but still to be had back. */
  isGone?: boolean
  /** Its place in the stack, from 0 at the bottom: things stand in the order in which they are read. */
  z?: number
  key: string // the same for a line or picture of the file before and after it is edited
  box: Box
  /** What a click on it does; `at`: where on the page, from its left. */
  open: (at?: number) => void
  /** Gives it another place. None for a picture that was taken out. */
  put?: (place: Box) => void
  /** How it looks while it is dragged, where only the page itself shows it. */
  copy?: () => string | null
  remove?: () => void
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
  const latest = useRef(dragged) // keys may come faster than the drawing
  const show = (next: Dragged | null) => {
    latest.current = next
    setDragged(next)
  }

  const startDrag = useDrag()
  const follow = (
    press: PointerEvent<HTMLElement>,
    { key, put, copy }: Thing,
    placeAt: (dx: number, dy: number) => Box,
    onClick?: () => void,
  ) => {
    if (press.button !== 0) return
    press.preventDefault()
    press.stopPropagation()
    const picture = copy?.()
    // An open text ends first: its words belong to what is dragged next.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    let place: Box | null = null
    startDrag(press, {
      isClickable: true,
      onMove: ({ clientX, clientY }) => {
        place = placeAt((clientX - press.clientX) / zoom, (clientY - press.clientY) / zoom)
        show({ key, box: place, copy: picture })
      },
      onEnd: how => {
        show(null)
        if (how !== 'dropped') return
        if (place) put?.(place)
        else onClick?.()
      },
    })
  }
  const move = (event: PointerEvent<HTMLElement>, thing: Thing) => {
    const { x, y, w, h } = thing.box
    const at = x + (event.clientX - event.currentTarget.getBoundingClientRect().left) / zoom
    follow(
      event,
      thing,
      (dx, dy) => ({ x: x + dx, y: y + dy, w, h }),
      () => thing.open(at),
    )
  }
  const resize = (event: PointerEvent<HTMLElement>, thing: Thing, corner: Corner) => {
    const base = boxOnly(thing.box)
    follow(event, thing, (dx, dy) => resizedBox(base, corner, dx, dy))
  }
  /** By keys; it stays where it was until the key is let go, and is then moved in one step. */
  const nudge = ({ key, box, copy }: Thing, change: (box: Box) => Box) => {
    const known = latest.current?.key === key ? latest.current : { box, copy: copy?.() }
    show({ key, box: change(boxOnly(known.box)), copy: known.copy })
  }
  const settle = ({ key, put }: Thing) => {
    const known = latest.current
    if (known?.key !== key) return
    show(null)
    put?.(known.box)
  }
  return { dragged, move, resize, nudge, settle }
}

const CM = 2.54 / 72

/** Between two boxes. */
function distance(a: Box, b: Box): number {
  const dx = Math.max(0, a.x - b.x - b.w, b.x - a.x - a.w)
  const dy = Math.max(0, a.y - b.y - b.h, b.y - a.y - a.h)
  return Math.hypot(dx, dy)
}

/** Where it stands and beside which of the page's lines, for those who do not see it. */
export function placeWords(box: Box, lines: readonly (Box & { text: string })[]): string {
  const place = [(box.x * CM).toFixed(1), (box.y * CM).toFixed(1)]
  const [near] = lines.toSorted((a, b) => distance(box, a) - distance(box, b))
  return near
    ? trWith('عند «{0}»، على بعد {1} سم من يسار الصفحة و{2} سم من أعلاها', near.text, ...place)
    : trWith('على بعد {0} سم من يسار الصفحة و{1} سم من أعلاها', ...place)
}
