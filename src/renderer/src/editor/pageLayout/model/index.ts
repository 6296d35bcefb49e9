// Page layout without a page: the document's settings and what is worked out from them.
export {
  type BandKind,
  type BandValues,
  bandParts,
  PAGE_OF_PAGES,
  pageNumberText,
  todayInBands,
} from './bands'
export * from './columns'
export * from './lineText'
export * from './paper'
export * from './settings'
