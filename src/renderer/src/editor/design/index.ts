// Document design: themes, colours, fonts, style sets, watermarks and page borders of a text document.
export {
  COLOR_SCHEMES,
  DESIGN_FONTS,
  FONT_SCHEMES,
  SPACING_SCHEMES,
  STYLE_SETS,
  THEMES,
} from './catalog'
export {
  BORDER_ARTS,
  BORDER_STYLES,
  cleanColorScheme,
  cleanDesign,
  cleanFontScheme,
  cleanPageBorder,
  cleanPageFill,
  cleanSpacing,
  cleanStyleSet,
  cleanWatermark,
  EFFECTS,
  SAFE_FONT,
  SAFE_ID,
  SAFE_IMAGE,
  safeFont,
} from './clean'
export { HEX, isHex, mix, resolveColor, safeTokenColor } from './colors'
export { DEFAULT_DESIGN, designOf, withModifiedStyles } from './design'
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
export { designCss, fontList, type HeadingFacts, headingCss, headingLooks } from './styleSheet'
export type * from './types'
