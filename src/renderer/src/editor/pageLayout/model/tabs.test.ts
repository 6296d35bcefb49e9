/*
 * Checks where tabs end by the sizes and widths that tabEnds gives for pieces of known width, with
 * stops read from their written form. The last cases check where the whole part of a written
 * number ends, the place that a decimal stop goes by.
 */
import { expect, test } from 'vitest'
import { endOfWhole } from '../../../../../common/writtenNumbers'
import { tabStopsOf } from '../../schema/tabStops'
import { tabEnds } from './tabs'

const plain = { indent: 0, textIndent: 0, width: 600 }

// In the first row the third tab starts at 320, past both stops, and so goes to 336, the next
// multiple of 48. Sizes count from the indent and have no sign: a tab that ends at 72 under an
// indent of 144 also gives 72.
test.each([
  ['stops in turn, then the usual steps', '150 left;300 left', plain, [40, 20, 20, 20], [150, 300, 336]],
  ['a stop that the text has passed is none', '150 left;300 left', plain, [160, 20], [300]],
  [
    'words end at a right stop and stand around a centred one',
    '300 center;600 right',
    plain,
    [40, 100, 80],
    [250, 519.5],
  ],
  ['a tab in front of nothing reaches the end', '600 right dot', plain, [90, 0], [599.5]],
  ['words too long for their stop still stand apart', '100 right', plain, [80, 90], [83]],
  ['a number in front of its item', '', { indent: 40, textIndent: -30, width: 600 }, [12, 300], [9999]],
  [
    'stops count from the unindented line',
    '150 left',
    { indent: 50, textIndent: 20, width: 600 },
    [10, 50],
    [100],
  ],
  [
    'stops before and behind the start of the other lines',
    '72 left;173 left;602 right dot',
    { indent: 144, textIndent: -144, width: 602 },
    [0, 0, 20, 100, 0],
    [72, 9999, 29, 457.5],
  ],
])('%s', (_name, stops, line, pieces, expected) => {
  const ends = tabEnds(pieces, { ...line, stops: tabStopsOf(stops) })
  expect(ends.map(({ size }) => size)).toEqual(expected)
})

test('a number that ends at a right stop, in front of its clause', () => {
  const line = { indent: 84, textIndent: -84, width: 600, stops: tabStopsOf('68 right;84.47 left') }
  // The number ends at 68, so its tab ends at 54, which is 30 before the indent. It starts 84
  // before it, further than two steps of 30, and therefore needs a width.
  expect(tabEnds([0, 14, 300], line)).toEqual([{ size: 30, width: 54 }, { size: 9999 }])
})

test('numbers stand with their decimal points under each other', () => {
  const line = { ...plain, stops: tabStopsOf('300 decimal') }
  expect(tabEnds([40, 50], line, [40, 30])[0].size).toBe(270)
  expect(tabEnds([40, 20], line, [40, 10])[0].size).toBe(290)
})

test.each([
  ['340,50', '340'],
  ['1 200,00 DH', '1 200'],
  ['1\u202f275\u202f000,5', '1\u202f275\u202f000'],
  ['5,820.00', '5,820'],
  ['4.200.000', '4.200.000'],
  ['12,500', '12,500'],
  ['12.500', '12'],
  ['£12.5', '£12'],
  ['١٬٢٣٤٫٥٠', '١٬٢٣٤'],
  ['12, 13', '12'],
  ['none', undefined],
])('numbers stand at a decimal stop by the end of their whole part: %s', (text, whole) => {
  // Undefined is kept apart because slice(0, undefined) would give back the whole text.
  const end = endOfWhole(text)
  expect(end === undefined ? undefined : text.slice(0, end)).toBe(whole)
})
