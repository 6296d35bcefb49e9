// Writing a copy of the deck to a file.

import { bridge } from '../../../../../bridge'
import { COMMA, isolate, tr, trWith } from '../../../i18n'
import { lastPart, saveFault } from '../../../lib/fileWords'
import type { Controller, SaveFormat } from '../../commands'
import { writeDodoSlide, writePptx } from '../../files'
import { deckDir } from '../../text/direction'

export const pptxOf = ({ deck, host }: Controller, asShow = false) =>
  writePptx(deck.toData(), host.title(), deckDir() === 'rtl', asShow)

export const lossNote = (slides: number[]): string =>
  trWith('تعذّرت قراءة صور أو وسائط فلم تدخل في الملف، وتبقى في عرضك نفسه. الشرائح: {0}', slides.join(COMMA))

const packaged = (extension: 'pptx' | 'ppsx', name: string): SaveFormat => ({
  extension,
  name,
  async write(controller, path, onLoss) {
    const { bytes, lost } = await pptxOf(controller, extension === 'ppsx')
    await bridge?.writeSavedFile(path, bytes)
    if (lost.length) onLoss(lossNote(lost))
  },
})

export const PPTX_FORMAT = packaged('pptx', 'عرض PowerPoint')
export const PPSX_FORMAT = packaged('ppsx', 'عرض شرائح PowerPoint')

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
  let name = ''
  try {
    const path = await bridge?.chooseSavePath(`${fileBase(controller)}.${offered[0].extension}`, filters)
    if (!path) return false
    name = lastPart(path)
    const format =
      saveFormats.find(({ extension }) => path.toLowerCase().endsWith(`.${extension}`)) ?? saveFormats[0]
    const losses: string[] = []
    await format.write(controller, path, note => losses.push(note))
    const info = format.exportOnly ? null : await bridge?.files.info(path).catch(() => null)
    if (info) store.linkFile(path, docId, info.modified)
    toast(`${tr('تم الحفظ')}: ${isolate(name)}`)
    for (const note of losses) await dialogs.info('تم الحفظ', note)
    return true
  } catch (error) {
    console.error('[save presentation]', error)
    await dialogs.info('تعذّر الحفظ', saveFault(error, name))
    return false
  }
}
