// The size of the stage as one record, for code that treats both axes alike.

import { NARROW_STAGE_W, STAGE_H, WIDE_STAGE_W } from '../model'

export interface Stage {
  readonly w: number
  readonly h: number
}

const WIDE: Stage = { w: WIDE_STAGE_W, h: STAGE_H }
const NARROW: Stage = { w: NARROW_STAGE_W, h: STAGE_H }

/** Always the same object for a width: thumbnails are drawn again when it changes. */
export const stageOf = (stageW: number): Stage => (stageW === NARROW_STAGE_W ? NARROW : WIDE)
