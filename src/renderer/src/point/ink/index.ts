// Ink on slides.
export { inkEl, type StagePoint, shownInk, strokePath } from './element'
export { strokeErased } from './eraser'
export { type EraserMode, eraseAt } from './erasing'
export { FALLBACK_PEN, type InkPen, PEN_KINDS, type PenKind, penKindOf, readPens, savePens } from './pens'
export { inkPoints, strokeTime } from './points'
export { type InkRuler, RULER_LENGTH, RULER_THICKNESS, snapToRuler, turned } from './ruler'
export { Stroke } from './stroke'
