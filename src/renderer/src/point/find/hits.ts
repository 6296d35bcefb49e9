// Finding words. Letter case is ignored, and nothing else.

import { plainText, type SlideData, type SlideElement } from '../model'

/** An element, however often the words occur in it. */
export interface FindHit {
  slide: string
  el: string
}

export const fold = (text: string): string => text.toLocaleLowerCase()

const searchTexts = new WeakMap<SlideElement, string>()

function searchText(el: SlideElement): string {
  let text = searchTexts.get(el)
  if (text === undefined) {
    text = fold(`${plainText(el.text)} ${el.table?.rows.flat().join(' ') ?? ''}`)
    searchTexts.set(el, text)
  }
  return text
}

export function findHits(slides: readonly SlideData[], query: string): FindHit[] {
  const sought = fold(query)
  if (!sought) return []
  return slides.flatMap(({ id: slide, els }) =>
    els.filter(el => searchText(el).includes(sought)).map(({ id }) => ({ slide, el: id })),
  )
}
