// Workbook files: opening one as a workbook of the account, and saving.

import { bridge } from '../../../../../bridge'
import { readFault } from '../../../lib/fileWords'
import {
  commandGroup,
  type FileCommands,
  type KeyBinding,
  type QuickTool,
  type SheetController,
} from '../../commands'
import { openWorkbook } from './opening'
import { saveWorkbook, saveWorkbookAs, saveWorkbookTo } from './saving'

export * from './formats'
export { openWorkbook, openWorkbookFile, type SheetSeed } from './opening'
export { saveWorkbookAs, saveWorkbookTo }

/**
 * A failure in opening ends here, in the console and a dialog, so callers need not catch it.
 */
async function open(ctl: SheetController): Promise<void> {
  const { lists, screen, dialogs } = ctl
  try {
    await openWorkbook(lists.readers, {
      store: screen.store,
      onOpen: screen.onOpen,
      notify: dialogs.info,
    })
  } catch (error) {
    console.error('[open workbook]', error)
    await dialogs.info('تعذّر فتح الملف', readFault(error))
  }
}

export const FILES = commandGroup<FileCommands>({
  save: { needs: 'cells', commits: true, run: saveWorkbook },
  saveAs: { needs: 'cells', commits: true, run: saveWorkbookAs },
  open: { needs: 'cells', commits: true, run: open },
  newBook: {
    needs: 'cells',
    commits: true,
    // The document has to exist in the store first, because onOpen is given its id.
    run: ({ screen }) => screen.onOpen(screen.store.create('', 'sheet').id, { fresh: true }),
  },
  newWindow: { needs: 'cells', run: ({ screen }) => bridge?.windows.open(screen.docId) },
})

/**
 * The keys call the same commands as the ribbon buttons, not the run functions above. Ctrl+S lists
 * no ignored Shift, because Ctrl+Shift+S belongs to saving under another name; Ctrl+O and Ctrl+N
 * have no such partner here.
 */
export const FILE_KEYS: readonly KeyBinding[] = [
  { keys: ['Ctrl+S'], run: ({ cmd }) => cmd.save() },
  { keys: ['F12', 'Ctrl+Shift+S'], run: ({ cmd }) => cmd.saveAs() },
  { keys: ['Ctrl+O'], ignores: ['Shift'], run: ({ cmd }) => cmd.open() },
  { keys: ['Ctrl+N'], ignores: ['Shift'], run: ({ cmd }) => cmd.newBook() },
]

export const SAVE_TOOL: QuickTool = {
  label: 'حفظ',
  tip: 'حفظ (Ctrl+S)',
  icon: 'save',
  run: ({ cmd }) => cmd.save(),
}
