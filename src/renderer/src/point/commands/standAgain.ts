// Slides and elements that others have deleted or moved: where they stand by now, and how they come back.

import { type Deck, placeLeft, type SlideData, type SlideElement } from '../model'

/** A slide, or an element on it, as it was among the slides of then. */
export interface Remembered {
  slide: SlideData
  slides: readonly SlideData[]
  el?: SlideElement
  /** The order in which the slide was removed, where others had moved some before. */
  order?: readonly string[]
}

/** He who deleted an element may have pasted it on another slide: on one that had none of this name, as copied slides have. */
export function homeOf(deck: Deck, { slide, slides, el }: Remembered): string {
  if (!el || deck.element(slide.id, el.id)) return slide.id
  const had = slides.filter(({ els }) => els.some(({ id }) => id === el.id)).map(({ id }) => id)
  return deck.ids().find(id => !had.includes(id) && deck.element(id, el.id)) ?? slide.id
}

export const isStanding = (deck: Deck, was: Remembered): boolean =>
  was.el ? !!deck.element(homeOf(deck, was), was.el.id) : !!deck.slide(was.slide.id)

/** Answers the slide on which it stands. */
export function standAgain(deck: Deck, was: Remembered): string {
  const { slide, slides, el, order = slides.map(({ id }) => id) } = was
  const home = homeOf(deck, was)
  const at = placeLeft(slide.id, order, deck.ids())
  const there = deck.slide(home) || deck.bringBack(home, at) ? home : deck.put(slide, at)
  if (el && !deck.element(there, el.id) && !deck.pasteEl(there, el.id, { z: el.z }))
    deck.addEl(there, el, el.z)
  return there
}
