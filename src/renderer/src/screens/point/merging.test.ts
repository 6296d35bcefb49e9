import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { takeDelivery } from '../../../../common/sync'
import { unconfirmedOf } from '../../lib/unconfirmed'
import { type Deck, plainText, textOf } from '../../point/model'
import { deckWith, el, secondDevice, slideOf } from '../../point/testing/decks'
import { watchMerge } from './merging'

test('a correction that others have made as well stands once, though its presentation was closed before it was sent', () => {
  const one = deckWith([slideOf('a', [el('p', { text: textOf(['Samir works']) })])])
  const other = secondDevice(one)
  for (const deck of [one, other]) deck.updateEl('a', 'p', { text: textOf(['Sameer works']) })
  const closed = new Y.Doc()
  Y.applyUpdate(closed, Y.encodeStateAsUpdate(other.ydoc))
  unconfirmedOf(closed).add(unconfirmedOf(other.ydoc).notes)
  watchMerge(closed)
  const stateVector = Y.encodeStateVector(one.ydoc)
  const updates = [Y.encodeStateAsUpdate(one.ydoc, Y.encodeStateVector(closed))]
  takeDelivery(closed, { updates, stateVector }, 'server')
  Y.applyUpdate(one.ydoc, Y.encodeStateAsUpdate(closed, stateVector), 'server')
  const shown = (deck: Deck) => plainText(deck.element('a', 'p')!.text)
  expect(shown(one)).toBe('Sameer works')
  one.undo.undo()
  expect(shown(one)).toBe('Samir works')
  for (const deck of [one, other]) deck.destroy()
})
