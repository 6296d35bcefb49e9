// Drawing on a sheet: the Draw tab, its commands, and the layers that take and replay ink.

import './draw.css'

export { DRAW, DRAW_KEY } from './commands'
export { DRAW_TAB } from './DrawTab'
export { InkLayer } from './InkLayer'
export { InkReplay } from './InkReplay'
