// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { replaceEverywhere } from '../find'
import { type SlideElement, THEMES, textOf } from '../model'
import { deckWith, slideOf } from '../testing/decks'
import { WORD_MARGINS, withBoxHeights, withWordsHeight } from './boxHeight'

/**
 * As high as its words in the first test: 300 px of them in a width of 100 make three lines of 20,
 * and the margins come on top.
 */
const BOX: SlideElement = {
  id: 'a',
  kind: 'text',
  x: 0,
  y: 0,
  w: 100,
  size: 15,
  h: 60 + WORD_MARGINS,
  text: textOf(['x']),
}

// The height is mocked on the prototype that all elements share, so it must be put back after each
// test.
afterEach(() => vi.restoreAllMocks())

test('a text box that is as high as its words stays so, and one that holds them goes on holding them', () => {
  // Words of 300 px in lines of 20, in letters of 20 px.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockImplementation(function (this: HTMLElement) {
    // Larger letters make the words both wider and higher. Size 15 is drawn at 20 px, scale 1;
    // size 30 doubles it: 600 px in a width of 100 make six lines of 40, so 240.
    const scale = Math.round(Number.parseFloat(this.style.fontSize)) / 20
    return 20 * scale * Math.ceil((300 * scale) / Number.parseFloat(this.style.width))
  })
  const heightOf = (el: SlideElement, change: object) => withWordsHeight(el, change, THEMES[0], 'rtl')
  expect(heightOf(BOX, { x: 5, w: 300 })).toEqual({ x: 5, w: 300, h: 20 + WORD_MARGINS })
  expect(heightOf(BOX, { w: 50 })).toEqual({ w: 50, h: 120 + WORD_MARGINS })
  expect(heightOf(BOX, { size: 30 })).toEqual({ size: 30, h: 240 + WORD_MARGINS })
  // This box has room to spare and the next one is tighter than words and margins together, but
  // both hold the 60 px of words. So both grow when the words need 240.
  expect(heightOf({ ...BOX, h: 200 }, { size: 30 })).toEqual({ size: 30, h: 240 + WORD_MARGINS })
  expect(heightOf({ ...BOX, h: 62 }, { size: 30 })).toEqual({ size: 30, h: 240 + WORD_MARGINS })
  // In turn: a height that the change itself sets, a change that does not touch the words' layout,
  // words that stay equally high, spare room that is kept, words that already stuck out (60 in
  // 50), and a box of the layout.
  const unlike: [SlideElement, object][] = [
    [BOX, { w: 300, h: 90 }],
    [BOX, { x: 5, fill: '#ffffff' }],
    [{ ...BOX, h: BOX.h + 0.4 }, { text: textOf(['y']) }],
    [{ ...BOX, h: 200 }, { w: 300 }],
    [{ ...BOX, h: 50 }, { size: 30 }],
    [{ ...BOX, ph: 'body' }, { w: 300 }],
  ]
  for (const [el, change] of unlike) expect(heightOf(el, change)).toEqual(change)
})

test('smaller letters do not make a text box higher whose words reach into its margins', () => {
  // Three lines.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockImplementation(function (this: HTMLElement) {
    return 3 * Number.parseFloat(this.style.fontSize)
  })
  // At size 15 words and margins take 72, at 14 about 68. That is more than the box's 62, but less
  // than before, so it must not grow.
  expect(withWordsHeight({ ...BOX, h: 62 }, { size: 14 }, THEMES[0], 'rtl')).toEqual({ size: 14 })
})

test('text boxes stay as high as words that are replaced all over the deck, and undo takes that back at once', () => {
  // Ten letters to a line of 20 px.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockImplementation(function (this: HTMLElement) {
    return 20 * Math.ceil(this.textContent.length / 10)
  })
  // One line with its margins. "Ltd" fits into it, while the 15 letters of "Limited Company" take
  // two.
  const line = 20 + WORD_MARGINS
  const boxes = [
    { ...BOX, id: 'label', h: line, text: textOf(['Ltd']) },
    { ...BOX, id: 'room', h: 200, text: textOf(['Ltd']) },
    { ...BOX, id: 'other', h: line, text: textOf(['Name']) },
  ]
  const deck = deckWith([slideOf('one', boxes)])
  const heights = () => boxes.map(({ id }) => deck.element('one', id)?.h)
  // The 2 is the answer of `replaceEverywhere`, handed through. "room" has its text replaced too,
  // but its 200 px still hold it.
  expect(withBoxHeights(deck, () => replaceEverywhere(deck, 'Ltd', 'Limited Company'))).toBe(2)
  expect(heights()).toEqual([40 + WORD_MARGINS, 200, line])
  // A single undo must bring back the height along with the words, as both were changed in one
  // transaction.
  deck.undo.undo()
  expect(heights()).toEqual([line, 200, line])
})
