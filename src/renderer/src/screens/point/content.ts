// What the frame needs to know of presentations.

import * as Y from 'yjs'
import { isCommon } from '../../lib/yjs'
import { type DeckSeed, JOINING, joinPieces, packRecord } from '../../point/files'
import { historyOf, isEmptyDeck, plantDeck } from '../../point/model'
import { shrinkToFit } from '../../point/stage/render'
import { BLANK_DECK } from '../../point/templates'
import { type DocumentContent, HistoryChanges } from '../document'

const readDeck = (ydoc: Y.Doc) => [
  ydoc.getArray('slideOrder').toJSON(),
  ydoc.getMap('slides').toJSON(),
  ydoc.getMap('deck').toJSON(),
  ydoc.getMap('macros').toJSON(),
]

function othersWroteIn(type: unknown, owner: number): boolean {
  if (!(type instanceof Y.AbstractType)) return false
  const items = [...type._map.values()]
  for (let item = type._start; item; item = item.right) items.push(item)
  return items.some(
    ({ deleted, id, content }) =>
      !deleted &&
      ((id.client !== owner && !isCommon(id.client)) ||
        (content instanceof Y.ContentType && othersWroteIn(content.type, owner))),
  )
}

/** A slide that this window added stays, with its place in the order, where others have worked on it since. */
function mayGo({ id, parent, content }: Y.Item): boolean {
  if (!(parent instanceof Y.AbstractType) || !parent.doc) return true
  const slides = parent.doc.getMap('slides')
  if (parent === slides) return !(content instanceof Y.ContentType && othersWroteIn(content.type, id.client))
  if (parent !== parent.doc.getArray('slideOrder')) return true
  return !content.getContent().some(slide => othersWroteIn(slides.get(String(slide)), id.client))
}

export const CONTENT: DocumentContent<DeckSeed> = {
  isEmpty: isEmptyDeck,
  plant: (ydoc, seed) => {
    const deck = shrinkToFit(seed?.deck ?? BLANK_DECK(), seed?.headroom)
    if (seed?.carried && seed.asRead)
      seed.carried.asRead = packRecord(seed.asRead, deck, seed.headroom ?? new Map())
    plantDeck(ydoc, deck)
  },
  watchChanges: (ydoc, isSaved) => {
    if (!isSaved) joinPieces(ydoc)
    return new HistoryChanges(ydoc, {
      read: readDeck,
      notOurs: [JOINING],
      mayGo,
      historyOf,
      maps: ['macros'],
    })
  },
}
