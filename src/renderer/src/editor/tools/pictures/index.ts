// The groups of the Format tab for a picture that is no drawing.

export { PictureAdjust } from './PictureAdjust'
export { PictureSize } from './PictureSize'
export { PictureStyles } from './PictureStyles'
