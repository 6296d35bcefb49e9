import { expect, test } from 'vitest'
import { deckWith, el, exchange, secondDevice, slideOf } from '../testing/decks'
import { cleanText, plainText, TYPING, textOf } from '.'
import type { RichText } from './records'

const paragraph = (text: string, attrs?: object): RichText => ({
  type: 'paragraph',
  ...(attrs && { attrs }),
  content: [{ type: 'text', text }],
})
const list = (type: string, ...items: RichText[][]): RichText => ({
  type,
  content: items.map(content => ({ type: 'listItem', content })),
})

test.each<[string, RichText[]]>([
  [
    'paragraphs with a side and a direction',
    [paragraph('a', { textAlign: 'left', dir: 'rtl' }), paragraph('b')],
  ],
  [
    'marks and line breaks',
    [
      {
        type: 'paragraph',
        content: [
          {
            type: 'text',
            text: 'a',
            marks: [{ type: 'bold' }, { type: 'textStyle', attrs: { color: '#ff0000' } }],
          },
          { type: 'hardBreak' },
          { type: 'text', text: '😀' },
        ],
      },
    ],
  ],
  [
    'lists in lists, and several paragraphs in an item',
    [
      list('bulletList', [
        paragraph('a'),
        list('bulletList', [paragraph('b')], [paragraph('c')]),
        paragraph('d'),
      ]),
      list('bulletList', [paragraph('e')]),
      { ...list('orderedList', [paragraph('f')]), attrs: { start: 3, type: 'a' } },
      paragraph('g'),
      list('orderedList', [paragraph('h')], [paragraph('i')]),
    ],
  ],
])('a text comes back from its letters: %s', (_name, content) => {
  const deck = deckWith([slideOf('a', [el('p', { text: textOf(['before']) })])])
  const text = cleanText({ type: 'doc', content })!
  deck.updateEl('a', 'p', { text })
  expect(deck.letters('a', 'p')).toBeTruthy()
  expect(deck.element('a', 'p')!.text).toEqual(text)
})

test('a version of the program that knows no letters writes in the same box by turns', () => {
  const older = deckWith([slideOf('a', [el('p', { text: textOf(['start']) })])])
  const newer = secondDevice(older)
  let expected = 'start'
  for (let turn = 0; turn < 12; turn++) {
    const text = textOf([(expected = turn % 4 === 3 ? 'start' : `${expected} ${turn}`)])
    if (turn % 2) {
      const els = older.els('a')!
      els.set('p', { ...(els.get('p') as object), text })
    } else {
      newer.updateEl('a', 'p', { text }, TYPING, expected.length)
      newer.transact(() => undefined) // the typing has paused
    }
    exchange(older, newer)
    const stored = older.els('a')!.get('p') as { text: RichText }
    expect([plainText(stored.text), plainText(newer.element('a', 'p')!.text)]).toEqual([expected, expected])
  }
})

test('the letters go with their element, and come back with it', () => {
  const deck = deckWith([slideOf('a', [el('p', { text: textOf(['one']) })])])
  deck.updateEl('a', 'p', { text: textOf(['one two']) }, TYPING, 7)
  deck.removeEls('a', ['p'])
  expect([...deck.slides.get('a')!.keys()].filter(key => key.startsWith('letters'))).toEqual([])
  deck.undo.undo()
  expect(plainText(deck.element('a', 'p')!.text)).toBe('one two')
  deck.undo.undo()
  expect(plainText(deck.element('a', 'p')!.text)).toBe('one')
})

test('notes that two write at once hold both sentences, and a copy that knows no letters reads them', () => {
  const one = deckWith([slideOf('a', [], { notes: 'Greet.' })])
  const other = secondDevice(one)
  one.setSlide('a', { notes: 'Greet. Thank them.' }, TYPING, 18)
  other.setSlide('a', { notes: 'Smile. Greet.' }, TYPING, 7)
  exchange(one, other)
  for (const deck of [one, other]) expect(deck.slide('a')!.notes).toBe('Smile. Greet. Thank them.')
  one.setSlide('a', { notes: 'Smile. Greet. Thank them!' }, TYPING, 25)
  one.transact(() => undefined) // the typing has paused
  exchange(one, other)
  expect(other.slides.get('a')!.get('notes')).toBe('Smile. Greet. Thank them!')
  while (one.undo.undo());
  exchange(one, other)
  expect(other.slide('a')!.notes).toBe('Smile. Greet.')
})
