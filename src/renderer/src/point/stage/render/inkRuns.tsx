// Neighbouring strokes as one drawing, where none has to answer the pointer or move by itself. The browser goes
// through every drawing of the page whenever one changes, and a page of handwriting has a thousand.

import { memo, type ReactNode } from 'react'
import { inkPoints, strokePath } from '../../ink'
import type { SlideElement } from '../../model'
import { inkPaint } from './elementLook'

const ONE_LINE = /^M[-\d. L]+$/

const Line = memo(({ el }: { el: SlideElement }) => <path d={strokePath(inkPoints(el))} {...inkPaint(el)} />)

/** An element keeps its record until it changes. */
const lines = new WeakMap<SlideElement, ReactNode>()

/** Null for what looks right only in a box of its own. */
function lineOf(el: SlideElement): ReactNode {
  if (el.kind !== 'ink') return null
  if (!lines.has(el)) {
    const { w, h, vw, vh, pencil, shadow, glow, path = '' } = el
    const isPlain = w === vw && h === vh && !pencil && !shadow && !glow && ONE_LINE.test(path)
    lines.set(el, isPlain ? <Line key={el.id} el={el} /> : null)
  }
  return lines.get(el)
}

/** Bottom first. `draw` gives what is in no run, with a key. */
export function withInkRuns(
  els: readonly SlideElement[],
  draw: (el: SlideElement) => ReactNode,
): ReactNode[] {
  const runs: { under?: SlideElement; strokes: ReactNode[] }[] = [{ strokes: [] }]
  for (const el of els) {
    const line = lineOf(el)
    if (line) runs.at(-1)!.strokes.push(line)
    else runs.push({ under: el, strokes: [] })
  }
  return runs.flatMap(({ under, strokes }) => [
    under && draw(under),
    strokes.length > 0 && (
      <svg key={`over ${under?.id}`} className="slide-figure" data-kind="ink" width="100%" height="100%">
        {strokes}
      </svg>
    ),
  ])
}
