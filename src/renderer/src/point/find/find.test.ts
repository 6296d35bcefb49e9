// Finding and replacing words and fonts in a deck.

import { expect, test } from 'vitest'
import { plainText, textOf } from '../model'
import { deckWith, el, slideOf } from '../testing/decks'
import { findHits, fontsInUse, replaceEverywhere, replaceFirst, replaceFont } from '.'
import { replaceIn } from './replace'

const paragraph = (...content: object[]) => ({ type: 'doc', content: [{ type: 'paragraph', content }] })
/**
 * Without marks, `0` is spread and adds nothing, so the run has no `marks` key at all, which the
 * comparisons below rely on.
 */
const run = (text: string, ...marks: object[]) => ({ type: 'text', text, ...(marks.length && { marks }) })
const BOLD = { type: 'bold' }

// Columns: text, query, replacement, result, count. In 'banana' the new 'aa' is not searched
// again, so three places give 'baanaanaa'. 'İ' becomes two characters in lower case, so places
// found in folded text lie further on than in the original. '$&' would insert the match if it
// reached `String.replace` as a pattern.
test.each([
  ['never searches a replacement', 'banana', 'a', 'aa', 'baanaanaa', 3],
  ['takes every letter case', 'Cat CAT cat', 'cAt', 'cat', 'cat cat cat', 3],
  ['cuts at the letters found after one that folds to two', 'İİ cat İ cat', 'cat', 'x', 'İİ x İ x', 2],
  ['cuts such a letter whole', 'İzmir İzmir!', 'İzmir', 'إزمير', 'إزمير إزمير!', 2],
  ['takes signs as they are', 'a.b a+b', 'a.b', '$&', '$& a+b', 1],
  ['tells forms of alef apart', 'أمل امل', 'امل', 'رجاء', 'أمل رجاء', 1],
  ['finds quotes as other programs set them', 'don’t “go”', '\'t "', 'x', 'donxgo”', 1],
  ['takes out such blanks alone', 'a\u00a0b c', '\u00a0', '', 'ab c', 1],
  ['does nothing for no query', 'cat', '', 'x', 'cat', 0],
])('replaceIn %s', (_name, text, query, by, expected, times) => {
  const { content, count } = replaceIn(textOf([text]), query, by)
  expect([plainText(content), count]).toEqual([expected, times])
})

// Replacing goes run by run: the 'cat' split between 'c' and the bold 'at' stays, while the one
// inside the bold run goes. The last run is left empty and is dropped, but a paragraph that loses
// all its text remains.
test('formatting stays, a word across two runs too, and an emptied run is dropped', () => {
  const text = paragraph(run('c'), run('at cat', BOLD), run('cat'))
  expect(replaceIn(text, 'cat', '').content).toEqual(paragraph(run('c'), run('at ', BOLD)))
  expect(replaceIn(text, 'cat', 'x', true).content).toEqual(
    paragraph(run('c'), run('at x', BOLD), run('cat')),
  )
  expect(replaceIn(textOf(['cat']), 'cat', '').content).toEqual(textOf(['']))
})

test('hidden boxes and tables are found and replaced, notes are not, and one undo takes all back', () => {
  const deck = deckWith([
    slideOf('one', [el('a', { hide: true, text: textOf(['Category cat']) })], { notes: 'cat' }),
    slideOf('two', [
      el('t', { kind: 'table', table: { rows: [['dog', 'CAT cat'], ['cat']], banded: false } }),
    ]),
  ])
  // One hit for each element, though both hold the word more than once.
  const hits = findHits(deck.all(), 'cat')
  expect(hits.map(hit => hit.el)).toEqual(['a', 't'])
  replaceFirst(deck, hits[1], 'cat', 'x')
  expect(deck.element('two', 't')?.table).toEqual({ rows: [['dog', 'x cat'], ['cat']], banded: false })
  const before = deck.toData()
  // Two in the hidden box and two left in the table, whose 'CAT' was already replaced. `before` is
  // taken after that first step, so a single undo must lead back exactly there.
  expect(replaceEverywhere(deck, 'cat', 'x')).toBe(4)
  expect(findHits(deck.all(), 'cat')).toEqual([])
  expect(deck.slide('one')?.notes).toBe('cat')
  deck.undo.undo()
  expect(deck.toData()).toEqual(before)
})

test("a font is replaced where it is the theme's, the box's or a run's", () => {
  const styled = (fontFamily: string) =>
    paragraph(run('x', { type: 'textStyle', attrs: { color: '#ff0000', fontFamily } }))
  // 'a' has no font of its own and shows the theme's, while the ink has no text and must not
  // count.
  const slide = slideOf('one', [el('a'), el('b', { font: 'Georgia' }), el('p', { kind: 'ink' })])
  const deck = deckWith([slide], { master: [el('footer')] })
  const [themeFont] = fontsInUse(deck)
  // A quoted name with a fallback behind it must still match the bare name.
  deck.updateEl('one', 'b', { text: styled(`"${themeFont}", serif`) })
  expect(fontsInUse(deck)).toEqual([themeFont, 'Georgia'])
  // Three elements change: 'a', 'b' through its run, and the footer on the master. 'b' keeps
  // Georgia as its box font, and its run keeps the colour.
  expect(replaceFont(deck, themeFont, 'Cambria')).toBe(3)
  expect(deck.master()!.els[0].font).toBe('Cambria')
  expect(deck.element('one', 'b')).toMatchObject({ font: 'Georgia', text: styled('Cambria') })
  expect(fontsInUse(deck)).toEqual(['Cambria', 'Georgia'])
  deck.undo.undo()
  expect(fontsInUse(deck)).toEqual([themeFont, 'Georgia'])
})
