// Workbook files: what each format is read into, and what it is written from.

export { cleanBook } from './cleanBook'
export {
  bomUtf8,
  readCsv,
  readDelimitedText,
  utf8,
  writeCsv,
  writeTsv,
  writeUnicodeText,
} from './delimitedText'
export { readDodoGrid, writeDodoGrid } from './native'
export { FileError, type FileFault, type OpenedBook } from './records'
export { delimited, gridOf, shown, type UsedGrid } from './shown'
export { type ChartPoint, type ReadChart, readXlsx, type XlsxReaders } from './xlsx'
