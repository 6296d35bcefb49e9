// Pages of a text document: their settings, laying out, drawing, and the objects that stand on them.
import type { Extensions } from '@tiptap/core'
import { pageContributors } from './contributors'
import type { DocLayout } from './model'
import { ObjectTools } from './objects'
import { Pagination } from './pagination'
import { Hyphenation } from './parts/hyphenation'
import { Tabs } from './parts/tabs'

export type { PageContributor, Pass } from './contributor'
export { setBandValues } from './draw/bands'
export { setCarriedBands } from './draw/letterhead'
export { SHEET_GAP } from './draw/sheets'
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
}

/** What shows an open document as pages. */
export const pageExtensions = ({ getLayout, onPagesChange, onPictureLeft }: PageOptions): Extensions => [
  Pagination.configure({
    getLayout,
    onChange: onPagesChange ?? (() => undefined),
    contributors: pageContributors,
  }),
  Hyphenation,
  Tabs,
  onPictureLeft ? ObjectTools.configure({ onRefused: onPictureLeft }) : ObjectTools,
]
