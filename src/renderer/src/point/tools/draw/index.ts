// Drawing on a slide by hand: pens, erasers, the lasso, the ruler and the replay.

import { InkLayer } from './InkLayer'
import { ReplayLayer } from './ReplayLayer'
import { RulerLayer } from './RulerLayer'
import './draw.css'

export { drawCommands } from './commands'
export { DRAW_TAB } from './DrawTab'
export { INK_TOOL } from './state'

export const INK_LAYERS = [InkLayer, RulerLayer, ReplayLayer]
