// The outline on screen: its commands and ribbon group, the strip beside the headers, and the Subtotal dialog.

import './outline.css'

export { OUTLINE, OUTLINE_KEY, outlineLevels } from './commands'
export { OutlineRibbonGroup } from './OutlineRibbonGroup'
export { OutlineStrip } from './OutlineStrip'
export { SUBTOTAL_DIALOG } from './SubtotalDialog'
