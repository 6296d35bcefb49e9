// Presentations as files.
export {
  type DeckSeed,
  isTooLarge,
  leftOutNote,
  openPresentation,
  openPresentationFile,
  pickPresentation,
} from './open'
export { JOINING, joinPieces } from './pptx/original/pieces'
export { packRecord } from './pptx/original/record'
export { chartOf } from './pptx/write/chartData'
export { type OpenedDeck, POINT_OPEN_FORMATS, readPresentationFile } from './readers'
export { readDodoSlide, writeDodoSlide, writePptx } from './work'
