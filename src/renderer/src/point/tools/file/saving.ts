// Writing a copy of the deck to a file.

import { bridge } from '../../../../../bridge'
import { isolate, tr } from '../../../i18n'
import { lastPart } from '../../../lib/fileWords'
import type { Controller, SaveFormat } from '../../commands'
import { writeDodoSlide } from '../../files'

export const NATIVE_FORMAT: SaveFormat = {
  extension: 'veltslide',
  name: 'عرض Slidmere',
  write: async ({ deck, host }, path) =>
    bridge?.writeSavedFile(path, await writeDodoSlide(deck.toData(), host.title())),
}

export const fileBase = ({ host }: Controller): string =>
  (host.title().trim() || tr('عرض تقديمي')).replace(/[\\/:*?"<>|]/g, ' ')

/** True when a file was written. `first` is the extension to offer first. */
export async function saveAs(controller: Controller, first?: string): Promise<boolean> {
  const { saveFormats } = controller.lists
  const { store, docId, toast, dialogs } = controller.host
  const offered = saveFormats.toSorted(
    (a, b) => Number(b.extension === first) - Number(a.extension === first),
  )
  const filters = offered.map(({ name, extension }) => ({ name: tr(name), extensions: [extension] }))
  try {
    const path = await bridge?.chooseSavePath(`${fileBase(controller)}.${offered[0].extension}`, filters)
    if (!path) return false
    const format =
      saveFormats.find(({ extension }) => path.toLowerCase().endsWith(`.${extension}`)) ?? saveFormats[0]
    await format.write(controller, path)
    const info = format.exportOnly ? null : await bridge?.files.info(path).catch(() => null)
    if (info) store.linkFile(path, docId, info.modified)
    toast(`${tr('تم الحفظ')}: ${isolate(lastPart(path))}`)
    return true
  } catch (error) {
    console.error('[save presentation]', error)
    await dialogs.info('تعذّر الحفظ', 'لم يُحفظ الملف. تأكد أن المجلد موجود وأن الملف غير مفتوح في برنامج آخر.')
    return false
  }
}
