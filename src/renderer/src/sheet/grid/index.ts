// The grid: one sheet drawn on a canvas, and the pointer's gestures over it.

export { fontOf } from '../cellLook'
export { Grid } from './Grid'
export { HEADER_H, outlineGutter } from './geometry'
export { isInView, type LineSpan, lineSpan } from './inView'
export type * from './props'
export { expandMerges, isWholeCols, isWholeRows } from './selections'
export { FILTER_BUTTON_ROOM } from './targets'
