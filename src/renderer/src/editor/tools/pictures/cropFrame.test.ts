/*
 * Checks the limits on a crop frame that is typed, dragged or moved; each row lists only the sides
 * expected to differ from CROP.
 */
import { expect, test } from 'vitest'
import { clampCrop, moveFrame, resizeFrame } from './cropFrame'

const CROP = { t: 10, r: 5, b: 30, l: 20 }

// In the first row t is held to 99 − 30 = 69, and b, held against the typed 120, drops to 0.
test.each([
  ['a typed side leaves one per cent', clampCrop({ ...CROP, t: 120 }), { t: 69, b: 0 }],
  ['an edge dragged past its opposite', resizeFrame(CROP, 't', 50, 70), { t: 69, b: 19 }],
  ['a corner stops at the picture', resizeFrame(CROP, 'tl', -50, 5), { t: 15, l: 0 }],
  ['the frame keeps its size at the edge', moveFrame(CROP, -90, 0), { l: 0, r: 25 }],
])('%s', (_name, crop, changed) => {
  expect(crop).toEqual({ ...CROP, ...changed })
})
