// Saving copies: the path that the user chooses decides the format.

import { tr } from '../../../i18n'
import { isUntitled, UNTITLED_BOOK } from '../../../lib/apps'
import { extensionOf } from '../../../lib/fileNames'
import { GivenUp } from '../../../lib/warmWorker'
import { type FileWriting, refuseKind, type SaveEnd, type WrittenFile } from '../../../ui/documentFile'
import type { SheetController } from '../../commands'
import { storeFilteredRows } from '../../model/lists/filteredRows'

const NOT_KEPT = 'هذا النوع من الملفات لا يحفظ: {0}. تبقى كلها في مصنفك نفسه.'

function proposedName({ screen, lists }: SheetController): string {
  const title = screen.title().trim()
  const name = isUntitled(title) ? tr(UNTITLED_BOOK) : title
  return `${name.replace(/[\\/:*?"<>|]/g, ' ')}.${lists.writers[0].extensions[0]}`
}

async function write(ctl: SheetController, path: string, held?: string): Promise<WrittenFile | null> {
  const { lists, dialogs } = ctl
  const writer =
    lists.writers.find(({ extensions }) => extensions.includes(extensionOf(path))) ??
    lists.writers.find(({ fallback }) => fallback)
  if (!writer) {
    await refuseKind(dialogs, path)
    return null
  }
  if (writer.accepts && !(await writer.accepts(ctl))) return null
  ctl.keepLooks()
  storeFilteredRows(ctl.book, ctl.calc, true)
  const lost = new Set<string>()
  const size = ctl.book.sheets().reduce((sum, sheet) => sum + sheet.cells._map.size, 0)
  try {
    const written = await ctl.behindSign(size, () => writer.write(ctl, path, lost, held))
    const file = written && 'bytes' in written ? written : { bytes: written }
    return { ...file, lost: [...lost] }
  } catch (error) {
    if (error instanceof GivenUp) return null
    throw error
  }
}

const writingOf = (ctl: SheetController): FileWriting => ({
  filters: ctl.lists.writers.map(({ name, extensions }) => ({
    name: tr(name),
    extensions: [extensions[0]],
  })),
  name: proposedName(ctl),
  extension: 'xlsx',
  stays: NOT_KEPT,
  write: (path, _title, held) => write(ctl, path, held),
})

export const saveWorkbook = (ctl: SheetController): Promise<SaveEnd> => ctl.screen.file.save(writingOf(ctl))
export const saveWorkbookAs = (ctl: SheetController): Promise<SaveEnd> =>
  ctl.screen.file.saveAs(writingOf(ctl))
export const saveWorkbookTo = (ctl: SheetController, path: string): Promise<SaveEnd> =>
  ctl.screen.file.saveTo(path, writingOf(ctl))
