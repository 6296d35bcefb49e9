/*
 * Checks that an animation bound to a range of lines goes on moving the same lines while the text
 * around them changes. One test takes a list of edits through undo, redo, a rewrite of the
 * animations and a duplicated slide; the other lets two devices type lines at once and exchange
 * them. Both look at the words that a range covers, since its numbers may rightly shift.
 */
import { expect, test } from 'vitest'
import { deckWith, el, exchange, secondDevice, slideOf } from '../testing/decks'
import { type Deck, plainText, type SlideAnimation, TYPING, textOf } from '.'

const anim = (id: string, ...points: number[]): SlideAnimation => ({
  ...{ id, el: 'p', type: 'entr', effect: 'appear', start: 'click', dur: 0, delay: 0 },
  points,
})

const deckOf = () =>
  deckWith([
    slideOf('s', [el('p', { text: textOf(['one', 'two', 'three', 'four']) })], {
      anims: [anim('a', 2, 2), anim('b', 3, 3)],
    }),
  ])

/** The lines that each animation moves. */
function moved(deck: Deck): string[] {
  const { els, anims = [] } = deck.slide('s')!
  const lines = plainText(els[0].text).split('\n')
  // Both ends of a range count: 2, 2 covers the third line alone, and 2, 3 can give "three|new".
  return anims.map(({ points }) => lines.slice(points![0], points![1] + 1).join('|'))
}

const write = (deck: Deck, lines: string[], caret?: number) =>
  deck.updateEl('s', 'p', { text: textOf(lines) }, caret === undefined ? undefined : TYPING, caret)

// An animation goes when its only line is deleted, so that case expects one entry. Entries follow
// the animations, not the lines: after the exchange "three" still comes first, though it stands
// last.
test.each<[string, string[], string[]]>([
  ['a new line', ['one', 'new', 'two', 'three', 'four'], ['three', 'four']],
  ['a line before all others', ['new', 'one', 'two', 'three', 'four'], ['three', 'four']],
  ['a line behind an animated one', ['one', 'two', 'three', 'new', 'four'], ['three|new', 'four']],
  ['an animated line in two', ['one', 'two', 'th', 'ree', 'four'], ['th|ree', 'four']],
  ['a line deleted', ['two', 'three', 'four'], ['three', 'four']],
  ['an animated line deleted', ['one', 'two', 'four'], ['four']],
  ['a line moved', ['three', 'one', 'two', 'four'], ['three', 'four']],
  ['two lines exchanged', ['one', 'two', 'four', 'three'], ['three', 'four']],
  ['other words', ['one', 'two', '3', '4'], ['3', '4']],
])('animations stay with their lines: %s', (_name, lines, expected) => {
  const deck = deckOf()
  write(deck, lines)
  expect(moved(deck)).toEqual(expected)
  deck.undo.undo()
  expect(moved(deck)).toEqual(['three', 'four'])
  deck.undo.redo()
  expect(moved(deck)).toEqual(expected)
  // Animations written back with the numbers just read must keep their lines.
  deck.setSlide('s', { anims: deck.slide('s')!.anims!.map(one => ({ ...one, dur: 2 })) })
  expect(moved(deck)).toEqual(expected)
  deck.duplicate('s')
  expect(deck.all()[1].anims!.map(({ points }) => points)).toEqual(
    deck.all()[0].anims!.map(({ points }) => points),
  )
})

test('two who type lines at once, one of whom takes his back', () => {
  const deck = deckOf()
  const other = secondDevice(deck)
  // The caret counts letters and line ends: "one" and its end make 4, the A behind them 5.
  write(deck, ['one', '', 'two', 'three', 'four'], 4)
  write(deck, ['one', 'A', 'two', 'three', 'four'], 5)
  write(other, ['one', 'two', '', 'three', 'four'], 8)
  write(other, ['one', 'two', 'B', 'three', 'four'], 9)
  exchange(deck, other)
  for (const each of [deck, other]) {
    expect(plainText(each.slide('s')!.els[0].text)).toBe('one\nA\ntwo\nB\nthree\nfour')
    expect(moved(each)).toEqual(['three', 'four'])
  }
  // One undo takes back both the new line and its A; the other device's B stays.
  deck.undo.undo()
  exchange(deck, other)
  for (const each of [deck, other]) {
    expect(plainText(each.slide('s')!.els[0].text)).toBe('one\ntwo\nB\nthree\nfour')
    expect(moved(each)).toEqual(['three', 'four'])
  }
})
