import { expect, test } from 'vitest'
import { Line } from '../../lib/testing/line'
import { deckWith, el, exchange, secondDevice, slideOf } from '../testing/decks'
import {
  caretNow,
  caretPlace,
  cleanText,
  type Deck,
  lettersBeforeCell,
  plainText,
  retyped,
  TYPING,
  textOf,
} from '.'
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
    'a bullet and room of its own',
    [list('bulletList', [paragraph('a', { bullet: '■#c55a11 60%', room: '24 0 324 121' })])],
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

/** One line for each paragraph: its lists, its runs with their marks, its direction. */
function outlined(node: RichText, lists = ''): string[] {
  if (node.type !== 'paragraph') {
    const level = { bulletList: '- ', orderedList: '1 ' }[node.type ?? ''] ?? ''
    return (node.content ?? []).flatMap(child => outlined(child, lists + level))
  }
  const runs = (node.content ?? []).map(({ text, marks = [] }) =>
    marks.reduce((inner, { type }) => `<${type}>${inner}</>`, text ?? '|'),
  )
  return [`${lists}${runs.join('')}${node.attrs?.dir ?? ''}`]
}

const MIXED: RichText = {
  type: 'doc',
  content: [
    paragraph('Intro', { dir: 'rtl' }),
    {
      type: 'paragraph',
      content: [
        { type: 'text', text: 'See ' },
        { type: 'text', text: 'site', marks: [{ type: 'link', attrs: { href: 'https://example.com' } }] },
        { type: 'text', text: ' now', marks: [{ type: 'bold' }] },
      ],
    },
    list('orderedList', [paragraph('a'), list('bulletList', [paragraph('b')])], [paragraph('c')]),
  ],
}
const LINES = ['Intrortl', 'See <link>site</><bold> now</>', '1 a', '1 - b', '1 c']

test.each<[string, string, string[]]>([
  ['a last letter', 'Intro\nSee site now\na\nb\nc!|', LINES.with(4, '1 c!')],
  [
    'a letter in a bold word',
    'Intro\nSee site noo|w\na\nb\nc',
    LINES.with(1, 'See <link>site</><bold> noow</>'),
  ],
  ['a new item', 'Intro\nSee site now\na\nb\nx|\nc', LINES.toSpliced(4, 0, '1 - x')],
  ['a line parted', 'In\n|tro\nSee site now\na\nb\nc', LINES.toSpliced(0, 1, 'Inrtl', 'trortl')],
  ['a line taken out', 'Intro\n|a\nb\nc', LINES.toSpliced(1, 1)],
  ['lines joined', 'Intro\nSee site now\na\nb|c', LINES.toSpliced(3, 2, '1 - bc')],
  ['a word in place of all', 'New|', ['Newrtl']],
])('typed in a plain field, %s changes nothing else', (_name, typed, expected) => {
  const shown = 'Intro\nSee site now\na\nb\nc'
  const deck = deckWith([slideOf('a', [el('p', { text: MIXED })])])
  const caret = typed.indexOf('|')
  const text = retyped(MIXED, shown, typed.replace('|', ''), caret)
  deck.updateEl('a', 'p', { text }, TYPING, caret)
  expect(outlined(deck.element('a', 'p')!.text!)).toEqual(expected)
})

test('what one types in a plain field and another in the box itself stands in both copies', () => {
  const one = deckWith([slideOf('a', [el('p', { text: MIXED })])])
  const other = secondDevice(one)
  const shown = 'Intro\nSee site now\na\nb\nc'
  const typed = retyped(MIXED, shown, `${shown}\nd`, shown.length + 2)
  one.updateEl('a', 'p', { text: typed }, TYPING, shown.length + 2)
  const inBox = structuredClone(MIXED)
  inBox.content![0].content![0].text = 'Our Intro'
  other.updateEl('a', 'p', { text: inBox }, TYPING, 4)
  exchange(one, other)
  for (const deck of [one, other])
    expect(outlined(deck.element('a', 'p')!.text!)).toEqual(['Our Intrortl', ...LINES.slice(1), '1 d'])
})

test('a list that is emptied in a plain field stays a list', () => {
  const emptied = retyped(textOf(['a', 'b'], true), 'a\nb', '', 0)
  expect(retyped(emptied, '', 'c\nd', 3)).toEqual(textOf(['c', 'd'], true))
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

test('two who begin to write at once in a box that was deleted and put back as it was keep their lines', () => {
  for (const text of [textOf(['Wells']), undefined]) {
    const first = deckWith([slideOf('a', [el('p', { text })])])
    const write = (deck: Deck, line: string) => {
      const typed = `${plainText(deck.element('a', 'p')!.text)}\n${line}`
      deck.updateEl('a', 'p', { text: textOf(typed.split('\n')) }, TYPING, typed.length)
      deck.endTyping()
    }
    write(first, 'Pumps')
    first.undo.undo()
    first.removeEls('a', ['p'])
    first.addEl('a', el('p', { text }))
    const decks = [first, secondDevice(first)]
    const line = new Line(decks, () => 2)
    for (const [i, deck] of decks.entries()) write(deck, `line ${i}`)
    line.settle()
    for (const deck of decks)
      expect(plainText(deck.element('a', 'p')!.text).split('\n')).toEqual(
        expect.arrayContaining(['line 0', 'line 1']),
      )
    first.undo.undo()
    line.settle()
    for (const deck of decks) {
      expect(plainText(deck.element('a', 'p')!.text)).toBe(`${plainText(text)}\nline 1`)
      deck.destroy()
    }
  }
})

test('undo takes back the own move of a box in which another has typed since, and nothing older', () => {
  const one = deckWith([slideOf('a', [el('p', { x: 0, text: textOf(['Goals']) })])])
  const other = secondDevice(one)
  const text = (words: string) => ({ text: textOf([words]) })
  one.updateEl('a', 'p', text('My Goals'), TYPING, 3)
  for (const x of [10, 20, 30]) one.updateEl('a', 'p', { x })
  exchange(one, other)
  for (const words of ['My Goals now', 'My Goals now too']) {
    other.updateEl('a', 'p', text(words), TYPING, words.length)
    other.writeTyped()
    exchange(one, other)
  }
  const shown = (deck: Deck) => {
    const { x, text } = deck.element('a', 'p')!
    return `${x} ${plainText(text)}`
  }
  const states = (['undo', 'undo', 'redo', 'undo', 'undo', 'undo'] as const).map(way => {
    one.undo[way]()
    exchange(one, other)
    expect(shown(other)).toBe(shown(one))
    return shown(one)
  })
  expect(states).toEqual([...[20, 10, 20, 10, 0].map(x => `${x} My Goals now too`), '0 Goals now too'])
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

test.each([
  [1, 2],
  [2, 1],
])('notes that device %i clears while device %i types in them keep what is typed', (...ids) => {
  const one = deckWith([slideOf('a', [], { notes: 'Greet.' })])
  const other = secondDevice(one)
  for (const [i, { ydoc }] of [one, other].entries()) ydoc.clientID = ids[i]
  one.setSlide('a', { notes: '' }, TYPING, 0)
  other.setSlide('a', { notes: 'Greet. Smile' }, TYPING, 12)
  for (const deck of [one, other]) deck.writeTyped()
  other.setSlide('a', { notes: 'Greet. Smile at them.' }, TYPING, 21)
  exchange(one, other)
  for (const deck of [one, other]) expect(deck.slide('a')!.notes).toBe(' Smile at them.')
})

const TABLE_ACTS: Record<string, (deck: Deck) => void> = {
  'only types': () => undefined,
  'colours the table': deck => changeRows(deck, rows => rows, { color: '#123456' }),
  'adds a row above': deck => changeRows(deck, rows => [['', ''], ...rows]),
  'adds a column before': deck => changeRows(deck, rows => rows.map(row => ['', ...row])),
  'takes the last row away': deck => changeRows(deck, rows => rows.slice(0, -1)),
}
function changeRows(deck: Deck, change: (rows: string[][]) => string[][], more = {}) {
  const table = deck.element('a', 't')!.table!
  deck.updateEl('a', 't', { table: { ...table, ...more, rows: change(table.rows) } })
}

test.each(Object.keys(TABLE_ACTS))('both keep their words in a table of which one %s', name => {
  const sentences = ['ABCDEFGHIJKLM', 'nopqrstuvwxyz']
  for (const places of [
    ['Bir Hamd', 'Mazra'],
    ['Mazra', 'Mazra'],
  ])
    for (let seed = 1; seed <= 10; seed++) {
      const table = {
        rows: [
          ['Well', 'Litres'],
          ['Bir Hamd', '2100'],
          ['Mazra', '900'],
          ['', ''],
        ],
      }
      const first = deckWith([slideOf('a', [el('t', { kind: 'table', table })])])
      const decks = [first, secondDevice(first)]
      let next = seed
      const line = new Line(decks, () => (next = (next * 7 + 3) % 11) % 6)
      const type = (deck: Deck, behind: string, letter: string) => {
        const { rows } = deck.element('a', 't')!.table!
        const row = rows.findIndex(cells => cells.some(cell => cell.includes(behind)))
        const col = rows[row].findIndex(cell => cell.includes(behind))
        const at = rows[row][col].indexOf(behind) + behind.length
        const text = rows[row][col].slice(0, at) + letter + rows[row][col].slice(at)
        const typed = rows.with(row, rows[row].with(col, text))
        const caret = lettersBeforeCell(typed, row, col) + at + 1
        deck.updateEl('a', 't', { table: { ...deck.element('a', 't')!.table!, rows: typed } }, TYPING, caret)
      }
      for (let i = 0; i < 13; i++) {
        for (const [n, deck] of decks.entries())
          type(deck, sentences[n].slice(0, i) || places[n], sentences[n][i])
        if (i === 2 + seed) TABLE_ACTS[name](decks[1])
        line.tick()
      }
      line.settle()
      const words = decks.map(deck => deck.element('a', 't')!.table!)
      expect(words[1]).toEqual(words[0])
      expect(new Set(words[0].rows.map(row => row.length)).size).toBe(1)
      const cells = words[0].rows.flat().filter(Boolean).sort()
      const [one, other] = places.map((place, n) => place + sentences[n])
      if (places[0] !== places[1]) expect(cells).toEqual(['2100', '900', one, other, 'Litres', 'Well'].sort())
      else for (const sentence of sentences) expect(cells.join()).toContain(sentence)
      for (const deck of decks) deck.destroy()
    }
})

test('who has just written a name that another replaces goes on behind the new one', () => {
  const here = deckWith([slideOf('a', [el('p', { text: textOf(['by Mr X']) })])])
  const there = secondDevice(here)
  const lettersIn = (deck: Deck) => deck.letters('a', 'p')!
  there.updateEl('a', 'p', { text: textOf(['by Mr Samir']) })
  exchange(here, there)
  const place = caretPlace(lettersIn(there), 'by Mr Samir'.length)
  here.updateEl('a', 'p', { text: textOf(['by Mr Ali']) })
  exchange(here, there)
  expect(caretNow(lettersIn(there), place)).toBe('by Mr Ali'.length)
})
