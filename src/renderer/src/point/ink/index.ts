// Ink on slides.
export { type InkStyle, inkEl, type StagePoint, strokePath } from './element'
export { strokeErased } from './eraser'
