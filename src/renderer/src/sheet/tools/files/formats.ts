// The kinds of files that workbooks are read from and written to.

import { isolate, lang, trWith } from '../../../i18n'
import { readingWatch } from '../../../lib/reading'
import { GivenUp, WarmWorker } from '../../../lib/warmWorker'
import { fitSheets, type SheetController, type WorkbookReader, type WorkbookWriter } from '../../commands'
import {
  FileError,
  gridOf,
  notInText,
  notInWebPage,
  type OpenedBook,
  readHtmlTables,
  writeCsv,
  writeDodoGrid,
  writeHtml,
  writePrn,
  writeTsv,
  writeUnicodeText,
} from '../../files'
import { cellName } from '../../model/address'
import { SYSTEM_ORDER } from '../../model/text/formats'
import type { Sheet } from '../../model/workbook'
import type { ReadAnswer, ReadMessage } from './readingWorker'
import { cellsWriter, excelWriter } from './writing'

/** What takes longer is no workbook that anyone could work in. */
const LONGEST_MS = 180_000

/**
 * One worker object serves every reader made by `inWorker`. A worker shares no module state with
 * the window, so the language goes along as the worker's name, taken when the worker is created.
 */
const reader = new WarmWorker<ReadMessage, ReadAnswer>(
  () => new Worker(new URL('./readingWorker.ts', import.meta.url), { type: 'module', name: lang }),
)

/** Reads with one of the worker's readers: whatever the file holds, the window stays alive. */
export const inWorker =
  (kind: ReadMessage['kind']) =>
  async (bytes: Uint8Array): Promise<OpenedBook> => {
    const answer = await reader.ask({ kind, bytes }, LONGEST_MS, [], readingWatch())
    // A fault found in the file comes back as an ordinary answer and becomes a rejection only
    // here. Whatever `ask` itself rejects with passes through unchanged.
    if ('fault' in answer) throw new FileError(answer.fault, answer.rows)
    const { json, cells, carried, hasDates } = answer
    // Later spreads win, so `carried` and `cells` replace anything of the same name in the parsed
    // text. With no cells the spread is of 0, which adds no key at all.
    const opened: OpenedBook = { ...JSON.parse(json), carried, ...(cells.length && { cells }) }
    // Dates in the formulas of other programs' files mean what those programs take them for on this computer.
    if (hasDates && kind !== 'native') opened.book.props = { ...opened.book.props, dateOrder: SYSTEM_ORDER }
    return opened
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
    // This one runs in the window itself, so LONGEST_MS does not bound it. Being async, it turns a
    // throw into a rejection, as the other readers do.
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

/** Texts and web pages spell out every empty cell too: one stray cell far away would never be reached. */
const MOST_PLACES = 20_000_000
const TOO_FAR =
  'تمتد الورقة "{0}" حتى الخلية {1}، وهذا أكبر مما يُحفظ في هذا النوع من الملفات. احذف الخلايا البعيدة أو اختر نوعًا آخر.'

/**
 * Goes by the used grid, not by the number of filled cells: 1,048,576 rows by 19 columns are
 * 19,922,944 places and pass, while 20 columns make 20,971,520 and are refused. Only the first
 * sheet that is too large is named, and false comes after the dialog has been awaited.
 */
async function maySpellOut({ calc, dialogs }: SheetController, sheets: readonly Sheet[]): Promise<boolean> {
  const far = sheets.map(sheet => gridOf(sheet, calc)).find(({ rows, cols }) => rows * cols > MOST_PLACES)
  if (!far) return true
  const { sheet, rows, cols } = far
  // Rows and columns are counts and cellName takes indexes from zero, hence the two subtractions.
  await dialogs.info('تعذّر الحفظ', trWith(TOO_FAR, isolate(sheet.name), cellName(rows - 1, cols - 1)))
  return false
}

export const WEB_WRITER: WorkbookWriter = {
  name: 'صفحة ويب',
  extensions: ['html', 'htm'],
  // Hidden sheets are left out of the measuring, so a far cell on one of them does not stop the
  // save.
  accepts: ctl =>
    maySpellOut(
      ctl,
      ctl.book.sheets().filter(sheet => !sheet.field('hidden')),
    ),
  write(ctl, _path, lost) {
    fitSheets(ctl)
    const { book, calc, screen } = ctl
    const file = writeHtml(book, calc, screen.title())
    // Losses come from two places, the book as a whole and the writing itself. Both are added to
    // the caller's `lost`, not returned.
    for (const name of [...notInWebPage(book), ...file.lost]) lost.add(name)
    return file.bytes
  },
}

export const NATIVE_WRITER: WorkbookWriter = {
  name: 'مصنف Gridmont',
  extensions: ['veltgrid'],
  write: ({ book, screen }) => writeDodoGrid(book, screen.title()),
}

/**
 * Makes a writer for the one sheet that is current when it is called; both `accepts` and `write`
 * look that up anew.
 */
const ofSheet = (name: string, extension: string, write: typeof writeCsv): WorkbookWriter => ({
  name,
  extensions: [extension],
  accepts: ctl => maySpellOut(ctl, [ctl.sheet]),
  async write(ctl, _path, lost, held) {
    // Taken before the wait, so that the bytes, the losses and `part` all speak of the same sheet
    // even if another becomes current meanwhile.
    const { book, calc, sheet } = ctl
    let bytes: Uint8Array | undefined
    await ctl.afterReading(
      () => write(book, calc, sheet.id),
      written => {
        bytes = written
      },
    )
    // Still unset means that the second callback never ran. An empty file is no such case: an
    // empty array is truthy.
    if (!bytes) throw new GivenUp()
    for (const name of notInText(book, sheet)) lost.add(name)
    // `held` names the sheet that the file has held so far: '' stands for the first one, another
    // text is a sheet id, and without a value nothing is compared. If the file held sheet A with
    // three cells and B is now written, `gone` names A; if A is written again, or was empty,
    // `gone` stays empty.
    const before = held === '' ? book.sheets()[0] : held && book.sheet(held)
    const gone = before && before !== sheet && before.cells.size ? [`الورقة «${isolate(before.name)}»`] : []
    return { bytes, gone, part: sheet.id }
  },
})

export const TEXT_WRITERS: readonly WorkbookWriter[] = [
  ofSheet('قيم مفصولة بفواصل UTF-8 (الورقة الحالية)', 'csv', writeCsv),
  ofSheet('نص Unicode (الورقة الحالية)', 'txt', writeUnicodeText),
  ofSheet('نص مفصول بعلامات جدولة (الورقة الحالية)', 'tsv', writeTsv),
  ofSheet('نص منسق بمسافات (الورقة الحالية)', 'prn', writePrn),
]
