// Find and replace in a document.
import type { Extensions } from '@tiptap/core'
import { Search } from './search'

export {
  findMatches,
  formatRuns,
  hasFormat,
  matcher,
  type SearchMatch,
  type SearchOptions,
} from './model/find'
export { type FoldedText, type FoldOptions, fold } from './model/fold'
export { replacementFor } from './model/replace'
export {
  replaceAll,
  replaceCurrent,
  replaceOne,
  Search,
  type SearchInfo,
  type SearchState,
  searchInfo,
  setSearch,
  stepSearch,
} from './search'

export const findExtensions: Extensions = [Search]
