// The PDF editor, as its screens use it.
//
// `model` reads what can be edited on a page from what the page draws: `operations.ts` (glyphs and pictures), `clusters.ts`
// (letters), `lines.ts`, then `analysis.ts`. Changes wait in `edits.ts`. Saving (`save.ts`) takes the old out of the page
// (`content.ts`, `rewriter.ts`) and prints the new over it (`overlay.ts`). Tools for whole pages are in `pages.ts`. `view`
// shows the pages; `work` has the heavy part done in a worker.

export type { PageContent } from './model/analysis'
export { trimSelection } from './model/choosing'
export { clipOfText } from './model/copiedTables'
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
  type TextEdit,
} from './model/edits'
export type { FieldWay } from './model/fieldOrder'
export { moveOrder } from './model/moving'
export { stampBox } from './model/placing'
export { type AskPassword, expectPages, type LoadedPdf, loadPdf } from './view/document'
export { shownBox } from './view/draw'
export { PAGE_KEYS, type PdfMode, PdfPage } from './view/PdfPage'
export { type PageSize, PdfThumbs } from './view/PdfThumbs'
export { onPageKey, pageStop } from './view/pageKeys'
export { pickImage } from './view/pickImage'
export { SignatureDialog } from './view/SignatureDialog'
export { saveHelp } from './view/saveHelp'
export { selectedText } from './view/selectedText'
export {
  findLostWork,
  type KeptFile,
  KeptWork,
  type LostWork,
  takeHandedOver,
  workLeftUnder,
} from './work/draftWork'
export { forgetFonts } from './work/embeddedFonts'
export { fieldPages } from './work/fieldPages'
export { showTicks } from './work/ticks'
export { work } from './work/work'
