// The kinds of files that workbooks are read from and written to.

import { WarmWorker } from '../../../lib/warmWorker'
import type { WorkbookReader, WorkbookWriter } from '../../commands'
import {
  FileError,
  type OpenedBook,
  readHtmlTables,
  writeCsv,
  writeDodoGrid,
  writeHtml,
  writePrn,
  writeTsv,
  writeUnicodeText,
} from '../../files'
import type { ReadAnswer, ReadMessage } from './readingWorker'
import { cellsWriter, excelWriter } from './writing'

/** What takes longer is no workbook that anyone could work in. */
const LONGEST_MS = 180_000

const reader = new WarmWorker<ReadMessage, ReadAnswer>(
  () => new Worker(new URL('./readingWorker.ts', import.meta.url), { type: 'module' }),
)

/** Reads with one of the worker's readers: whatever the file holds, the window stays alive. */
export const inWorker =
  (kind: ReadMessage['kind']) =>
  async (bytes: Uint8Array): Promise<OpenedBook> => {
    const answer = await reader.ask({ kind, bytes }, LONGEST_MS)
    if ('fault' in answer) throw new FileError(answer.fault)
    return JSON.parse(answer.json)
  }

export const XLSX_READERS: readonly WorkbookReader[] = [
  { name: 'مصنف Excel', extensions: ['xlsx', 'xlsm'], read: inWorker('xlsx') },
  { name: 'قالب Excel', extensions: ['xltx', 'xltm'], read: inWorker('xlsx') },
]

export const NATIVE_READER: WorkbookReader = {
  name: 'مصنف Gridmont',
  extensions: ['veltgrid'],
  read: inWorker('native'),
}

export const ODS_READER: WorkbookReader = {
  name: 'جدول بيانات OpenDocument',
  extensions: ['ods'],
  read: inWorker('ods'),
}

export const TEXT_READERS: readonly WorkbookReader[] = [
  { name: 'قيم مفصولة بفواصل', extensions: ['csv'], read: inWorker('csv') },
  { name: 'ملفات نصية', extensions: ['txt', 'tsv'], read: inWorker('text') },
]

export const MARKUP_READERS: readonly WorkbookReader[] = [
  // A worker has no HTML parser.
  {
    name: 'صفحة ويب',
    extensions: ['html', 'htm'],
    read: async bytes => ({ book: readHtmlTables(bytes), warnings: [] }),
  },
  { name: 'جدول بيانات XML 2003', extensions: ['xml'], read: inWorker('xml') },
]

export const XLSX_WRITERS: readonly WorkbookWriter[] = [
  { name: 'مصنف Excel', extensions: ['xlsx'], fallback: true, write: excelWriter('xlsx') },
  { name: 'مصنف Excel ممكّن بوحدات الماكرو', extensions: ['xlsm'], write: excelWriter('xlsm') },
  { name: 'قالب Excel', extensions: ['xltx'], write: excelWriter('xltx') },
  { name: 'قالب Excel ممكّن بوحدات الماكرو', extensions: ['xltm'], write: excelWriter('xltm') },
]

export const OPEN_WRITERS: readonly WorkbookWriter[] = [
  { name: 'جدول بيانات OpenDocument', extensions: ['ods'], write: cellsWriter('ods') },
  { name: 'جدول بيانات XML 2003', extensions: ['xml'], write: cellsWriter('xml') },
]

export const WEB_WRITER: WorkbookWriter = {
  name: 'صفحة ويب',
  extensions: ['html', 'htm'],
  write: ({ book, calc, screen }) => writeHtml(book, calc, screen.title()),
}

export const NATIVE_WRITER: WorkbookWriter = {
  name: 'مصنف Gridmont',
  extensions: ['veltgrid'],
  write: ({ book, screen }) => writeDodoGrid(book, screen.title()),
}

const ofSheet = (name: string, extension: string, write: typeof writeCsv): WorkbookWriter => ({
  name,
  extensions: [extension],
  write: ({ book, calc, sheet }) => write(book, calc, sheet.id),
})

export const TEXT_WRITERS: readonly WorkbookWriter[] = [
  ofSheet('قيم مفصولة بفواصل UTF-8 (الورقة الحالية)', 'csv', writeCsv),
  ofSheet('نص Unicode (الورقة الحالية)', 'txt', writeUnicodeText),
  ofSheet('نص مفصول بعلامات جدولة (الورقة الحالية)', 'tsv', writeTsv),
  ofSheet('نص منسق بمسافات (الورقة الحالية)', 'prn', writePrn),
]
