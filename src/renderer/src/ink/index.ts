// Ink: pens and strokes as records, drawn to SVG, recognised as shapes, and hit by the eraser and the lasso.

export {
  type Box,
  boundsOf,
  distanceToInk,
  insidePolygon,
  type Point,
  pairsOf,
  rdp,
  segDist,
} from './geometry'
export { cleanPen, DEFAULT_PENS, loadPens, PEN_LABELS, PENS_KEY, savePens } from './pens'
export { type RecognizedShape, recognize } from './recognize'
export type { InkShape, InkSpec, PenKind, PenSpec } from './records'
export { drawOver, type ReplayTiming, replayMs } from './replay'
export { cleanInk, inkOf } from './stroke'
export { inkSvg, liveStroke, type PenStyle, penStyle, smoothPath } from './svg'
