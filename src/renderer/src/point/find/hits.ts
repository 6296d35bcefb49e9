// Finding words: the elements of a deck that hold them.

import { searchFor } from '../../lib/textSearch'
import { type Deck, plainText, type SlideData, type SlideElement } from '../model'

/** An element, however often the words occur in it. */
export interface FindHit {
  slide: string
  el: string
}

const searchTexts = new WeakMap<SlideElement, string>()

function searchText(el: SlideElement): string {
  let text = searchTexts.get(el)
  if (text === undefined) {
    text = `${plainText(el.text)} ${el.table?.rows.flat().join(' ') ?? ''}`
    searchTexts.set(el, text)
  }
  return text
}

/** The slides, and behind them the Slide Master: its words are seen on all of them. */
export function searchedIn(deck: Deck, slides: readonly SlideData[] = deck.all()): readonly SlideData[] {
  const master = deck.master()
  return master ? [...slides, master] : slides
}

export function findHits(slides: readonly SlideData[], query: string): FindHit[] {
  const search = searchFor(query)
  if (!search) return []
  return slides.flatMap(({ id: slide, els }) =>
    els.filter(el => search.isIn(searchText(el))).map(({ id }) => ({ slide, el: id })),
  )
}
