// Named styles as plain records: for the document's settings, its design and its files.
export {
  flattenNamedStyles,
  type WordParagraphStyle,
  withStyleAlignment,
  wordParagraphStyles,
  wordStyleId,
} from './files'
export {
  BUILT_IN,
  cleanNamedStyles,
  isBuiltIn,
  MAX_STYLES,
  type NamedStyle,
  namedStylesCss,
  newStyleId,
  type StyleAlignment,
  type StyleLook,
  userStyles,
} from './named'
