// Finding words. Letter case is ignored, and how quotes and blanks are set.

import { findsAllForms, typedSigns } from '../../../../common/typedSigns'
import { plainText, type SlideData, type SlideElement } from '../model'

/** An element, however often the words occur in it. */
export interface FindHit {
  slide: string
  el: string
}

const lower = (text: string): string => text.toLocaleLowerCase()

/** How texts are read for a query, and the query itself. */
export const foldFor = (query: string): ((text: string) => string) =>
  findsAllForms(query) ? text => typedSigns(lower(text)) : lower

const searchTexts = new WeakMap<SlideElement, string>()

function searchText(el: SlideElement): string {
  let text = searchTexts.get(el)
  if (text === undefined) {
    text = lower(`${plainText(el.text)} ${el.table?.rows.flat().join(' ') ?? ''}`)
    searchTexts.set(el, text)
  }
  return text
}

export function findHits(slides: readonly SlideData[], query: string): FindHit[] {
  const sought = lower(query)
  if (!sought) return []
  const read = findsAllForms(query) ? typedSigns : (text: string) => text
  return slides.flatMap(({ id: slide, els }) =>
    els.filter(el => read(searchText(el)).includes(sought)).map(({ id }) => ({ slide, el: id })),
  )
}
