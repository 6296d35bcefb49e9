// The PDF editor, as its screens use it.

export type { PageContent } from './model/analysis'
export { trimSelection } from './model/choosing'
export { htmlOfTables } from './model/copiedTables'
export {
  type Edits,
  type HistoryAction,
  historyReducer,
  newKey,
  nextRev,
  type PdfEdit,
  type PdfHistory,
  type PdfSnap,
  remapEdits,
  remapPages,
  type StampPicture,
  startHistory,
} from './model/edits'
export { moveOrder } from './model/moving'
export { stampBox } from './model/placing'
export { type AskPassword, type LoadedPdf, loadPdf } from './view/document'
export { shownBox } from './view/draw'
export { saveHelp } from './view/help'
export { PAGE_KEYS, type PdfMode, PdfPage } from './view/PdfPage'
export { type PageSize, PdfThumbs } from './view/PdfThumbs'
export { onPageKey, pageStop } from './view/pageKeys'
export { pickImage } from './view/pickImage'
export { SignatureDialog } from './view/SignatureDialog'
export { selectedText } from './view/selectedText'
export { findLostWork, type KeptFile, KeptWork, type LostWork, takeHandedOver } from './work/draftWork'
export { work } from './work/work'
