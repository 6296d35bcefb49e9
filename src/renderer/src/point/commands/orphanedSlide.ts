// The slide that this user is on, when another device deletes it: it can be put back, with what he was typing in it.

import { offerOrphan } from '../../lib/orphans'
import { retyped, type SlideData, type SlideElement, TYPING } from '../model'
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

/** Call it while the slide is still drawn. */
export function offerSlide(controller: Controller, { slide, index }: DeletedSlide): void {
  const { deck, state } = controller
  const { editingId } = state
  const place = placeIn(controller, slide)
  const putBack = (text: string) => {
    deck.transact(() => {
      // He who deleted it may have undone that.
      const id = deck.ids().includes(slide.id) ? slide.id : deck.put(slide, index)
      place?.write(id, text)
      controller.goTo(id)
    })
    if (place && editingId) controller.edit(editingId)
  }
  const message = 'حُذفت هذه الشريحة على جهاز آخر.'
  offerOrphan(deck.ydoc, { message, text: place?.text, caret: place?.caret ?? 0, putBack })
}
