// Slides that come in together.

import type { Controller } from '../../commands'
import { type Ground, groundOf, onGround } from '../../designs'
import type { NewSlide } from '../../model'
import { backingFor, restaged } from '../../structure'

/** How a slide stood in the deck that it comes from. */
export interface Origin {
  stageW: number
  /** What was behind its words. */
  ground?: Ground
}

/** After the current slide, as one step; the first of them becomes the current one. They take the design of this deck. */
export function insertSlides(
  controller: Controller,
  slides: readonly NewSlide[],
  origins: readonly Origin[] = [],
): void {
  const { deck, state } = controller
  const { drawnTheme, backings, stageW } = deck
  const at = deck.ids().indexOf(state.currentId) + 1
  const master = deck.master()?.els
  const near = deck.slide(state.currentId)?.fileLayout
  const [first] = deck.transact(() =>
    slides.map((slide, i) => {
      const settled = { ...slide, fileLayout: backingFor(deck, slide, near) }
      const { stageW: from = stageW, ground } = origins[i] ?? {}
      const els = onGround(
        restaged(slide.els, from, stageW),
        groundOf(settled, drawnTheme, backings, master),
        ground,
      )
      return deck.addSlide({ ...settled, els }, at + i)
    }),
  )
  if (first) controller.reveal(first)
}
