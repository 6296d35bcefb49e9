// Slides that come in together.

import type { Controller } from '../../commands'
import { groundColor, onGround } from '../../designs'
import type { NewSlide } from '../../model'
import { backingFor } from '../../structure'

/**
 * After the current slide, as one step; the first of them becomes the current one. They take the design of this deck.
 * `grounds` are the colours behind their words in the one that they come from.
 */
export function insertSlides(
  controller: Controller,
  slides: readonly NewSlide[],
  grounds: readonly (string | undefined)[] = [],
): void {
  const { deck, state } = controller
  const { drawnTheme, backings } = deck
  const at = deck.ids().indexOf(state.currentId) + 1
  const near = deck.slide(state.currentId)?.fileLayout
  const [first] = deck.transact(() =>
    slides.map((slide, i) => {
      const settled = { ...slide, fileLayout: backingFor(deck, slide, near) }
      const els = onGround(slide.els, groundColor(settled, drawnTheme, backings), grounds[i])
      return deck.addSlide({ ...settled, els }, at + i)
    }),
  )
  if (first) controller.reveal(first)
}
