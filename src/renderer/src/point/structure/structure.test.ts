import { expect, test } from 'vitest'
import { type Deck, type Direction, plainText, textOf } from '../model'
import { deckWith, el, slideOf } from '../testing/decks'
import {
  addLayoutSlide,
  applyHeaderFooter,
  applyLayout,
  fieldBox,
  inDirectionsOf,
  moveSlide,
  paragraphsOf,
  removeSlide,
  resizeSlides,
  startSection,
} from '.'

test('another layout takes the placeholders with text along, and drops the empty ones', () => {
  const els = [el('t', { ph: 'title', text: textOf(['T']) }), el('s', { ph: 'subtitle' }), el('own')]
  const deck = deckWith([slideOf('a', els)], { look: { size: '4:3' } })
  applyLayout(deck, 'a', 'twoContent')
  expect(deck.slide('a')!.els).toMatchObject([
    { id: 't', x: 60, w: 840 },
    { id: 'own', x: 0 },
    { ph: 'body', x: 60, w: 409 },
    { ph: 'body', x: 491 },
  ])
  expect(deck.undo.undoStack).toHaveLength(1)
})

test.each<[string, string[], (Direction | undefined)[]]>([
  ['a letter', ['Git', 'نص', 'Worde'], ['rtl', undefined, 'ltr']],
  ['a line', ['Git', 'New', 'نص', 'Word'], ['rtl', undefined, undefined, 'ltr']],
  ['a last line', ['Git', 'نص', 'Word', ''], ['rtl', undefined, 'ltr', 'ltr']],
  ['no second line', ['Git', 'Word'], ['rtl', 'ltr']],
])('typed in the outline, %s leaves every line its chosen direction', (_name, lines, expected) => {
  const before = textOf(['Git', 'نص', 'Word'], true)
  for (const [i, dir] of (['rtl', undefined, 'ltr'] as const).entries())
    if (dir) paragraphsOf(before)[i].attrs = { dir }
  const text = inDirectionsOf(before, textOf(lines, true))
  expect(paragraphsOf(text).map(({ attrs }) => attrs?.dir)).toEqual(expected)
})

test('Ensure Fit takes the master and the sizes of single words along, in one step', () => {
  const whole = el('p', {
    w: 1280,
    h: 720,
    size: 40,
    text: textOf([
      { text: 'big', size: 60 },
      { text: 'small', size: 7 },
    ]),
  })
  const deck = deckWith([slideOf('a', [whole])], { master: [{ ...fieldBox('slidenum', 1280), id: 'n' }] })
  const before = deck.toData()
  resizeSlides(deck, '4:3', 'fit')
  expect(deck.element('a', 'p')).toMatchObject({
    x: 0,
    y: 90,
    w: 960,
    h: 540,
    size: 30,
    text: textOf([
      { text: 'big', size: 45 },
      { text: 'small', size: 6 },
    ]),
  })
  expect(deck.master()!.els[0]).toMatchObject({ x: 795, w: 120 })
  deck.undo.undo()
  expect(deck.toData()).toEqual(before)
})

test('Maximize and back to the wide size leave everything where it was', () => {
  const deck = deckWith([slideOf('a', [el('p', { x: 100 })])])
  const before = deck.toData()
  resizeSlides(deck, '4:3', 'max')
  expect(deck.element('a', 'p')!.x).toBe(-60)
  resizeSlides(deck, '16:9', 'max')
  expect(deck.toData()).toEqual(before)
})

test('a footer for all slides replaces the old one, spares title slides and comes with new slides', () => {
  const deck = deckWith([slideOf('a', [], { layout: 'title' }), slideOf('b')])
  applyHeaderFooter(deck, { footer: 'old', number: true })
  applyHeaderFooter(deck, { footer: 'new', notOnTitle: true })
  addLayoutSlide(deck, 'blank')
  applyHeaderFooter(deck, { footer: '  ', date: 'fixed', dateText: 'today' }, 'b')
  addLayoutSlide(deck, 'blank')
  expect(deck.all().map(({ els }) => els.map(({ text }) => plainText(text)))).toEqual([
    [],
    ['today'],
    ['new'],
    [],
  ])
})

test('the slides before the first section get one too', () => {
  const deck = deckWith([slideOf('a'), slideOf('b'), slideOf('c')])
  startSection(deck, 'c', ' ')
  expect(deck.all().map(({ section }) => section)).toEqual(['المقطع الافتراضي', undefined, 'مقطع بدون عنوان'])
})

test.each<[string, (deck: Deck) => void, string]>([
  ['moved', deck => moveSlide(deck, 'a', 3), 'b:A c d:B a'],
  ['moved within its section', deck => moveSlide(deck, 'a', 1), 'b:A a c d:B'],
  ['deleted', deck => removeSlide(deck, 'a'), 'b:A c d:B'],
  ['moved with nothing else in the section', deck => moveSlide(deck, 'd', 0), 'd:B a:A b c'],
])('a section stays where its first slide is %s', (_name, change, expected) => {
  const deck = deckWith([slideOf('a', [], { section: 'A' }), slideOf('b'), slideOf('c')])
  deck.addSlide(slideOf('d', [], { section: 'B' }))
  const before = deck.toData()
  change(deck)
  const slides = deck.all().map(({ id, section }) => (section ? `${id}:${section}` : id))
  expect(slides.join(' ')).toBe(expected)
  deck.undo.undo()
  expect(deck.toData()).toEqual(before)
})
