// Design ideas: a slide laid out anew from its own content and the theme's colours.
export type { DesignId } from './designs'
export { besideCaption, fillingOf, isFilled } from './emptyBoxes'
export { asGround, inked, onFill, onGround, restyle } from './grounds'
export { applyDesign, suggestions } from './suggestions'
