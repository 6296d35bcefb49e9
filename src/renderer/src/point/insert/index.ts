// What can be put on slides, as records that are laid out for a stage.
export { formatDate } from './dates'
export { drawingEl, drawingThemeOf, redrawn, themedPicture, withNewColors } from './drawings'
export * from './slides'
export * from './tables'
