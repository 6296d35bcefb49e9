// The slides in sight stay there when somebody moves, adds or deletes others. The browser holds the one at the upper edge alone, and
// follows it wherever it goes.

import { type RefObject, useLayoutEffect, useRef } from 'react'

/** By how many places to go on, so that most of those that stood from `first` to `last` are in sight. */
export function steadyShift(
  before: readonly string[],
  after: readonly string[],
  first: number,
  last: number,
): number {
  const places = before.slice(first, last + 1).map(id => after.indexOf(id))
  // Below the last one there was nothing yet.
  const end = first + places.length - 1
  const inSight = (shift: number) => places.filter(at => at >= first + shift && at <= end + shift).length
  const shifts = places.flatMap((at, i) => (at < 0 ? [] : at - first - i))
  return shifts.reduce((best, shift) => (inSight(shift) > inSight(best) ? shift : best), 0)
}

function hold(list: HTMLElement, items: readonly Element[], before: readonly string[]): void {
  const { top, bottom } = list.getBoundingClientRect()
  const boxes = items.map(item => item.getBoundingClientRect())
  const isInSight = (box: DOMRect) => box.bottom > top && box.top < bottom
  const first = boxes.findIndex(isInSight)
  if (first < 0) return
  const ids = items.map(({ id }) => id)
  const next = boxes[first + steadyShift(before, ids, first, boxes.findLastIndex(isInSight))]
  if (next) list.scrollTop += next.top - boxes[first].top
}

export function useSteadyList(list: RefObject<HTMLElement | null>): void {
  const shown = useRef<readonly string[]>([])
  useLayoutEffect(() => {
    if (!list.current) return
    const items = [...list.current.querySelectorAll('.slide-item')]
    const before = shown.current
    shown.current = items.map(({ id }) => id)
    if (before.length && before.join() !== shown.current.join()) hold(list.current, items, before)
  })
}
