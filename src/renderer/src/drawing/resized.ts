// A drawing that was resized where it stands, and is then changed: it keeps the size that its user gave it.
import { renderDrawing } from './render'
import { type DrawingSpec, numberOf } from './spec'

interface Size {
  width: number
  height: number
}

const LEAST_SIDE = 10

/** As its dialog is to show it: that of a shape tells width and height. */
export function asResized(spec: DrawingSpec, shown: Size): DrawingSpec {
  if (spec.kind !== 'shape') return spec
  const drawn = renderDrawing(spec)
  const side = (own: unknown, now: number, before: number) =>
    Math.max(LEAST_SIDE, Math.round(numberOf(own) + now - before))
  return {
    ...spec,
    w: side(spec.w, shown.width, drawn.width),
    h: side(spec.h, shown.height, drawn.height),
  }
}

/** The size of `next` in the place of `old`, which is shown there with a size of its own. */
export function changedSize(old: DrawingSpec, shown: Size, next: DrawingSpec): Size {
  const after = renderDrawing(next)
  if (next.kind === 'shape') return after // its record says it
  const before = renderDrawing(old)
  const across = shown.width / before.width
  const isAlike = Math.abs(after.height / after.width - before.height / before.width) < 0.01
  const down = isAlike ? shown.height / before.height : across
  const rounded = (side: number) => Math.round(side * 10) / 10
  return { width: rounded(after.width * across), height: rounded(after.height * down) }
}
