// Slides that come in together.

import type { Controller } from '../../commands'
import { asGround, type Ground, groundOf, inked, onFill, onGround } from '../../designs'
import {
  type DeckTheme,
  followed,
  layoutBoxes,
  type NewElement,
  type NewSlide,
  type ThemeColors,
} from '../../model'
import { shrinkOnSlides } from '../../stage/render'
import {
  besideMaster,
  dressedAnew,
  newFields,
  newSettingFor,
  placedAnew,
  restaged,
  settledFields,
} from '../../structure'

/** How a slide stood in the deck that it comes from. */
export interface Origin {
  stageW: number
  /** What was behind its words. */
  ground?: Ground
  /** Those of its layout. */
  boxes?: readonly NewElement[]
  colors?: ThemeColors
}

/**
 * As it stands in the design of this deck, at the place `at` beside a slide with the layout `near`, and whether that has
 * other boxes. One without an origin is made here, and gets the header and footer of a new slide.
 */
function settled(
  { deck }: Controller,
  coming: NewSlide,
  at: number,
  near?: string,
  origin?: Origin,
): [NewSlide, boolean] {
  const { drawnTheme, backings, stageW } = deck
  const { stageW: from, ground, colors, boxes = layoutBoxes(coming.layout, from) } = origin ?? { stageW }
  const theirs = colors && { ...drawnTheme, ...colors, accent: colors.accents[0] ?? drawnTheme.accent }
  const themed = (el: NewElement, theme: DeckTheme) =>
    onFill({ ...el, ...followed(el, theme, drawnTheme) }, drawnTheme, el, theme)
  const slide = theirs ? { ...coming, els: coming.els.map(el => themed(el, theirs)) } : coming
  const setting = newSettingFor(deck, slide, near)
  const placed = setting && placedAnew(deck, slide.els, boxes, setting.boxes)
  const dressed = (el: NewElement) => (setting ? dressedAnew(el, boxes, setting.boxes) : el)
  const els = slide.els.flatMap(el => placed?.get(el) ?? restaged([dressed(el)], from, stageW))
  const here = { ...slide, ...(setting && { fileLayout: setting.fileLayout }) }
  const ownGround = groundOf(here, drawnTheme, backings, deck.master()?.els)
  const standing = onGround(asGround(els, ownGround, ground), ownGround, ground)
  const seen = inked(standing, here, drawnTheme, backings)
  const withFields = origin
    ? setting && settledFields(deck, seen, here, at)
    : [...seen, ...newFields(deck, here, at)]
  return [{ ...here, els: besideMaster(deck, withFields ?? seen, here.hideMaster) }, !!placed?.size]
}

/** At the place `at`, as one step; the first of them becomes the current one. They take the design of this deck. */
export function insertSlides(
  controller: Controller,
  slides: readonly NewSlide[],
  origins: readonly Origin[] = [],
  at = controller.deck.ids().indexOf(controller.state.currentId) + 1,
): void {
  const { deck, state, dir } = controller
  const near = deck.slide(state.currentId)?.fileLayout
  const [first] = deck.transact(() => {
    const added = slides.map((slide, i) => {
      const [here, hasOtherBoxes] = settled(controller, slide, at + i, near, origins[i])
      return { id: deck.addSlide(here, at + i), hasOtherBoxes }
    })
    const relaid = added.filter(({ hasOtherBoxes }) => hasOtherBoxes)
    shrinkOnSlides(
      deck,
      relaid.map(({ id }) => id),
      dir,
    )
    return added
  })
  if (first) controller.reveal(first.id)
}
