// Pictures: their looks and crops as records, on screen and drawn in, and what makes new pictures out of old ones.
export {
  cleanCrop,
  cropOf,
  cropped,
  keptPart,
  NO_CROP,
  type PictureCrop,
  ratioCrop,
  type Size,
  wholeSize,
} from './crop'
export { MAX_PICTURE_BYTES, readPicture } from './insert'
export {
  ARTISTIC,
  BORDER_DASHES,
  type BorderDash,
  CORRECTIONS,
  cleanLook,
  colorFilter,
  GLOWS,
  lookOf,
  outerShadows,
  PICTURE_STYLES,
  type PictureAttrs,
  type PictureBorder,
  type PictureLook,
  type PictureShape,
  RECOLORS,
  REFLECTIONS,
  SATURATIONS,
  SHADOWS,
  SHAPES,
  SOFT_EDGES,
  shapeOf,
  TONES,
  TRANSPARENCIES,
} from './look'
export {
  bakePicture,
  bakePictures,
  type CompressChoice,
  compressPicture,
  hasLook,
  pictureEffect,
  removeBackground,
  scalePicture,
  setTransparentColor,
} from './process'
export { showLook } from './show'
export { shrinkPicture } from './shrink'
export { charsToBytes, toDataUrl } from './surface'
export { loadPicture, type NewPicture } from './work'
