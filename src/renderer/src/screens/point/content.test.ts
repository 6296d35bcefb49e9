import { expect, test } from 'vitest'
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
