import { expect, test } from 'vitest'
import type * as Y from 'yjs'
import { joined, keptChange } from '../../lib/undo'
import { changeTable } from '../../point/insert'
import { type Deck, linesIn, nameAgain, plainText, TYPING, textOf } from '../../point/model'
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

test.each(['stays deleted', 'is brought back by another'])(
  'leaving without saving gives a table its deleted row once, as it looked; the row %s',
  how => {
    const rows = [
      ['Hall', 'Seats'],
      ['North', '20'],
      ['South', '90'],
    ]
    const looks = rows.map(() => [{}, { align: 'right' as const }])
    const here = deckWith([slideOf('a', [el('t', { kind: 'table', table: { rows, looks } })])])
    const there = secondDevice(here)
    const change = (deck: Deck, ...how: [Parameters<typeof changeTable>[1], number]) =>
      deck.updateEl('a', 't', changeTable(deck.element('a', 't')!, how[0], { row: how[1], col: 0 })!)
    there.updateEl('a', 't', { table: { rows: rows.with(1, ['North', '25']), looks } }, TYPING)
    exchange(here, there)
    const changes = CONTENT.watchChanges(here.ydoc)
    const letters = there.letters('a', 't')!
    const name = () => linesIn(letters).row[1]
    change(here, 'delRow', 2)
    here.undo.undo()
    exchange(here, there)
    const north = name()
    change(here, 'delRow', 1)
    exchange(here, there)
    if (how !== 'stays deleted')
      there.transact(() => {
        change(there, 'rowAbove', 1)
        const { table } = there.element('a', 't')!
        there.updateEl('a', 't', { table: { ...table!, rows: table!.rows.with(1, ['North', '25']) } })
        nameAgain(letters, 'row', north, 1)
      })
    exchange(here, there)
    changes.takeBack()
    exchange(here, there)
    exchange(here, there)
    for (const deck of [here, there]) {
      const { table } = deck.element('a', 't')!
      expect(table!.rows).toEqual(rows.with(1, ['North', '25']))
      expect(table!.looks?.map(row => row[1].align)).toEqual(['right', 'right', 'right'])
    }
  },
)

test('two who both bring back what somebody took away on leaving have it once', () => {
  const here = deckWith([slideOf('a', [el('p', { text: textOf(['Hello']) })])])
  const others = [secondDevice(here), secondDevice(here)]
  const changes = CONTENT.watchChanges(here.ydoc)
  here.updateEl('a', 'p', { text: textOf(['Hello all']) }, TYPING, 9)
  for (const other of others) exchange(here, other)
  const parts = others.map(({ ydoc }) => {
    const all: ReturnType<typeof keptChange>[] = []
    ydoc.on('afterTransaction', change => void (change.local || all.push(keptChange(change))))
    return all
  })
  changes.takeBack()
  for (const other of others) exchange(here, other)
  const steps = others.map(({ undo }, i) => undo.othersStep(joined(parts[i]))!)
  for (const [i, { undo }] of others.entries()) {
    undo.takeBackOthers(steps[i])
    for (const other of [...others, ...others]) exchange(here, other)
  }
  for (const deck of [here, ...others]) expect(plainText(deck.element('a', 'p')!.text)).toBe('Hello all')
})
