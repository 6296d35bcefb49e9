// The design of a document in a Word file: theme, watermark, page fill and page borders, written and read.

export { pageBordersXml, readPageBorders } from './pageBorders'
export { type PageBackground, pageFillXml, readPageFill } from './pageFill'
export { type FileTheme, readThemeFile, readThemeXml, themeFile, themeXml } from './theme'
export { pictureWatermark, readWatermark, type TextAreaSizes, textWatermark } from './watermark'
