// The arrow keys on a chosen thing of a page.

import type { KeyboardEvent } from 'react'

const ARROWS: Readonly<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}
const LARGE_STEP = 10

/** How far an arrow key moves a thing on the page, in page units; with Shift in larger steps. */
export function arrowWay({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent) {
  const way = ctrlKey || altKey || metaKey ? undefined : ARROWS[key]
  const step = shiftKey ? LARGE_STEP : 1
  return way && ([way[0] * step, way[1] * step] as const)
}

/** By how much an arrow key with Ctrl and Shift makes a thing wider: up and to the right it grows. */
export function arrowGrowth({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): number | undefined {
  const way = shiftKey && (ctrlKey || metaKey) && !altKey ? ARROWS[key] : undefined
  return way && (way[0] - way[1]) * LARGE_STEP
}
