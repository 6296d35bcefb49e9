import { expect, test } from 'vitest'
import { leastEnds, liftsOf, stretchesAbove, stretchesOf } from './rooms'

const columns = [
  { x: 0, w: 270 },
  { x: 330, w: 270 },
]
test.each([
  ['a little of a column at its edge', { left: 0, right: 230 }, { left: 270, right: 0 }],
  ['half a column', { left: 0, right: 120 }, { left: 120, right: 0 }],
  ['a little on both sides', { left: 60, right: 540 }, { left: 600, right: 0 }],
])('text stands beside a picture that leaves %s only where a line has room', (_case, picture, taken) => {
  const [stretch] = stretchesOf([{ ...picture, top: 0, bottom: 50 }], 600, 900, columns)
  expect(stretch).toEqual({ top: 0, bottom: 50, ...taken })
})

test('the notes of a page take the place of a picture that would begin under them', () => {
  const stretches = stretchesOf([{ left: 0, right: 600, top: 750, bottom: 900 }], 600, 900)
  expect(stretchesAbove(stretches, 800).at(-1)).toMatchObject({ top: 750, bottom: 800 })
  expect(stretchesAbove(stretches, 700)).toEqual([])
})

test('pictures that stand one over the other are lifted above the notes of their page together', () => {
  const spot = (left: number, top: number, height: number) => ({
    left,
    right: left + 200,
    top,
    bottom: top + height,
  })
  const [upper, lower, beside] = [spot(0, 100, 300), spot(50, 390, 400), spot(300, 100, 300)]
  expect(liftsOf([upper, lower, beside], 900, 200)).toEqual([90, 90, 0])
  expect(liftsOf([upper, lower, beside], 900, 600)).toEqual([100, 100, 100])
  expect([...leastEnds([upper, lower]).values()]).toEqual([300, 690])
})
