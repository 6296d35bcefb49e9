// Sections: a slide with a section name begins one, which runs to the next such slide.

import { tr } from '../../i18n'
import { type Deck, newId, type SlideData, sectionMark } from '../model'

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
    settleSections(deck)
    if (first.id !== slideId && first.section === undefined) beginDefault(deck, first)
    beginSection(deck, slides.find(({ id }) => id === slideId)!, name)
  })
}

/** For slides without a section, which can stand only before all others. */
function beginDefault(deck: Deck, first: SlideData): SlideData {
  beginSection(deck, first, tr('المقطع الافتراضي'))
  return deck.slide(first.id)!
}

function beginSection(deck: Deck, { id, section }: SlideData, name: string): void {
  // The section that it began before may be that of another slide by now.
  const isFree = deck.all().every(slide => slide.id === id || sectionMark(slide) !== id)
  if (section === undefined) deck.setSlide(id, { sectionMark: isFree ? null : newId() })
  nameSection(deck, id, name)
}

/** Its slides belong to the section before. */
export function removeSection(deck: Deck, startId: string): void {
  deck.transact(() => {
    settleSections(deck)
    leaveSection(deck, startId)
  })
}

/** Of slides that several people put at the head of a section, the others would begin it again elsewhere. */
function settleSections(deck: Deck): void {
  for (const { id, section } of deck.all())
    if (section === undefined && deck.slide(id)?.section !== undefined) leaveSection(deck, id)
}

const leaveSection = (deck: Deck, slideId: string) =>
  deck.setSlide(slideId, { section: null, sectionMark: null })

const passSection = (deck: Deck, from: SlideData, to: string) =>
  deck.setSlide(to, { section: from.section, sectionMark: sectionMark(from) })

/** A section does not go with its first slide. True when the next slide begins it now. */
function passSectionOn(deck: Deck, slideId: string): boolean {
  const slides = deck.all()
  const at = slides.findIndex(({ id }) => id === slideId)
  const [slide, next] = slides.slice(at)
  if (at < 0 || slide.section === undefined || !next || next.section !== undefined) return false
  passSection(deck, slide, next.id)
  return true
}

export function removeSlide(deck: Deck, slideId: string): void {
  deck.transact(() => {
    settleSections(deck)
    passSectionOn(deck, slideId)
    deck.remove([slideId])
  })
}

/**
 * The slide ends at that place of the order. Put before the first slide of a section, it begins that now. One that is all of its section
 * takes that along: among slides of another one, the next of these begins theirs again, and both are one when it has gone.
 * With `isAboveName` it is the last one of the section before, and the section that begins there stays as it is.
 */
export function moveSlide(deck: Deck, slideId: string, to: number, isAboveName = false): void {
  const isThere = deck.ids()[to] === slideId
  if (isThere && !isAboveName) return
  deck.transact(() => {
    settleSections(deck)
    if (passSectionOn(deck, slideId)) leaveSection(deck, slideId)
    if (isThere) return
    const slides = deck.all()
    const from = slides.findIndex(({ id }) => id === slideId)
    const there = slides[to]
    const isFirst = slides[from].section !== undefined
    const isBefore = to < from && !isFirst && !isAboveName
    deck.move(slideId, to)
    const next = deck.all().at(deck.ids().indexOf(slideId) + 1)
    if (isFirst && next && next.section === undefined)
      passSection(deck, sectionStart(slides, next.id) ?? beginDefault(deck, slides[0]), next.id)
    if (!isBefore || there?.section === undefined) return
    passSection(deck, there, slideId)
    leaveSection(deck, there.id)
  })
}
