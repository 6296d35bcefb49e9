// Pages of a text document: their settings, laying out, drawing, and the objects that stand on them.
//
// The browser lays the text out in one long column. To make pages of it, `paginator.ts` goes through four stages, each of
// which takes only what the one before gives:
//
//   measure/  asks the browser how high each block is, and where it may be cut     gives `FlowItem` (model/flow.ts)
//   pages/    decides what stands on which page, and never sees an element         gives `Page` (pages/values.ts)
//   correct/  tells what has to stand between the blocks so that they come there   gives `PageFlow` (model/pageFlow.ts)
//   draw/     makes decorations of that; `parts/` adds what else stands on pages
//
// Read the values first, then `pages`: index, page, band, column, step. A page is a function of its `PageStart`. It is
// made of bands, one for each run of text in the same columns; a band of columns, a column of pieces of blocks. To try
// something else is to make another value: nothing is put back. So a rule about where pages end is a line in `endings`
// (pages/column.ts), and one about a kind of block a cut that it offers (measure/cuts).
//
// `objects/` has the commands on pictures, `compare/` random text that pages are tried with without a browser.
import type { Extensions } from '@tiptap/core'
import { pageContributors } from './contributors'
import { KeptColumns } from './keptColumns'
import type { DocLayout } from './model'
import { ObjectTools } from './objects'
import { OtherPaper } from './objects/otherPaper'
import { Pagination } from './pagination'
import { Hyphenation } from './parts/hyphenation'
import { Tabs } from './parts/tabs'

export type { PageContributor, Pass } from './contributor'
export { setBandValues } from './draw/bands'
export { setCarriedBands } from './draw/letterhead'
export { SHEET_GAP } from './draw/sheets'
export {
  bringingColumns,
  columnsTaken,
  holderOf,
  SETS_COLUMNS,
  topLevelBreaks,
} from './keptColumns'
export * from './model'
export * from './objects'
export { Pagination } from './pagination'
export { type HyphenCandidate, hyphenCandidates } from './parts/hyphenation'
export { sheetCss } from './sheet'

interface PageOptions {
  getLayout: () => DocLayout
  /** After every pass: the screen shows the new page count. */
  onPagesChange?: () => void
  /** A page has no place for a picture that was dropped there. */
  onPictureLeft?: () => void
  /** Somebody deleted a section break that has to stay: the text on its sides has different columns. */
  onBreakLeft?: () => void
}

/** What shows an open document as pages. */
export const pageExtensions = ({
  getLayout,
  onPagesChange,
  onPictureLeft,
  onBreakLeft = () => undefined,
}: PageOptions): Extensions => [
  Pagination.configure({
    getLayout,
    onChange: onPagesChange ?? (() => undefined),
    contributors: pageContributors,
  }),
  KeptColumns.configure({ getLayout, onBreakLeft }),
  OtherPaper.configure({ getLayout }),
  Hyphenation,
  Tabs,
  onPictureLeft ? ObjectTools.configure({ onRefused: onPictureLeft }) : ObjectTools,
]
