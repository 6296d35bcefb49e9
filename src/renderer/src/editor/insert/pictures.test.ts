/*
 * Checks turnedRoom on one picture: at 90 degrees each side needs (160 - 280) / 2 = -60 px more
 * width.
 */
import { expect, test } from 'vitest'
import { turnedRoom } from './pictures'

test.each([
  [0, { x: 0, y: 0 }],
  [90, { x: -60, y: 60 }],
  [180, { x: 0, y: 0 }],
  [45, { x: 16, y: 76 }],
])('a picture of 280 by 160 turned by %i degrees makes its line as high as it stands', (rotate, room) => {
  const { x, y } = turnedRoom({ rotate, width: 280, height: 160 })
  // Math.round can give -0, which toEqual tells from 0; adding 0 evens that out.
  expect({ x: x + 0, y: y + 0 }).toEqual(room)
})
