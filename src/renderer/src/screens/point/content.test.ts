import { expect, test } from 'vitest'
import type * as Y from 'yjs'
import { joined, keptChange } from '../../lib/undo'
import { plainText, TYPING, textOf } from '../../point/model'
import { deckWith, el, exchange, secondDevice, slideOf } from '../../point/testing/decks'
import { CONTENT } from './content'

test('leaving without saving takes back the own letters in a box and in the notes, and nobody else’s', () => {
  const here = deckWith([slideOf('a', [el('p', { text: textOf(['Hello']) })], { notes: 'Greet.' })])
  const there = secondDevice(here)
  const changes = CONTENT.watchChanges(here.ydoc)
  here.updateEl('a', 'p', { text: textOf(['Hello mine']) }, TYPING, 10)
  here.setSlide('a', { notes: 'Greet. Mine.' }, TYPING, 12)
  exchange(here, there)
  there.updateEl('a', 'p', { text: textOf(['His Hello mine']) }, TYPING, 4)
  there.setSlide('a', { notes: 'His. Greet. Mine.' }, TYPING, 5)
  exchange(here, there)
  expect(changes.exist()).toBe(true)
  changes.takeBack()
  exchange(here, there)
  for (const deck of [here, there]) {
    expect(plainText(deck.element('a', 'p')!.text)).toBe('His Hello')
    expect(deck.slide('a')!.notes).toBe('His. Greet.')
  }
})

test('a macro that is kept in a presentation is a change of it', () => {
  const { ydoc } = deckWith([slideOf('a', [])])
  const changes = CONTENT.watchChanges(ydoc)
  ydoc.getMap('macros').set('m', { name: 'Sign' })
  expect(changes.exist()).toBe(true)
})

test('what goes when somebody leaves without saving comes back for another at a press, beside his own words', () => {
  const here = deckWith([slideOf('a', [el('p', { text: textOf(['Hello']) })])])
  const there = secondDevice(here)
  const changes = CONTENT.watchChanges(here.ydoc)
  here.updateEl('a', 'p', { text: textOf(['Hello mine']) }, TYPING, 10)
  here.put(slideOf('b', [el('q', { text: textOf(['More']) })]), 1)
  exchange(here, there)
  there.updateEl('a', 'p', { text: textOf(['His Hello mine']) }, TYPING, 4)
  exchange(here, there)
  const parts: ReturnType<typeof keptChange>[] = []
  const note = (change: Y.Transaction) => void (change.local || parts.push(keptChange(change)))
  there.ydoc.on('afterTransaction', note)
  changes.takeBack()
  exchange(here, there)
  there.ydoc.off('afterTransaction', note)
  const text = () => plainText(there.element('a', 'p')!.text)
  expect([text(), there.ids()]).toEqual(['His Hello', ['a']])
  there.updateEl('a', 'p', { text: textOf(['His own Hello']) }, TYPING, 8)
  there.undo.takeBackOthers(there.undo.othersStep(joined(parts))!)
  expect([text(), there.ids()]).toEqual(['His own Hello mine', ['a', 'b']])
  expect(plainText(there.element('b', 'q')!.text)).toBe('More')
})
