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

const MOST_OWN_W = 1260
const LEAST_OWN_W = 300

/** Of the usual stages, the one for slides of that shape. */
const usualWidth = ({ cx, cy }: SlideSize) =>
  Math.abs(cx / cy - 4 / 3) < 0.03 ? NARROW_STAGE_W : WIDE_STAGE_W

/** Slides in another shape, such as an A4 page, have a stage of their own. Wider ones lie on the wide stage. */
export function ownWidth(size: SlideSize): number | undefined {
  const width = 4 * Math.round((STAGE_H * size.cx) / size.cy / 4) // whole points, as paper is measured
  const isOwn = usualWidth(size) === WIDE_STAGE_W && width <= MOST_OWN_W && width >= LEAST_OWN_W
  return isOwn ? width : undefined
}

export function fitOf({ cx, cy }: SlideSize, stageW = usualWidth({ cx, cy })): Fit {
  const perEmu = Math.min(stageW / cx, STAGE_H / cy)
  const mapping = { x: (stageW - cx * perEmu) / 2, y: (STAGE_H - cy * perEmu) / 2, sx: perEmu, sy: perEmu }
  return { stageW, scale: perEmu * EMU_PER_PX, mapping }
}
