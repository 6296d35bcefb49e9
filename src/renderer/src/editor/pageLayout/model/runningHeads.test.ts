import { expect, test } from 'vitest'
import { headOn } from './runningHeads'

test('a header names the chapter that begins on its page, else the one that goes on there', () => {
  const headings = [
    { level: 1, text: 'Rivers', page: 3 },
    { level: 2, text: 'Springs', page: 4 },
    { level: 1, text: 'Wells', page: 6 },
    { level: 1, text: 'Tanks', page: 6 },
    { level: 1, text: '', page: 7 },
  ]
  const on = (isLast: boolean) => [1, 3, 5, 6, 7].map(page => headOn(headings, page, { level: 1, isLast }))
  expect(on(false)).toEqual(['Rivers', 'Rivers', 'Rivers', 'Wells', 'Tanks'])
  expect(on(true)).toEqual(['Rivers', 'Rivers', 'Rivers', 'Tanks', 'Tanks'])
  expect(headOn(headings, 3, { level: 3, isLast: false })).toBe('')
})
