// Floating objects: pictures, drawings, ink and charts that lie over a sheet's cells.

export { anchorOf, objectClip, objectRect } from './anchors'
export { cleanAnchor, cleanObject, quarterTurn } from './clean'
export { loadPicture, objectPicture, picturesReady } from './picture'
export {
  addObject,
  changeObjects,
  deleteObjects,
  isShown,
  objectOf,
  type StackEntry,
  shownObjects,
  stackOf,
} from './stack'
