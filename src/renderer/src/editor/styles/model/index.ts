// Named styles as plain records: for the document's settings, its design and its files.

export { cleanFileLooks, type FileLook, otherNumbersCss } from './fileLooks'
export {
  flattenNamedStyles,
  type WordParagraphStyle,
  withStyleAlignment,
  wordParagraphStyles,
  wordStyleId,
} from './files'
export {
  cleanHeadingNumbers,
  cleanNumberLevels,
  type HeadingNumber,
  type NumberLevel,
} from './headingNumbers'
export {
  BUILT_IN,
  cleanNamedStyles,
  HEADING_FIELDS,
  type NamedStyle,
  namedStylesCss,
  type StyleAlignment,
  userStyles,
} from './named'
