// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { type SlideElement, THEMES, textOf } from '../model'
import { WORD_MARGINS, withWordsHeight } from './boxHeight'

const BOX: SlideElement = {
  id: 'a',
  kind: 'text',
  x: 0,
  y: 0,
  w: 100,
  h: 60 + WORD_MARGINS,
  text: textOf(['x']),
}

test('a text box that is as high as its words stays so where it becomes wider or narrower', () => {
  // Words of 300 px in lines of 20.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockImplementation(function (this: HTMLElement) {
    return 20 * Math.ceil(300 / Number.parseFloat(this.style.width))
  })
  const heightOf = (el: SlideElement, size: object) => withWordsHeight(el, size, THEMES[0], 'rtl')
  expect(heightOf(BOX, { x: 5, w: 300 })).toEqual({ x: 5, w: 300, h: 20 + WORD_MARGINS })
  expect(heightOf(BOX, { w: 50 })).toEqual({ w: 50, h: 120 + WORD_MARGINS })
  const unlike: [SlideElement, object][] = [
    [BOX, { w: 300, h: 90 }],
    [BOX, { x: 5 }],
    [{ ...BOX, h: 200 }, { w: 300 }],
    [{ ...BOX, ph: 'body' }, { w: 300 }],
  ]
  for (const [el, size] of unlike) expect(heightOf(el, size)).toEqual(size)
})
