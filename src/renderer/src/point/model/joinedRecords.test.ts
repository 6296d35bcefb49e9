// Two people who change one box, or the animations of one slide: both keep what they did, and each takes back his own.

import { expect, test } from 'vitest'
import { type ChartSpec, chartFromTable, drawingOf } from '../../drawing'
import { Line } from '../../lib/testing/line'
import { deckWith, el, secondDevice, slideOf } from '../testing/decks'
import type { Deck, ElementPatch } from '.'
import { plainText, TYPING, textOf } from '.'

function open() {
  const first = deckWith([slideOf('a', [el('box', { text: textOf(['Harbour']) })])])
  const decks = [first, secondDevice(first)] as const
  const line = new Line([...decks], () => 1)
  const seen = () => {
    const [here, there] = decks.map(deck => deck.slide('a')!)
    expect(here).toEqual(there)
    return here
  }
  const box = () => {
    const { x, w, fill, text } = seen().els[0]
    return { x, w, fill, text: plainText(text) }
  }
  const settle = () => {
    for (const deck of decks) deck.writeTyped()
    line.settle()
  }
  return { decks, line, seen, box, settle }
}

const change = (patch: ElementPatch) => (deck: Deck) => deck.updateEl('a', 'box', patch)
const type = (deck: Deck) => deck.updateEl('a', 'box', { text: textOf(['Harbours']) }, TYPING, 8)
const BEFORE = { x: 0, w: 100, fill: undefined, text: 'Harbour' }

test.each([
  ['colours', change({ fill: '#ff0000' }), { fill: '#ff0000' }],
  ['widens', change({ w: 300 }), { w: 300 }],
  ['types in', type, { text: 'Harbours' }],
])('one moves a box, the other %s it', (_how, act, made) => {
  for (const when of ['at once', 'one without a connection', 'one after the other'])
    for (const moverFirst of [true, false]) {
      const { decks, line, box, settle } = open()
      const [mover, other] = moverFirst ? decks : [decks[1], decks[0]]
      if (when.startsWith('one without')) line.disconnect(decks[1])
      change({ x: 200 })(mover)
      if (when.startsWith('one after')) settle()
      act(other)
      if (when.startsWith('one without')) line.reconnect(decks[1])
      settle()
      settle()
      expect([when, box()]).toEqual([when, { ...BEFORE, x: 200, ...made }])
      mover.undo.undo()
      settle()
      expect([when, box()]).toEqual([when, { ...BEFORE, ...made }])
      mover.undo.redo()
      other.undo.undo()
      settle()
      expect([when, box()]).toEqual([when, { ...BEFORE, x: 200 }])
    }
})

test('two who change one chart at once keep both numbers, and each takes back his own', () => {
  const { decks, seen, settle } = open()
  const chart = (rows: string[][]) => ({ drawing: JSON.stringify(chartFromTable('column', '', rows)) })
  const values = () => (drawingOf(seen().els[0]) as ChartSpec).series[0].values
  change(
    chart([
      ['', 'Nests'],
      ['2024', '4'],
      ['2025', '7'],
    ]),
  )(decks[0])
  settle()
  change(
    chart([
      ['', 'Nests'],
      ['2024', '40'],
      ['2025', '7'],
    ]),
  )(decks[0])
  change(
    chart([
      ['', 'Nests'],
      ['2024', '4'],
      ['2025', '70'],
    ]),
  )(decks[1])
  settle()
  settle()
  expect(values()).toEqual([40, 70])
  decks[1].undo.undo()
  settle()
  expect(values()).toEqual([40, 7])
})

test('two who animate a slide at once keep both animations, and each takes back his own', () => {
  const { decks, seen, settle } = open()
  const anim = (id: string) =>
    ({ id, el: 'box', type: 'entr', effect: 'fade', start: 'click', dur: 1, delay: 0 }) as const
  decks.forEach((deck, i) => {
    deck.setSlide('a', { anims: [anim(`by ${i}`)] })
  })
  settle()
  settle()
  const ids = () => seen().anims?.map(({ id }) => id)
  expect(ids()?.sort()).toEqual(['by 0', 'by 1'])
  for (const [i, left] of [['by 1'], []].entries()) {
    expect(decks[i].undo.undo()).toBeTruthy()
    settle()
    expect(ids()).toEqual(left)
  }
  decks[0].undo.redo()
  settle()
  expect(ids()).toEqual(['by 0'])
})

test('two who give a deck its first footer and slide numbers at once keep both, and each takes back his own', () => {
  const { decks, settle } = open()
  const both = () => decks.map(deck => deck.headerFooter)
  decks[0].setHeaderFooter({ footer: 'Harbour' })
  decks[1].setHeaderFooter({ number: true })
  settle()
  settle()
  expect(both()).toEqual(Array(2).fill({ footer: 'Harbour', number: true }))
  decks[1].undo.undo()
  settle()
  expect(both()).toEqual(Array(2).fill({ footer: 'Harbour' }))
})
