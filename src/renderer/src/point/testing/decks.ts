// Decks for tests, and devices that share one.

import * as Y from 'yjs'
import { Deck, type DeckData, plantDeck, type SlideData, type SlideElement } from '../model'

export const el = (id: string, fields: Partial<SlideElement> = {}): SlideElement => ({
  id,
  kind: 'text',
  x: 0,
  y: 0,
  w: 100,
  h: 50,
  ...fields,
})

export const slideOf = (
  id: string,
  els: SlideElement[] = [],
  fields: Partial<SlideData> = {},
): SlideData => ({ id, layout: 'blank', els, ...fields })

/**
 * The document is planted before the `Deck` is made on it. `fields` come last, so they can replace
 * the theme and even the slides.
 */
export function deckWith(slides: SlideData[], fields: Partial<DeckData> = {}): Deck {
  const ydoc = new Y.Doc()
  plantDeck(ydoc, { theme: 'plain', slides, ...fields })
  return new Deck(ydoc)
}

/**
 * Each update carries the full state, so repeating an exchange does no harm. After the first line
 * `other` has the changes of both, and the second brings `one` level.
 */
export function exchange(one: Deck, other: Deck): void {
  Y.applyUpdate(other.ydoc, Y.encodeStateAsUpdate(one.ydoc), 'server')
  Y.applyUpdate(one.ydoc, Y.encodeStateAsUpdate(other.ydoc), 'server')
}

/**
 * Starts empty and receives everything through `exchange`. Planting the same data a second time
 * would make separate Yjs items, and edits on the two devices would not meet in the same ones.
 */
export function secondDevice(deck: Deck): Deck {
  const other = new Deck(new Y.Doc())
  exchange(deck, other)
  return other
}
