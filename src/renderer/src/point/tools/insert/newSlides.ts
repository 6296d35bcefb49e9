// Slides that come in together.

import type { Controller } from '../../commands'
import { asGround, inked, onFill, onGround } from '../../designs'
import {
  type Ground,
  groundOf,
  inTheme,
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
  const [accent = drawnTheme.accent] = colors?.accents ?? []
  const theirs = colors && { ...drawnTheme, ...colors, accent, fileAccents: undefined }
  const setting = newSettingFor(deck, coming, near)
  const here = { ...coming, ...(setting && { fileLayout: setting.fileLayout }) }
  const ownGround = groundOf(here, drawnTheme, backings, deck.master()?.els)
  const themed = <El extends NewElement>(els: readonly El[]): readonly El[] =>
    theirs
      ? inTheme(els, ownGround, theirs, drawnTheme).map((el, i) => onFill(el, drawnTheme, els[i], theirs))
      : els
  const [coloured, boxesThere] = [themed(coming.els), themed(boxes)]
  const placed = setting && placedAnew(deck, coloured, boxesThere, setting.boxes)
  const dressed = (el: NewElement) => (setting ? dressedAnew(el, boxesThere, setting.boxes) : el)
  const els = coloured.flatMap(el => placed?.get(el) ?? restaged([dressed(el)], from, stageW))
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
