// The design of a document in a Word file: watermark, page fill and page borders, written and read.

export { pageBordersXml, readPageBorders } from './pageBorders'
export { type PageBackground, pageFillXml, readPageFill } from './pageFill'
export { pictureWatermark, readWatermark, type TextAreaSizes, textWatermark } from './watermark'
