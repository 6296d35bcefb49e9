// Opening a presentation file: it becomes a new document of the account. The file itself never changes.

import { bridge, type OpenedFile } from '../../../../bridge'
import { COMMA, isolate, tr, trWith } from '../../i18n'
import type { DocStore } from '../../lib/docStore'
import type { DocumentSeed } from '../../lib/documentSeed'
import { extensionOf } from '../../lib/fileNames'
import { TOO_LARGE } from '../../lib/fileWords'
import { openFileOnce, readDespiteDamage } from '../../lib/openedFile'
import { openFault } from '../../lib/openFault'
import { whileReading } from '../../lib/reading'
import type { DeckData } from '../model'
import { type OpenedDeck, POINT_OPEN_FORMATS, readPresentationFile } from './readers'

export interface DeckSeed extends DocumentSeed {
  deck?: DeckData
  headroom?: OpenedDeck['headroom']
  asRead?: OpenedDeck['asRead']
  startShow?: boolean
  /** What to tell of the file when that show has ended: meanwhile an audience is looking on. */
  notes?: readonly string[]
}

type OnOpen = (id: string, seed?: DeckSeed) => void
/** Shows a message and waits until it is closed. */
type Notify = (title: string, message: string) => Promise<void>

const CANNOT_OPEN = 'تعذّر فتح الملف'
const REFUSALS = new Map([
  ['newer', 'الملف "{0}" محفوظ بإصدار أحدث من Slidmere. حدّث البرنامج ثم افتحه.'],
  ['old', 'الصيغة القديمة .ppt غير مدعومة؛ احفظ الملف بصيغة pptx أولًا.'],
  ['too_large', TOO_LARGE],
  ['too_slow', TOO_LARGE],
])

export const isTooLarge = (error: unknown): boolean =>
  error instanceof Error && error.message.includes('too_large')

export const leftOutNote = (warnings: readonly string[]): string =>
  trWith('هذه العناصر غير مدعومة بعد ولم تُنقل: {0}. الملف الأصلي لم يتغير.', warnings.map(tr).join(COMMA))

const DIFFERING = 'هذه العناصر لا تظهر هنا أو تظهر بشكل مختلف، وتعود إلى الملف كما هي: {0}.'

export const openPresentationFile = (
  store: DocStore,
  file: OpenedFile,
  onOpen: OnOpen,
  notify: Notify,
  mayOpen?: () => Promise<boolean>,
): Promise<void> => {
  const isShow = extensionOf(file.name) === 'ppsx'
  return openFileOnce<DeckSeed>(file, {
    ...{ store, onOpen, notify, mayOpen, kind: 'point' },
    always: { startShow: isShow },
    async read() {
      try {
        const reading = readDespiteDamage(file, data => readPresentationFile(file.name, data))
        const [{ warnings, differing = [], ...seed }, damage] = await whileReading(reading)
        const notes = [
          ...damage.notes,
          ...(warnings.length ? [leftOutNote(warnings)] : []),
          ...(differing.length ? [trWith(DIFFERING, differing.map(tr).join(COMMA))] : []),
        ]
        const leftOut = [...damage.leftOut, ...warnings]
        return isShow ? { seed: { ...seed, notes }, leftOut, notes: [] } : { seed, leftOut, notes }
      } catch (error) {
        console.warn('[open presentation]', error)
        const refusal = REFUSALS.get((error as Error).message)
        const reason = refusal && trWith(refusal, isolate(file.name))
        await notify(CANNOT_OPEN, reason ?? openFault(file.name, file.data))
        return null
      }
    },
  })
}

/** Shows the open dialog. Null when it was cancelled, or the user was told that the file is too large. */
export async function pickPresentation(notify: Notify, folder?: string): Promise<OpenedFile | null> {
  const filters = POINT_OPEN_FORMATS.map(filter => ({ ...filter, name: tr(filter.name) }))
  try {
    return (await bridge?.openFile(filters, folder)) ?? null
  } catch (error) {
    if (!isTooLarge(error)) throw error
    await notify(CANNOT_OPEN, TOO_LARGE)
    return null
  }
}

export async function openPresentation(
  store: DocStore,
  onOpen: OnOpen,
  notify: Notify,
  folder?: string,
): Promise<void> {
  const file = await pickPresentation(notify, folder)
  if (file) await openPresentationFile(store, file, onOpen, notify)
}
