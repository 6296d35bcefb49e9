// Erasing the ink elements of a slide, whole or in part.

import { boundsOf } from '../../ink/geometry'
import type { Deck, NewElement, SlideElement } from '../model'
import { inkEl, type StagePoint, shownInk } from './element'
import { distance, filledIn, inkPoints, lengthOf } from './points'

export type EraserMode = 'stroke' | 'point'

const GAP = 4 // px between the points that are tested
const POINT_RADIUS = 10
/** A stroke can be stretched far past the slide, and a damaged one to any length. */
const MOST_FILLED = 100_000

function traceOf(el: SlideElement) {
  const points = inkPoints(el)
  return { points, box: boundsOf(points.flatMap(({ x, y }) => [x, y])) }
}

/** An element keeps its record until it changes. */
const traces = new WeakMap<SlideElement, ReturnType<typeof traceOf>>()

/** Its points, close together; none when the eraser's way stays further than `reach` from all of them. */
function pointsInReach(el: SlideElement, way: readonly StagePoint[], reach: number): StagePoint[] {
  if (!traces.has(el)) traces.set(el, traceOf(el))
  const { points, box } = traces.get(el)!
  const isNear = ({ x, y }: StagePoint) =>
    x >= box.left - reach && x <= box.right + reach && y >= box.top - reach && y <= box.bottom + reach
  if (!way.some(isNear)) return []
  return filledIn(points, Math.max(GAP, lengthOf(points) / MOST_FILLED))
}

const isOn = (way: readonly StagePoint[], reach: number) => (point: StagePoint) =>
  way.some(at => distance(at, point) <= reach)

function isTouched(el: SlideElement, way: readonly StagePoint[]): boolean {
  const reach = Math.max(8, (el.lineW ?? 3) / 2 + 4)
  return pointsInReach(el, way, reach).some(isOn(way, reach))
}

/** What is left of the stroke, which may be nothing; null when it is untouched. */
export function eraseFrom(el: SlideElement, way: readonly StagePoint[], radius: number): NewElement[] | null {
  const { line, lineW, alpha, pencil } = el
  const reach = radius + (lineW ?? 3) / 2
  const isErased = isOn(way, reach)
  const runs: StagePoint[][] = [[]]
  for (const point of pointsInReach(el, way, reach)) {
    if (isErased(point)) runs.push([])
    else runs.at(-1)!.push(point)
  }
  if (runs.length === 1) return null
  return runs.filter(run => run.length > 1).map(run => inkEl(run, { line, lineW, alpha, pencil }))
}

/** One step of undo. `through` are the places of the pointer; the way between them is erased too. */
export function eraseAt(deck: Deck, slideId: string, through: readonly StagePoint[], mode: EraserMode): void {
  const way = filledIn(through, GAP)
  const cuts = shownInk(deck.slide(slideId)).flatMap(el => {
    const pieces = mode === 'point' ? eraseFrom(el, way, POINT_RADIUS) : isTouched(el, way) ? [] : null
    return pieces ? [{ el, pieces }] : []
  })
  if (!cuts.length) return
  deck.transact(() => {
    for (const { el, pieces } of cuts) {
      deck.removeEls(slideId, [el.id])
      for (const piece of pieces) deck.addEl(slideId, piece, el.z ?? 0)
    }
  })
}
