// Fonts: the families at hand, the catalogue of others, and the fonts picked last.
export { CATALOG, type CatalogFont, catalogFont } from './catalog'
export {
  availableFonts,
  ensureFont,
  ensureFonts,
  type FontState,
  fontState,
  fontsVersion,
  isAvailable,
  isOnlyDownloaded,
  previewFont,
  startFonts,
  subscribeFonts,
} from './fonts'
export { recentFonts, rememberFont } from './recent'
