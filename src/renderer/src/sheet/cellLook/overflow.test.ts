import { expect, test } from 'vitest'
import { bookOf, CALC } from '../testing/books'
import { runningOut } from './overflow'

test.each([
  ['beside the first column', 0, 25, {}, 'left 0-2'],
  ['beside the first column, aligned by hand', 0, 25, { ha: 'right' as const }, 'right 0-0'],
  ['beside the first column, longer than the free cells', 0, 45, {}, 'right 0-0'],
  ['elsewhere', 2, 25, {}, 'right 0-2'],
])('a text that ends at the left %s', (_, c, needed, look, expected) => {
  const { sheet } = bookOf([[null, null, null, null, 'x']])
  const boxOver = (left: number, right: number) => ({ left, right, w: 10 * (right - left + 1) })
  const cell = { r: 0, c, box: boxOver(c, c), look }
  const { align, reach } = runningOut({ sheet, calc: CALC }, cell, 'right', needed, boxOver)
  expect(`${align} ${reach.left}-${reach.right}`).toBe(expected)
})
