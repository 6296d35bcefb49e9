// What the Draw tab has in hand while the editor is open.

import type { ArmedTool, Controller, Slice } from '../../commands'
import { type EraserMode, FALLBACK_PEN, type InkPen, type InkRuler, readPens } from '../../ink'
import type { SlideElement } from '../../model'

/** A pencil draws with the tool "pen". */
export type InkTool = 'pen' | 'highlighter' | 'eraser' | 'lasso'

export interface DrawState {
  tool: InkTool | null
  pens: readonly InkPen[]
  chosenId: string | undefined
  eraserMode: EraserMode
  toShape: boolean
  ruler: InkRuler | null
  replay: { strokes: readonly SlideElement[]; timer: ReturnType<typeof setTimeout> } | null
}

/**
 * The first pen read from storage is the chosen one, or none where the list is empty. A change of
 * slide and closing both end a replay, so that its timer does not fire after the strokes have
 * gone.
 */
const drawSlice: Slice<DrawState> = controller => {
  const pens = readPens()
  const stop = () => endReplay(controller)
  return {
    tool: null,
    pens,
    chosenId: pens[0]?.id,
    eraserMode: 'stroke',
    toShape: false,
    ruler: null,
    replay: null,
    onSlideChange: stop,
    onClose: stop,
  }
}

export const drawState = (controller: Controller): Readonly<DrawState> => controller.slice(drawSlice)

/**
 * Writes into the slice object itself, then redraws. Fields that a caller took out of it before
 * keep their old values.
 */
export function setDraw(controller: Controller, patch: Partial<DrawState>): void {
  Object.assign(drawState(controller), patch)
  controller.redraw()
}

export function currentPen(controller: Controller): InkPen {
  const { pens, chosenId } = drawState(controller)
  // A chosen id that is no longer in the list gives the first pen, and an empty list the fallback,
  // so callers always get a pen.
  return pens.find(({ id }) => id === chosenId) ?? pens[0] ?? FALLBACK_PEN
}

export function endReplay(controller: Controller): void {
  const { replay } = drawState(controller)
  // Spares a redraw when nothing is being replayed.
  if (!replay) return
  clearTimeout(replay.timer)
  setDraw(controller, { replay: null })
}

export const INK_TOOL: ArmedTool = {
  // The eraser and the lasso count as armed too, not just the pens.
  isArmed: controller => !!drawState(controller).tool,
  disarm: controller => setDraw(controller, { tool: null }),
  covers: true,
}
