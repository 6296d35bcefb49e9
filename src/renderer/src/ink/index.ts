// Ink: pens and strokes as records, drawn to SVG, recognised as shapes, and hit by the eraser and the lasso.

export { distanceToInk, insidePolygon, type Point, pairsOf } from './geometry'
export { DEFAULT_PENS, loadPens, PEN_LABELS, PENS_KEY, savePens } from './pens'
export { placesPassed } from './pointer'
export { recognize } from './recognize'
export type { InkSpec, PenKind, PenSpec } from './records'
export { drawOver, type ReplayTiming, replayMs } from './replay'
export { cleanInk, inkOf } from './stroke'
export { inkSvg, liveStroke, smoothPath } from './svg'
