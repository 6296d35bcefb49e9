// Opening a file: it becomes a new workbook of the account, and never changes itself.

import { bridge, type OpenedFile } from '../../../../../bridge'
import { COMMA, isolate, tr, trWith } from '../../../i18n'
import type { DocStore } from '../../../lib/docStore'
import type { DocumentSeed } from '../../../lib/documentSeed'
import { extensionOf } from '../../../lib/fileNames'
import { TOO_LARGE } from '../../../lib/fileWords'
import { openFileOnce, readDespiteDamage } from '../../../lib/openedFile'
import { openFault } from '../../../lib/openFault'
import { whileReading } from '../../../lib/reading'
import { GivenUp } from '../../../lib/warmWorker'
import type { WorkbookReader } from '../../commands'
import { FileError, type OpenedBook } from '../../files'
import type { CellPieces } from '../../model/bookData'
import type { BookData } from '../../model/records'

export interface SheetSeed extends DocumentSeed {
  book?: BookData
  /** Cells that `book` lacks, since there are so many. */
  cells?: CellPieces
}

export interface OpenFlow {
  store: DocStore
  onOpen: (id: string, seed?: SheetSeed) => void
  notify: (title: string, message: string) => Promise<void>
}

const NEWER = 'الملف "{0}" محفوظ بإصدار أحدث من Gridmont. حدّث البرنامج ثم افتحه.'
const TOO_MANY_ROWS =
  'بيانات الملف "{0}" أكثر مما يتسع له مصنف يمكن فرزه وحفظه. يتسع المصنف لأول {1} صف منها: قسّم الملف إلى ملفات أصغر ثم افتحها.'
const OLD_FORMAT = 'الصيغة القديمة .xls غير مدعومة بعد؛ احفظ الملف بصيغة xlsx أولًا.'

export async function readWorkbookFile(
  readers: readonly WorkbookReader[],
  name: string,
  bytes: Uint8Array,
): Promise<OpenedBook> {
  const extension = extensionOf(name)
  const reader = readers.find(({ extensions }) => extensions.includes(extension))
  if (!reader) throw new FileError('unsupported')
  return reader.read(bytes, extension)
}

const rowsThatFit = (error: unknown): number => (error instanceof FileError && error.rows) || 0

function refusalOf(error: unknown, { name }: OpenedFile): string | null {
  const reason = error instanceof Error ? error.message : ''
  if (reason === 'newer') return NEWER
  if (extensionOf(name) === 'xls') return OLD_FORMAT
  if (rowsThatFit(error)) return TOO_MANY_ROWS
  if (reason === 'too_large' || reason === 'too_slow') return TOO_LARGE
  return null
}

const LEFT_OUT = 'هذه العناصر غير مدعومة بعد ولم تُنقل: {0}. ملفك الأصلي لم يتغير.'
const UNSEEN = 'هذه العناصر لا تظهر هنا، وتعود إلى الملف عند حفظه بصيغة XLSX: {0}.'
const DAMAGED_PARTS = 'في هذه العناصر تلف، ففُتح منها ما أمكنت قراءته فقط: {0}. ملفك الأصلي لم يتغير.'

/** The part with the texts of all cells: without it, a workbook opens with amounts of nobody. */
const WORDS = /sharedStrings\.xml$/i

export const openWorkbookFile = (
  readers: readonly WorkbookReader[],
  { store, onOpen, notify }: OpenFlow,
  file: OpenedFile,
): Promise<void> =>
  openFileOnce<SheetSeed>(file, {
    ...{ store, onOpen, notify, kind: 'sheet' },
    async read() {
      try {
        const reading = readDespiteDamage(file, data => readWorkbookFile(readers, file.name, data), WORDS)
        const [{ warnings, unseen = [], damaged = [], ...seed }, damage] = await whileReading(reading)
        const isKept = !!seed.carried?.original
        const remark = (text: string, names: readonly string[]) =>
          names.length ? [trWith(text, names.map(tr).join(COMMA))] : []
        return {
          seed,
          leftOut: [...new Set([...damage.leftOut, ...warnings, ...damaged])],
          notes: [
            ...damage.notes,
            ...remark(LEFT_OUT, isKept ? [] : warnings),
            ...remark(UNSEEN, isKept ? [...warnings, ...unseen] : unseen),
            ...remark(DAMAGED_PARTS, damaged),
          ],
        }
      } catch (error) {
        if (error instanceof GivenUp) return null
        console.error('[open workbook]', error)
        const refusal = refusalOf(error, file)
        const reason = refusal && trWith(refusal, isolate(file.name), rowsThatFit(error))
        await notify('تعذّر فتح الملف', reason ?? openFault(file.name, file.data))
        return null
      }
    },
  })

/** Shows the open dialog, starting in the folder. A file that is too large for the host fails with "too_large". */
export async function openWorkbook(
  readers: readonly WorkbookReader[],
  flow: OpenFlow,
  folder?: string,
): Promise<void> {
  const all = { name: 'كل المصنفات المدعومة', extensions: readers.flatMap(({ extensions }) => extensions) }
  const filters = [all, ...readers].map(({ name, extensions }) => ({
    name: tr(name),
    extensions: [...extensions],
  }))
  const file = await bridge?.openFile(filters, folder)
  if (file) await openWorkbookFile(readers, flow, file)
}
