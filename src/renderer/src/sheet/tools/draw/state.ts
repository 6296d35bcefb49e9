// What the screen holds for drawing: the pens, the tool in hand, and a replay that runs.

import { loadPens, type PenSpec } from '../../../ink'
import { readPreference } from '../../../lib/preferences'
import { toolState } from '../../commands'
import type { Replay } from './strokes'

export type DrawTool = { kind: 'pen'; pen: PenSpec; index: number } | { kind: 'lasso' } | { kind: 'eraser' }

export const INK_TO_SHAPE_KEY = 'gridmont.inkToShape'

interface DrawState {
  /** None while the pointer selects as usual. */
  tool: DrawTool | null
  pens: readonly PenSpec[]
  inkToShape: boolean
  replaying: Replay | null
}

export const drawState = toolState<DrawState>(() => ({
  tool: null,
  pens: loadPens(),
  inkToShape: readPreference(INK_TO_SHAPE_KEY) === '1',
  replaying: null,
}))
