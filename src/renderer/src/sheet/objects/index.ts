// Floating objects: pictures, drawings, ink and charts that lie over a sheet's cells.

export { loadPicture, objectPicture, rasterize } from './picture'
