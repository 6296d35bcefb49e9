// Writing the deck to a file.

import { drawingOf } from '../../../drawing'
import { drawnOtherwise } from '../../../drawing/charts'
import { COMMA, tr, trWith } from '../../../i18n'
import { isUntitled, UNTITLED_DECK } from '../../../lib/apps'
import { extensionOf } from '../../../lib/fileNames'
import { carriedIn } from '../../../office'
import { type FileWriting, refuseKind, type SaveEnd, type WrittenFile } from '../../../ui/documentFile'
import type { Controller, SaveFormat } from '../../commands'
import { chartOf, writeDodoSlide, writePptx } from '../../files'
import type { DeckData } from '../../model'
import { deckDir } from '../../text/direction'

/**
 * Used for both packaged formats and for the mailed copy. The title falls back to the host's when
 * the caller has none of its own.
 */
export const pptxOf = ({ deck, host }: Controller, asShow = false, title = host.title()) =>
  writePptx(deck.toData(), title, deckDir(deck) === 'rtl', asShow, carriedIn(deck.ydoc))

/**
 * `slides` holds what the writer returned as `lost`, put into the sentence as one joined list.
 */
export const lossNote = (slides: number[]): string =>
  trWith('تعذّرت قراءة صور أو وسائط فلم تدخل في الملف، وتبقى في عرضك نفسه. الشرائح: {0}', slides.join(COMMA))

/**
 * Elements without a chart drop out through the empty list, and the set names each difference
 * once, however many charts share it.
 */
function chartsOtherwise({ slides }: DeckData): string[] {
  const charts = slides.flatMap(({ els }) => els.flatMap(el => chartOf(el) ?? []))
  return [...new Set(charts.flatMap(chart => drawnOtherwise(chart, chart)))]
}

/** What can be changed here alone, by the kind of its drawing. */
const PICTURES_THERE = {
  equation: 'المعادلات (تُحفظ صورًا)',
  smartart: 'رسوم SmartArt (تُحفظ صورًا)',
} as const

/** Arabic names of what was made here and no such file keeps. What the opened one had, by these ids, goes back into it. */
export function keptHereAlone({ slides }: DeckData, known: ReadonlySet<string> = new Set()): string[] {
  // A copy carries the id of its source in `from`; without one, its own id is tested twice. With
  // "a" known, an element "b" copied from "a" is left out here, while "c" with no source counts as
  // made here.
  const made = slides.flatMap(({ els }) =>
    els.filter(({ id, from = id }) => !known.has(id) && !known.has(from)),
  )
  // Elements without a drawing add `undefined`, which matches neither kind below.
  const kinds = new Set(made.map(el => drawingOf(el)?.kind))
  // Comments are looked for on all slides whatever is known, since `known` holds only ids of
  // elements. The order is fixed: comments, equations, diagrams.
  return [
    ...(slides.some(({ comments }) => comments?.length) ? ['التعليقات'] : []),
    ...(kinds.has('equation') ? [PICTURES_THERE.equation] : []),
    ...(kinds.has('smartart') ? [PICTURES_THERE.smartart] : []),
  ]
}

/**
 * Makes both PowerPoint formats from one writer; only the extension, the name and the show flag
 * differ.
 */
const packaged = (extension: 'pptx' | 'ppsx', name: string): SaveFormat => ({
  extension,
  name,
  async write(controller, _path, title) {
    // `lost` and `known` are taken out so that the rest can be spread into the result. There,
    // `lost` means something else: the names of what the file does not keep, while the slides with
    // unread media go into `note`.
    const { lost, known, ...file } = await pptxOf(controller, extension === 'ppsx', title)
    const deck = controller.deck.toData()
    return {
      ...file,
      lost: [...keptHereAlone(deck, known), ...(file.isOriginal ? [] : chartsOtherwise(deck))],
      note: lost.length ? lossNote(lost) : undefined,
    }
  },
})

export const PPTX_FORMAT = packaged('pptx', 'عرض PowerPoint')
export const PPSX_FORMAT = packaged('ppsx', 'عرض شرائح PowerPoint')

export const NATIVE_FORMAT: SaveFormat = {
  extension: 'veltslide',
  name: 'عرض Slidmere',
  // What came with an opened file is written along with the deck, and no losses are reported for
  // this format.
  async write({ deck }, _path, title) {
    const carried = carriedIn(deck.ydoc)
    return { bytes: await writeDodoSlide({ deck: deck.toData(), carried }, title) }
  },
}

/**
 * The title as a file name, without an extension. Characters that Windows forbids in names each
 * become a space: "A/B: C" gives "A B  C". An untitled deck gets its translated default name.
 */
export function fileBase({ host }: Controller): string {
  const title = host.title().trim()
  return (isUntitled(title) ? tr(UNTITLED_DECK) : title).replace(/[\\/:*?"<>|]/g, ' ')
}

/** `first` is the extension to offer first. */
function writingOf(controller: Controller, first?: string): FileWriting {
  controller.deck.writeTyped() // or it would count as a change after the saving
  const { saveFormats } = controller.lists
  // Sorts a copy, so the registered order stays as it is. With `first` as "ppsx", that format
  // compares as 1 against 0 and moves to the front, while the others keep their order. Without
  // `first`, all compare equal and nothing moves.
  const offered = saveFormats.toSorted(
    (a, b) => Number(b.extension === first) - Number(a.extension === first),
  )
  const write = async (path: string, title: string): Promise<WrittenFile | null> => {
    // The path decides, not the format offered first: the user may have typed or picked another
    // extension.
    const format = saveFormats.find(({ extension }) => extension === extensionOf(path))
    if (format) return format.write(controller, path, title)
    // The user is told before `null` reports that nothing was written.
    await refuseKind(controller.host.dialogs, path)
    return null
  }
  // Takes the first offered format for the suggested name, so at least one must be registered.
  return {
    filters: offered.map(({ name, extension }) => ({ name: tr(name), extensions: [extension] })),
    name: `${fileBase(controller)}.${offered[0].extension}`,
    extension: offered[0].extension,
    leaves: 'لن يكون في «{0}» مما كان في الملف الأصلي: {1}. أتريد حفظه؟',
    stays: 'هذا النوع من الملفات لا يحفظ: {0}. تبقى كلها في عرضك نفسه.',
    write,
  }
}

/**
 * `writingOf` runs before the host is called, so typed text is in the deck before any dialog
 * opens.
 */
export const save = (controller: Controller): Promise<SaveEnd> =>
  controller.host.file.save(writingOf(controller))
export const saveAs = (controller: Controller, first?: string): Promise<SaveEnd> =>
  controller.host.file.saveAs(writingOf(controller, first))
export const saveTo = (controller: Controller, path: string): Promise<SaveEnd> =>
  controller.host.file.saveTo(path, writingOf(controller))
