// The slide that this user is on, when another device deletes it: it can be put back, with what he was typing in it.

import { tr } from '../../i18n'
import { offerOrphan } from '../../lib/orphans'
import { type LostWork, plainText, retyped, type SlideData, type SlideElement, TYPING } from '../model'
import { sharedPlaceOf } from '../stage/sharedField'
import { caretIn } from '../stage/tableCaret'
import { lettersBefore } from '../text'
import type { Controller } from './controller'

export interface DeletedSlide {
  slide: SlideData
  /** Among the others. */
  index: number
}

/** Where the user is typing on his slide, with one sign for each letter and line end. */
interface TypingPlace {
  text: string
  caret: number
  write: (slideId: string, text: string) => void
}

function placeIn(controller: Controller, slide: SlideData): TypingPlace | null {
  const { deck, typing, state } = controller
  const writeBox =
    ({ id, text }: SlideElement, shown: string) =>
    (slideId: string, typed: string) => {
      if (typed !== shown) deck.updateEl(slideId, id, { text: retyped(text, shown, typed) }, TYPING)
    }
  const edited = slide.els.find(({ id }) => id === state.editingId)
  if (edited && typing) {
    const { doc, selection } = typing.state
    const text = doc.textBetween(0, doc.content.size, '\n', '\n')
    return { text, caret: lettersBefore(doc, selection.head), write: writeBox(edited, text) }
  }
  const { activeElement } = document
  const { tableCell } = state
  if (edited?.table && tableCell?.el === edited.id && activeElement instanceof HTMLElement) {
    const { row, col } = tableCell
    const { table } = edited
    const write = (slideId: string, text: string) => {
      const rows = table.rows.with(row, table.rows[row].with(col, text))
      deck.updateEl(slideId, edited.id, { table: { ...table, rows } }, TYPING)
    }
    return { text: table.rows[row]?.[col] ?? '', caret: caretIn(activeElement), write }
  }
  const shared = sharedPlaceOf(activeElement)
  if (!shared || shared.slideId !== slide.id) return null
  const { value: text, selectionEnd } = activeElement as HTMLInputElement
  const box = slide.els.find(({ id }) => id === shared.read(slide)?.id)
  const write = box
    ? writeBox(box, text)
    : (slideId: string, notes: string) => deck.setSlide(slideId, { notes }, TYPING)
  return { text, caret: selectionEnd ?? text.length, write }
}

/** The slide that this user is on. Call it while it is still drawn. */
export function offerSlide(controller: Controller, { slide, index }: DeletedSlide): void {
  const { deck, state } = controller
  const { editingId } = state
  const place = placeIn(controller, slide)
  const putBack = (text: string) => {
    deck.transact(() => {
      const id = returned(controller, slide, index)
      place?.write(id, text)
      controller.goTo(id)
    })
    if (place && editingId) controller.edit(editingId)
  }
  const message = 'حُذفت هذه الشريحة على جهاز آخر.'
  offerOrphan(deck.ydoc, { message, text: place?.text, caret: place?.caret ?? 0, putBack })
}

/** He who deleted it may have undone that. */
function returned({ deck }: Controller, slide: SlideData, index: number): string {
  return deck.ids().includes(slide.id) ? slide.id : deck.put(slide, index)
}

/** What this user had written in before it was deleted, on whatever slide he is now. `slides` are those of before. */
export function offerLostWork(
  controller: Controller,
  { slideId, elementId }: LostWork,
  slides: readonly SlideData[],
): void {
  const { deck } = controller
  const index = slides.findIndex(({ id }) => id === slideId)
  const slide = slides[index]
  if (!slide) return
  const el = slide.els.find(({ id }) => id === elementId)
  if (elementId && !el) return
  const words = (el ? [el] : slide.els).map(({ text }) => plainText(text).trim()).find(Boolean) ?? ''
  const title = words.split('\n')[0]
  const message = el
    ? tr(`حُذف على جهاز آخر مربع كتبت فيه: «${title}».`)
    : tr(`حُذفت على جهاز آخر شريحة كتبت فيها: «${title}».`)
  const putBack = () => {
    deck.transact(() => {
      returned(controller, slide, index)
      if (el && !deck.element(slideId, el.id)) deck.addEl(slideId, el, el.z)
    })
    controller.goTo(slideId, el ? [el.id] : [])
  }
  offerOrphan(deck.ydoc, { message, putBack })
}
