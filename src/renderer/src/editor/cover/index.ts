// Cover pages: ordinary content at the document's start, found again by a bookmark.
export { coverEnd, fitCover, insertCover, removeCover } from './cover'
export { COVER_MARK, COVER_PAGES } from './designs'
