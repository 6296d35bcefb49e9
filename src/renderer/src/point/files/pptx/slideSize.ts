// The size of a file's slides. On the stage they are fitted whole and centred.

import { NARROW_STAGE_W, STAGE_H, WIDE_STAGE_W } from '../../model'
import { EMU_PER_PX } from './units'

/** Of a slide, in EMU. */
export interface SlideSize {
  cx: number
  cy: number
}

export interface Fit {
  stageW: number
  scale: number // of lengths and of type
  /** A point of the file lies at x + its x × sx on the stage, and likewise downwards. */
  mapping: { x: number; y: number; sx: number; sy: number }
}

export const USUAL_SIZE: SlideSize = { cx: WIDE_STAGE_W * EMU_PER_PX, cy: STAGE_H * EMU_PER_PX }

/** What the slides take of the stage. */
export const areaOf = ({ stageW, mapping: { x, y } }: Fit): { w: number; h: number } => ({
  w: stageW - 2 * x,
  h: STAGE_H - 2 * y,
})

export const areaFor = ({ fit, stageW }: { fit?: Fit; stageW: number }): { w: number; h: number } =>
  fit ? areaOf(fit) : { w: stageW, h: STAGE_H }

export function fitOf({ cx, cy }: SlideSize): Fit {
  const stageW = Math.abs(cx / cy - 4 / 3) < 0.03 ? NARROW_STAGE_W : WIDE_STAGE_W
  const perEmu = Math.min(stageW / cx, STAGE_H / cy)
  const mapping = { x: (stageW - cx * perEmu) / 2, y: (STAGE_H - cy * perEmu) / 2, sx: perEmu, sy: perEmu }
  return { stageW, scale: perEmu * EMU_PER_PX, mapping }
}
