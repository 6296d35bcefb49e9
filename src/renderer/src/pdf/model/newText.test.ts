import { expect, test } from 'vitest'
import { ASCENT } from './analysis'
import { grownInFrame, newTextAt } from './newText'

const PAGE = { x: 50, y: 0, w: 500, h: 800 }
const DOTS = { y: 100, left: 60, right: 300 }
const footOf = ({ y, size }: { y: number; size: number }) => y + ASCENT * size

test('a text that is begun on a writing line stands on it', () => {
  for (const y of [94, 100, 106]) expect(footOf(newTextAt(0, 80, y, PAGE, [DOTS]))).toBeCloseTo(100)
  expect(newTextAt(0, 80, 120, PAGE, [DOTS])).toMatchObject({ x: 80, y: 114 })
  expect(newTextAt(0, 320, 100, PAGE, [DOTS])).toMatchObject({ x: 320, y: 94 })
})

test('on an Arabic form, an account number goes to the left from the right end of its line', () => {
  const typed = (x: number, isRtl: boolean) =>
    grownInFrame(newTextAt(0, x, 100, PAGE, [DOTS]), 'JO94 CBJO 0010', isRtl).frame?.share
  expect([typed(290, true), typed(70, true), typed(290, false)]).toEqual([1, 0, 0])
})

test('a mark that is typed in a printed box stands in its middle, words begin where it was clicked', () => {
  const box = { y: 100, left: 60, right: 70 }
  const typed = (text: string) => grownInFrame(newTextAt(0, 62, 95, PAGE, [], [box]), text, true)
  expect(footOf(typed('X'))).toBeCloseTo(100)
  for (const mark of ['X', '✓', 'س']) expect(typed(mark).frame).toMatchObject({ at: 65, share: 0.5 })
  expect(typed('نعم').frame).toMatchObject({ at: 62, share: 1 })
})
