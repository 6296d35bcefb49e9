// Sections: a slide with a section name begins one, which runs to the next such slide.

import { tr } from '../../i18n'
import type { Deck, SlideData } from '../model'

export const UNTITLED_SECTION = 'مقطع بدون عنوان'

/** The slide that begins the section of the given one. */
export function sectionStart(slides: readonly SlideData[], slideId: string): SlideData | undefined {
  const upTo = slides.findIndex(slide => slide.id === slideId) + 1
  return slides.slice(0, upTo).findLast(slide => slide.section !== undefined)
}

export function nameSection(deck: Deck, startId: string, name: string): void {
  deck.setSlide(startId, { section: name.trim() || tr(UNTITLED_SECTION) })
}

/** The slides before it get a section too, if they have none. */
export function startSection(deck: Deck, slideId: string, name: string): void {
  const slides = deck.all()
  if (!slides.some(slide => slide.id === slideId)) return
  const [first] = slides
  deck.transact(() => {
    if (first.id !== slideId && first.section === undefined)
      nameSection(deck, first.id, tr('المقطع الافتراضي'))
    nameSection(deck, slideId, name)
  })
}

/** A section does not go with its first slide. True when the next slide begins it now. */
function passSectionOn(deck: Deck, slideId: string): boolean {
  const slides = deck.all()
  const at = slides.findIndex(({ id }) => id === slideId)
  const [slide, next] = slides.slice(at)
  if (at < 0 || slide.section === undefined || !next || next.section !== undefined) return false
  deck.setSlide(next.id, { section: slide.section })
  return true
}

export function removeSlide(deck: Deck, slideId: string): void {
  deck.transact(() => {
    passSectionOn(deck, slideId)
    deck.remove([slideId])
  })
}

/** The slide ends at that place of the order. Put before the first slide of a section, it begins that now. */
export function moveSlide(deck: Deck, slideId: string, to: number): void {
  const ids = deck.ids()
  if (ids[to] === slideId) return
  deck.transact(() => {
    if (passSectionOn(deck, slideId)) deck.setSlide(slideId, { section: null })
    const there = deck.slide(ids[to])
    const isBefore = to < ids.indexOf(slideId) && deck.slide(slideId)?.section === undefined
    deck.move(slideId, to)
    if (!isBefore || there?.section === undefined) return
    deck.setSlide(slideId, { section: there.section })
    deck.setSlide(there.id, { section: null })
  })
}
