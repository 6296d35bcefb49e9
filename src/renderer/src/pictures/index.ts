// Pictures: their looks and crops as records, on screen and drawn in, and what makes new pictures out of old ones.
export { type ClippedPicture, holdsPictures, picturesIn } from './clipped'
export {
  cropOf,
  cropped,
  NO_CROP,
  type PictureCrop,
  ratioCrop,
  type Size,
  wholeSize,
} from './crop'
export { MAX_IMAGE_BYTES, readPicture } from './insert'
export {
  ARTISTIC,
  CORRECTIONS,
  cleanLook,
  GLOWS,
  lookOf,
  PICTURE_STYLES,
  type PictureAttrs,
  type PictureBorder,
  type PictureLook,
  RECOLORS,
  REFLECTIONS,
  SATURATIONS,
  SHADOWS,
  SHAPES,
  SOFT_EDGES,
  TONES,
  TRANSPARENCIES,
} from './look'
export {
  bakePicture,
  bakePictures,
  compressPicture,
  hasLook,
  pictureEffect,
  removeBackground,
  scalePicture,
  setTransparentColor,
} from './process'
export { showLook } from './show'
export { shrinkPicture } from './shrink'
export { charsToBytes, readAsDataUrl } from './surface'
export { turnPictures } from './turn'
export { loadPicture } from './work'
