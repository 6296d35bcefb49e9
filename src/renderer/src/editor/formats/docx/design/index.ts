// The design of a document in a Word file: watermark, page fill and page borders, written and read.

export { pageBordersXml, readPageBorders } from './pageBorders'
export { pageFillXml, readPageFill } from './pageFill'
export { readWatermark, textWatermark } from './watermark'
