// Pages of a text document: their settings, laying out, drawing, and the objects that stand on them.
import './pages.css'
import type { Extensions } from '@tiptap/core'
import { pageContributors } from './contributors'
import type { DocLayout } from './model'
import { ObjectTools } from './objects'
import { Pagination } from './pagination'
import { Hyphenation } from './parts/hyphenation'

export type { PageContributor, PagePart, Pass } from './contributor'
export { setBandValues } from './draw/bands'
export { watermarkBox } from './draw/decor'
export { SHEET_GAP } from './draw/sheets'
export * from './model'
export * from './objects'
export { Pagination, type PaginationOptions, type PaginationStorage } from './pagination'
export { type HyphenCandidate, hyphenatedParts, hyphenCandidates } from './parts/hyphenation'
export { layoutSignature } from './parts/layers'
export { sheetCss } from './sheet'

interface PageOptions {
  getLayout: () => DocLayout
  /** After every pass: the screen shows the new page count. */
  onPages?: () => void
}

/** What shows an open document as pages. */
export const pageExtensions = ({ getLayout, onPages }: PageOptions): Extensions => [
  Pagination.configure({ getLayout, onChange: onPages ?? (() => undefined), contributors: pageContributors }),
  Hyphenation,
  ObjectTools,
]
