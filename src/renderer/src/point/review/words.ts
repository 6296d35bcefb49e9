// The words of a deck: where each stands, and changing one in its place.

import { type Word, withWord, wordsOf } from '../../lib/words'
import { type Deck, mapRuns, type RichText, type SlideData, textKind } from '../model'

/** In place of a box's id: the speaker's notes. */
export const NOTES = 'notes'

export interface Place extends Word {
  slide: string
  el: string
  run: number
  text: string // of the whole run
}

/** The word that holds the offset or touches it. */
export const wordAround = (text: string, offset: number): Word | undefined =>
  wordsOf(text).find(({ word, at }) => at <= offset && offset <= at + word.length)

const runs = (node?: RichText): string[] =>
  node?.type === 'text' ? [node.text ?? ''] : (node?.content?.flatMap(runs) ?? [])

/** From the slide at `from`, round the deck. On each slide the boxes from the back, then the notes. */
export function placesOf(slides: readonly SlideData[], from: number): Place[] {
  return [...slides.slice(from), ...slides.slice(0, from)].flatMap(({ id: slide, els, notes = '' }) => {
    const placesIn = (el: string, texts: string[]) =>
      texts.flatMap((text, run) => wordsOf(text).map(word => ({ ...word, slide, el, run, text })))
    const boxes = els.filter(el => textKind(el) && !el.noProof)
    return [...boxes.flatMap(el => placesIn(el.id, runs(el.text))), ...placesIn(NOTES, [notes])]
  })
}

function holds(text: string | undefined, { word, at }: Word): text is string {
  const found = wordAround(text ?? '', at)
  return found?.at === at && found.word === word
}

const replaceRun = (content: RichText, place: Place, by: string) =>
  mapRuns(content, (text, run) => (run === place.run ? withWord(text, place, by) : text))

/** Nothing where the word is no longer in its place: the text was edited meanwhile. */
export function changeWord(
  { notes, els }: SlideData,
  place: Place,
  by: string,
): { notes: string } | { el: string; text: RichText } | undefined {
  if (place.el === NOTES) return holds(notes, place) ? { notes: withWord(notes, place, by) } : undefined
  const text = els.find(({ id }) => id === place.el)?.text
  return text && holds(runs(text)[place.run], place)
    ? { el: place.el, text: replaceRun(text, place, by) }
    : undefined
}

/** One step of undo. The places come in the order of their texts; answers those that were changed, last first. */
export function applyChanges(deck: Deck, places: readonly Place[], by: string): Place[] {
  return deck.transact(() =>
    places.toReversed().filter(place => {
      const slide = deck.slide(place.slide)
      const patch = slide && changeWord(slide, place, by)
      if (!patch) return false
      if ('notes' in patch) deck.setSlide(place.slide, patch)
      else deck.updateEl(place.slide, patch.el, { text: patch.text })
      return true
    }),
  )
}
