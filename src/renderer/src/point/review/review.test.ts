// Accessibility and spelling over a real deck.

import { expect, test } from 'vitest'
import { type Deck, plainText, type SlideElement, textOf } from '../model'
import { deckWith, el, slideOf } from '../testing/decks'
import { accessIssues, placesOf, SpellCheck } from '.'

/**
 * Runs the review functions over small decks. The accessibility cases compare the kinds of issue
 * and their order. The spelling cases give the places from `placesOf` and a hand-picked set of
 * rejected words to a `SpellCheck`, then read back its `current` and the deck's text.
 */
const box = (id: string, text: string, fields: Partial<SlideElement> = {}) =>
  el(id, { text: textOf([text]), ...fields })
const TITLE = box('t', 'Title', { ph: 'title' })

// A title needs both words and the title placeholder, but may be hidden. An empty box is never too
// small, whatever its size.
test.each<[string, SlideElement[], string[]]>([
  ['a blank title, and one in a plain box', [box('t', ' ', { ph: 'title' }), box('a', 'Title')], ['title']],
  ['hidden elements', [{ ...TITLE, hide: true }, el('p', { kind: 'image', hide: true })], []],
  [
    'sizes',
    [TITLE, box('a', 'x', { size: 12 }), box('b', '', { size: 8 }), box('c', 'x', { size: 11 })],
    ['small'],
  ],
  [
    'all three',
    [el('p', { kind: 'image', alt: ' ' }), box('a', 'x', { size: 10 })],
    ['title', 'alt', 'small'],
  ],
])('accessIssues with %s', (_name, els, kinds) => {
  expect(accessIssues([slideOf('one', els)]).map(({ kind }) => kind)).toEqual(kinds)
})

test('an issue follows its slide to another place', () => {
  const slides = [slideOf('one', [TITLE]), slideOf('two')]
  expect(accessIssues(slides)).toEqual([{ slide: 1, kind: 'title', text: 'الشريحة 2 بلا عنوان' }])
  // The same slide objects in new positions: what was cached for position 1 must not be answered
  // for position 0.
  expect(accessIssues(slides.toReversed())).toEqual([
    { slide: 0, kind: 'title', text: 'الشريحة 1 بلا عنوان' },
  ])
})

/**
 * Words are matched with their letter case, so each case that a test needs is listed.
 */
const checkOf = (deck: Deck, ...rejected: string[]) =>
  new SpellCheck(deck, placesOf(deck.all(), 0), new Set(rejected))
const textAt = (deck: Deck, slide: string, id: string) => plainText(deck.element(slide, id)?.text)

test('words come from the current slide round the deck, boxes before notes', () => {
  const slides = [
    slideOf('one', [box('a', "don't 12 عَلِمَ"), box('b', 'never', { noProof: true })]),
    slideOf('two', [box('c', 'hidden', { hide: true })], { notes: 'said,twice' }),
  ]
  // A hidden box still gives its words; the number 12 and the `noProof` box give none.
  expect(placesOf(slides, 1).map(({ word }) => word)).toEqual(['hidden', 'said', 'twice', "don't", 'عَلِمَ'])
})

test('a change moves the later places of its run, and Change All is one step', () => {
  const deck = deckWith([slideOf('one', [box('a', 'teh teh zz Teh teh')], { notes: 'teh' })])
  const check = checkOf(deck, 'teh', 'Teh', 'zz', 'ZZ')
  check.change(check.current!, 'those')
  // `those` is 2 longer than `teh`, so the second `teh` moves from 4 to 6.
  expect(check.current).toMatchObject({ at: 6, text: 'those teh zz Teh teh' })
  check.changeAll(check.current!, 'a')
  // The `teh` at 6 becomes 2 shorter, which takes `zz` from 10 to 8. `Teh` stays, as its case
  // differs.
  expect(check.current).toMatchObject({ word: 'zz', at: 8, text: 'those a zz Teh a' })
  expect([textAt(deck, 'one', 'a'), deck.slide('one')?.notes]).toEqual(['those a zz Teh a', 'a'])
  // Box and notes come back together, while the earlier `those` stays.
  deck.undo.undo()
  expect([textAt(deck, 'one', 'a'), deck.slide('one')?.notes]).toEqual(['those teh zz Teh teh', 'teh'])
})

test('Ignore All passes over every letter case', () => {
  const check = checkOf(deckWith([slideOf('one', [box('a', 'Teh TEH zz teh')])]), 'Teh', 'TEH', 'teh', 'zz')
  check.ignoreAll(check.current!)
  check.ignoreOnce(check.current!)
  expect(check.current).toBeUndefined()
})

test('places that were edited or deleted meanwhile are passed over, and nothing is written', () => {
  const deck = deckWith(['one', 'two', 'three'].map(id => slideOf(id, [box('a', 'teh')])))
  const check = checkOf(deck, 'teh')
  deck.updateEl('one', 'a', { text: textOf(['tehran']) })
  deck.remove(['two'])
  // The word at 0 is now `tehran`, so the change is dropped. Slide two is gone, which leaves the
  // one on three.
  check.change(check.current!, 'the')
  expect(textAt(deck, 'one', 'a')).toBe('tehran')
  expect(check.current?.slide).toBe('three')
})
