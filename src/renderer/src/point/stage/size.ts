// The size of the stage as one record, for code that treats both axes alike.

import { STAGE_H } from '../model'

export interface Stage {
  readonly w: number
  readonly h: number
}

const known = new Map<number, Stage>()

/** Always the same object for a width: thumbnails are drawn again when it changes. */
export function stageOf(stageW: number): Stage {
  const stage = known.get(stageW) ?? { w: stageW, h: STAGE_H }
  known.set(stageW, stage)
  return stage
}
