// Slides that come in together.

import type { Controller } from '../../commands'
import type { NewSlide } from '../../model'

/** After the current slide, as one step; the first of them becomes the current one. */
export function insertSlides(controller: Controller, slides: readonly NewSlide[]): void {
  const { deck, state } = controller
  const at = deck.ids().indexOf(state.currentId) + 1
  const [first] = deck.transact(() => slides.map((slide, i) => deck.addSlide(slide, at + i)))
  if (first) controller.setCurrent(first)
}
