import { expect, test } from 'vitest'
import { turnedLines } from './turnedText'

/** Letters of ten points, one after the other on a line that climbs, drawn from its left end. */
const drawn = (letters: string, y = 0) =>
  [...letters].map((str, i) => ({
    ...{ str, dir: /\p{Script=Arabic}/u.test(str) ? 'rtl' : 'ltr', width: 5 },
    transform: [8, 6, -6, 8, 4 * i, 3 * i + y],
  }))

test('a stamp is read as it was typed, line by line', () => {
  const lines = turnedLines([...drawn('2026 ﺡﻮﺘﻔﻣ'), ...drawn('PAID', 40)])
  expect(lines.map(({ str, width }) => [str, Math.round(width)])).toEqual([
    ['مفتوح 2026', 50],
    ['PAID', 20],
  ])
})
