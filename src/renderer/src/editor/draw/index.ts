// Ink on the pages: each stroke is a small picture of its own in front of the text.
export { deleteAllInk, eraseAt } from './erase'
export { placeStroke } from './place'
export { replayStrokes } from './replay'
export { strokesOf } from './strokes'
export type { InkTool } from './tool'
