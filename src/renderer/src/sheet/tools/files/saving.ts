// Saving a copy: the path that the user chooses decides the format.

import { bridge } from '../../../../../bridge'
import { COMMA, isolate, tr, trWith } from '../../../i18n'
import { UNTITLED_BOOK } from '../../../lib/apps'
import { extensionOf, nameOfPath } from '../../../lib/fileNames'
import { saveFault } from '../../../lib/fileWords'
import type { SheetController } from '../../commands'

const NOT_KEPT = 'هذا النوع من الملفات لا يحفظ: {0}. تبقى كلها في مصنفك نفسه.'

function proposedName({ screen, lists }: SheetController): string {
  const title = screen.title().trim()
  const name = title === UNTITLED_BOOK ? tr(title) : title || tr('مصنف')
  return `${name.replace(/[\\/:*?"<>|]/g, ' ')}.${lists.writers[0].extensions[0]}`
}

/** The path written, or null when the user cancelled or was told why nothing was. */
export async function saveWorkbookAs(ctl: SheetController): Promise<string | null> {
  const { lists, screen, dialogs } = ctl
  const filters = lists.writers.map(({ name, extensions }) => ({
    name: tr(name),
    extensions: [extensions[0]],
  }))
  const path = await bridge?.chooseSavePath(proposedName(ctl), filters)
  if (!bridge || !path) return null
  const name = isolate(nameOfPath(path))
  const writer =
    lists.writers.find(({ extensions }) => extensions.includes(extensionOf(path))) ??
    lists.writers.find(({ fallback }) => fallback)
  if (!writer) {
    await dialogs.info(
      'صيغة غير مدعومة',
      trWith('لا نعرف كيف نحفظ "{0}". اختر نوع الملف من القائمة في نافذة الحفظ.', name),
    )
    return null
  }
  if (writer.accepts && !(await writer.accepts(ctl))) return null
  const lost = new Set<string>()
  try {
    const size = ctl.book.sheets().reduce((sum, sheet) => sum + sheet.cells._map.size, 0)
    const bytes = await ctl.behindSign(size, () => writer.write(ctl, path, lost))
    if (bytes) await bridge.writeSavedFile(path, bytes)
  } catch (error) {
    console.error('[save workbook]', error)
    await dialogs.info('تعذّر الحفظ', saveFault(error, nameOfPath(path)))
    return null
  }
  ctl.toast(trWith('تم حفظ {0}', name))
  const info = await bridge.files.info(path)
  if (info) screen.store.linkFile(path, screen.docId, info.modified)
  if (lost.size) await dialogs.info('تم الحفظ', trWith(NOT_KEPT, [...lost].map(tr).join(COMMA)))
  return path
}
