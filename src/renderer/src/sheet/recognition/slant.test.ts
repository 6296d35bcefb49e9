/*
 * Draws striped pages of known slope and checks that slantOf finds it.
 */
import { expect, test } from 'vitest'
import { slantOf } from './slant'

/** Rows of words, black on white, that fall by a slope. */
function page(slope: number) {
  const [width, height] = [900, 400]
  const pixels = new Uint8ClampedArray(width * height).fill(255)
  for (let row = 40; row < 360; row += 30)
    for (let x = 0; x < width; x++)
      for (let y = 0; x % 70 < 50 && y < 10; y++)
        pixels[Math.round(row + y + slope * (x - width / 2)) * width + x] = 0
  return { pixels, width, height }
}

test.each([0, 0.014, -0.035])('rows that fall by %s are levelled by as much', slope => {
  // The page has a tangent and slantOf gives radians; for slopes this small they differ far less
  // than the 0.005 allowed here.
  expect(slantOf(page(slope))).toBeCloseTo(slope, 2)
})
