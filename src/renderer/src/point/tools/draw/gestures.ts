// What each ink tool does between the press and the release.

import type { Controller } from '../../commands'
import { eraseAt, type StagePoint, Stroke, snapToRuler } from '../../ink'
import { currentPen, drawState, type InkTool, setDraw } from './state'

/**
 * A gesture without a `stroke` has nothing to paint while it lasts, and one without `end` has
 * nothing left to do at the release.
 */
export interface InkGesture {
  /** What is shown of it while it lasts. */
  stroke?: Stroke
  move(through: readonly StagePoint[]): void
  end?(): void
}

type Begin = (controller: Controller, slideId: string, start: StagePoint) => InkGesture

const tracing = (stroke: Stroke, end: () => void): InkGesture => ({
  stroke,
  move(through) {
    for (const point of through) stroke.extend(point)
  },
  end,
})

/**
 * Ruler, shape mode and pen are read at the press and hold for the whole stroke. The deck is
 * touched only at the end; a stroke that `asShape` does not turn into a shape is stored as ink.
 */
const write: Begin = (controller, slideId, start) => {
  const { ruler, toShape } = drawState(controller)
  const pen = currentPen(controller)
  const stroke = new Stroke(start, snapToRuler(ruler, start, pen.width))
  return tracing(stroke, () =>
    controller.deck.addEl(slideId, (toShape && stroke.asShape(pen)) || stroke.asInk(pen)),
  )
}

/**
 * Hidden ink inside the loop is left out of the selection. A slide that is gone by the release
 * yields nothing. The tool is put down before selecting, so the pointer can act on what was
 * caught.
 */
const lasso: Begin = (controller, slideId, start) => {
  const stroke = new Stroke(start)
  return tracing(stroke, () => {
    const caught = stroke.encircled(controller.deck.slide(slideId)?.els ?? [])
    const seen = caught.filter(({ kind }) => kind !== 'ink' || !controller.state.inkHidden)
    setDraw(controller, { tool: null })
    controller.select(seen.map(({ id }) => id))
  })
}

/**
 * Erases as the pointer moves, so it needs no `end`. Each move starts from the last point of the
 * one before, which leaves no gap between them: after A, a move through B and C erases along A, B,
 * C, and the next starts at C.
 */
const erase: Begin = (controller, slideId, start) => {
  let last = start
  const move = (through: readonly StagePoint[]) => {
    if (!controller.state.inkHidden)
      eraseAt(controller.deck, slideId, [last, ...through], drawState(controller).eraserMode)
    // Kept up even while the ink is hidden, so a later move does not start from an old place.
    last = through.at(-1) ?? last
  }
  // The press itself erases, even if the pointer never moves.
  move([])
  return { move }
}

export const GESTURES: Record<InkTool, Begin> = { pen: write, highlighter: write, lasso, eraser: erase }
