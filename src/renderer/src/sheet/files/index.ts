// Workbook files: what each format is read into, and what it is written from.

export {
  readCsv,
  readDelimitedText,
  utf8,
  writeCsv,
  writeTsv,
  writeUnicodeText,
} from './delimitedText'
export { writePrn } from './formattedText'
export {
  LOSSES,
  notInCells,
  notInText,
  notInWebPage,
  notInXlsx,
  notOnSheet,
  type WrittenFile,
} from './losses'
export { readDodoGrid, writeDodoGrid } from './native'
export { readOds } from './ods/read'
export { writeOds } from './ods/write'
export { drawPictures } from './pictures'
export { gridOf } from './plainText'
export { FileError, type FileFault, type OpenedBook } from './records'
export { growRows } from './rowHeights'
export { type BookSnapshot, calculateAll, snapshotOf, storedMaps } from './snapshot'
export { readHtmlTables, writeHtml } from './webPage'
export { readXlsx } from './xlsx'
export { savedXlsx } from './xlsx/original'
export { type ExcelKind, writeXlsx } from './xlsx/write'
export { readXmlSpreadsheet, writeXmlSpreadsheet } from './xmlSpreadsheet'
