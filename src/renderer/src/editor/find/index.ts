// Find and replace in a document.
import type { Extensions } from '@tiptap/core'
import { Search } from './search'

export {
  findMatches,
  type SearchOptions,
} from './model/find'
export { replaceAll, replaceCurrent, searchInfo, setSearch, stepSearch } from './search'

export const findExtensions: Extensions = [Search]
