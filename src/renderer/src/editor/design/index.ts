// Document design: themes, colours, fonts, style sets, watermarks and page borders of a text document.
export { type DesignTheme, THEMES } from '../../themes'
export { DESIGN_FONTS, SPACING_SCHEMES, STYLE_SETS } from './catalog'
export {
  BORDER_ARTS,
  BORDER_STYLES,
  cleanDesign,
  cleanPageBorder,
  cleanPageFill,
  cleanStyleSet,
  cleanWatermark,
  MAX_IMAGE,
  SAFE_IMAGE,
} from './clean'
export { DEFAULT_DESIGN, designOf, drawingThemeOf } from './design'
export {
  readDefaultDesign,
  readSaved,
  type SavedKind,
  saveDefaultDesign,
  savedColorSchemes,
  savedFontSchemes,
  savedStyleSets,
  savedWatermarks,
  saveWatermark,
  writeSaved,
} from './saved'
export {
  designCss,
  type FontLines,
  fontList,
  type HeadingFacts,
  headingLooks,
  linesCss,
} from './styleSheet'
export type * from './types'
