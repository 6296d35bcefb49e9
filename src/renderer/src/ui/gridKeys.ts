// The arrow keys of panels: among controls that stand beside each other the focus moves as they stand on screen, in a
// plain list from one to the next and round.

import type { KeyboardEvent } from 'react'

type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

const CONTROLS = 'button:enabled, input:is([type="color"], [type="checkbox"]):enabled'
const SIDEWAYS = new Set(['ArrowLeft', 'ArrowRight'])
const SLACK = 1 // px by which neighbours may overlap

const sideways = (from: Box, to: Box) =>
  Math.max(0, to.left - from.right + SLACK, from.left - to.right + SLACK)
const inRow = (from: Box, to: Box) => to.top < from.bottom - SLACK && from.top < to.bottom - SLACK

/** The room between two boxes in the key's direction; below 0 for a box that does not lie that way. */
const GAPS: Record<string, (from: Box, to: Box) => number> = {
  ArrowDown: (from, to) => to.top - from.bottom + SLACK,
  ArrowUp: (from, to) => from.top - to.bottom + SLACK,
  ArrowRight: (from, to) => (inRow(from, to) ? to.left - from.right + SLACK : -1),
  ArrowLeft: (from, to) => (inRow(from, to) ? from.left - to.right + SLACK : -1),
}

/** The place of the nearest box in the nearest row or column; `at` itself at an edge. */
export function neighbour(boxes: readonly Box[], at: number, key: string): number {
  const from = boxes[at]
  const ahead = boxes
    .map((box, place) => ({ place, gap: Math.round(GAPS[key](from, box)), aside: sideways(from, box) }))
    .filter(({ gap }) => gap >= 0)
  const [nearest] = ahead.sort((a, b) => a.gap - b.gap || a.aside - b.aside)
  if (!nearest) return at
  if (SIDEWAYS.has(key)) return nearest.place
  // Beside a row of icons may stand a word that begins a little nearer.
  const row = ahead.filter(({ place }) => inRow(boxes[nearest.place], boxes[place]))
  return row.sort((a, b) => a.aside - b.aside)[0].place
}

/** Where menus stand beside each other, up and down stay in the one that has the focus. */
function hasMenuBeside(menu: Element): boolean {
  const box = menu.getBoundingClientRect()
  const others = [...menu.parentElement!.children].filter(other => other !== menu && other.matches('.menu'))
  return others.some(other => inRow(box, other.getBoundingClientRect()))
}

/** A handler for the capture phase, so that it goes before those of the menus inside. */
export function gridKeys(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget } = event
  if (event.ctrlKey || event.altKey || event.metaKey) return
  if (key !== 'Home' && key !== 'End' && !Object.hasOwn(GAPS, key)) return
  const menu = Object.hasOwn(GAPS, key) && !SIDEWAYS.has(key) && (event.target as Element).closest('.menu')
  const place = menu && currentTarget.contains(menu) && hasMenuBeside(menu) ? menu : currentTarget
  const controls = [...place.querySelectorAll<HTMLElement>(CONTROLS)].filter(control =>
    control.checkVisibility(),
  )
  const at = controls.indexOf(event.target as HTMLElement)
  if (!controls.length || (at < 0 && event.target !== currentTarget)) return
  const boxes = controls.map(control => control.getBoundingClientRect())
  const isGrid = boxes.some((box, place) => place > 0 && inRow(boxes[place - 1], box))
  if (!isGrid && SIDEWAYS.has(key)) return
  event.preventDefault()
  event.stopPropagation()
  if (key === 'End' || (at < 0 && key === 'ArrowUp')) controls.at(-1)!.focus()
  else if (key === 'Home' || at < 0) controls[0].focus()
  else if (isGrid) controls[neighbour(boxes, at, key)].focus()
  else controls.at((at + (key === 'ArrowUp' ? -1 : 1)) % controls.length)!.focus()
}
