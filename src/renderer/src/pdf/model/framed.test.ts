/*
 * Checks how a line is set in its frame: the spacing of its letters, its widened blanks and its
 * breaking into rows. The tests start from lineOf, and a canvas put in place of OffscreenCanvas
 * gives widths that can be reckoned by hand and counts how often it is asked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TextEdit } from './edits'
import { framed, spacingIn, widenedBlanks } from './framed'

let measured = 0

/** Each letter is half as wide as the font is high. */
beforeEach(() => {
  measured = 0
  class Canvas {
    getContext = () => ({
      font: '',
      measureText(text: string) {
        measured++
        return { width: (text.length * Number(/([\d.]+)px/.exec(this.font)![1])) / 2 }
      },
    })
  }
  vi.stubGlobal('OffscreenCanvas', Canvas)
})
afterEach(() => vi.unstubAllGlobals())

const lineOf = (text: string): TextEdit => ({
  ...{ id: 'a', key: 'a', page: 0, kind: 'text', text, cover: null, pdfRect: null },
  ...{ x: 10, y: 10, w: 100, h: 12, size: 10, family: 'Arial', bold: false, italic: false, rtl: false },
  ...{ color: '#000000', bg: 'transparent', parts: [{ from: 0, to: text.length, spacing: 0.2 }] },
})

test('letters of a title stand apart, but not those that join', () => {
  // At size 10 each of the nine letters takes 5 and 0.2 * 10 = 2 of spacing, so 9 * 7; the Arabic
  // text, eight signs with its blank, takes 5 each and no spacing.
  const widths = ['STATEMENT', 'كشف حساب'].map(text => [spacingIn(lineOf(text)), framed(lineOf(text), 600).w])
  expect(widths).toEqual([
    [0.2, 9 * 7],
    [0, 8 * 5],
  ])
})

test('the blanks of a line from end to end are only as much wider as the letters between them leave', () => {
  // The eight signs take 8 * 7 = 56 of the 62; the 6 left over are shared by two blanks, 3 each.
  expect(widenedBlanks({ ...lineOf('ab cd ef'), w: 8 * 7 + 6, isFilled: true })).toBe(3)
})

test('a remark in a box for a tick is broken into rows without measuring its words for every size', () => {
  const text = 'the pay slip of my wife is added to this form '.repeat(3).trim()
  const box = { from: 10, to: 70, at: 10, share: 0, size: 10, height: 30 }
  const { rows, size, w } = framed({ ...lineOf(text), parts: undefined, frame: box }, 600)
  expect(rows!.join(' ')).toBe(text)
  expect(w).toBeLessThanOrEqual(60)
  expect(size).toBeLessThan(10)
  expect(measured).toBeLessThan(100)
})
