/*
 * Feeds CrashCount times of its own, without a clock.
 */
import { expect, test } from 'vitest'
import { CrashCount } from './crashes'

// At 115 s the crash at 55 s is exactly a minute old and still counts, which makes two.
test('the fourth crash within a minute is not mended, counted over all windows', () => {
  const count = new CrashCount()
  const mended = [0, 20, 50, 55, 115].map(second => count.add(second * 1000))
  expect(mended).toEqual([true, true, true, false, true])
})
