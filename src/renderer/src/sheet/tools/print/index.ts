// Printing the sheet shown, on paper or into a PDF file.

import { bridge } from '../../../../../bridge'
import { trWith } from '../../../i18n'
import { painted } from '../../../lib/painted'
import { printOnce, printWindow } from '../../../lib/printing'
import { GivenUp } from '../../../lib/warmWorker'
import {
  commandGroup,
  fitResults,
  type KeyBinding,
  type OpenListener,
  type QuickTool,
  type SheetController,
  toolState,
  type WorkbookWriter,
} from '../../commands'
import { notOnSheet } from '../../files'
import { pageCount, pagesOf } from '../../model/pages'
import { MOST_PAGES, PrintView } from '../../print'

interface PrintCommands {
  print(): void
}

declare module '../../commands/contract' {
  interface SheetCommands extends PrintCommands {}
}

/** Sent on the window, it has the pages laid out. */
export const PRINT_EVENT = 'gridmont:print'

const printing = toolState(ctl => ({
  view: new PrintView(() => ({
    sheet: ctl.sheet,
    calc: ctl.calc,
    version: ctl.version,
    file: ctl.screen.title(),
    fit: (sheet, cells) => fitResults(ctl, sheet, cells),
  })),
}))

/** The browser may print the window by itself too. */
export const watchPrinting: OpenListener = ctl => {
  const { view } = printing.get(ctl)
  const ending = new AbortController()
  const { signal } = ending
  window.addEventListener(PRINT_EVENT, () => void view.prepare(), { signal })
  window.addEventListener('beforeprint', view.ensure, { signal })
  window.addEventListener('afterprint', view.clear, { signal })
  return () => {
    ending.abort()
    view.clear()
  }
}

/** False when the user was told why the sheet cannot be printed. */
async function mayPrint({ sheet, calc, dialogs }: SheetController): Promise<boolean> {
  const pages = pagesOf(sheet, calc)
  if (!pages || pageCount(pages) <= MOST_PAGES) return true
  const words = 'عدد صفحات هذه الورقة {0}، وأكثر ما يُطبع في مرة واحدة {1}. عيّن ناحية طباعة أصغر.'
  await dialogs.info('طباعة', trWith(words, pageCount(pages), MOST_PAGES))
  return false
}

const preparePrint = (ctl: SheetController): Promise<void> =>
  ctl.whileWatched(watch => printing.get(ctl).view.prepare(watch))

async function print(ctl: SheetController): Promise<void> {
  if (!(await mayPrint(ctl))) return
  const { book } = ctl
  const send = () => {
    // As a seed: printing is no change that leaving would ask about.
    book.ydoc.transact(
      () => book.setProp('docProps', { ...book.prop('docProps'), lastPrinted: Date.now() }),
      'seed',
    )
    return printWindow()
  }
  try {
    await ctl.whileBusy(preparePrint(ctl).then(send))
  } catch (error) {
    if (error instanceof GivenUp) return
    console.error('[print]', error)
    await ctl.dialogs.info('طباعة', 'حدث خطأ غير متوقع. حاول مرة أخرى.')
  }
}

export const PRINT = commandGroup<PrintCommands>({
  print: { needs: 'cells', commits: true, run: ctl => printOnce(() => print(ctl)) },
})

export const PRINT_KEY: KeyBinding = { keys: ['Ctrl+P'], ignores: ['Shift'], run: ({ cmd }) => cmd.print() }

export const PRINT_TOOL: QuickTool = {
  label: 'طباعة',
  tip: 'طباعة (Ctrl+P)',
  icon: 'print',
  run: ({ cmd }) => cmd.print(),
}

export const PDF_WRITER: WorkbookWriter = {
  name: 'PDF (الورقة الحالية)',
  extensions: ['pdf'],
  accepts: mayPrint,
  async write(ctl, path, lost) {
    // Once the bar is gone: the browser holds the page up, and Cancel would do nothing.
    const written = preparePrint(ctl)
      .then(painted)
      .then(() => bridge?.writeSavedPdf(path))
    await ctl.whileBusy(written).finally(printing.get(ctl).view.clear)
    const shown = ctl.book.sheets().filter(sheet => !sheet.field('hidden'))
    for (const name of notOnSheet(shown)) lost.add(name)
    return null
  },
}
