/*
 * Builds one line for each letter, lays them over a field of five boxes and checks which of them
 * come back as one text.
 */
import { expect, test } from 'vitest'
import type { Cluster } from './clusters'
import { joinedInBoxes } from './letterBoxes'

const FIELD = { x: 100, y: 80, w: 100, h: 20, letters: 5 }

test.each([
  ['12 4', ['12 4']],
  [' 12', ['1', '2']],
  ['  يلع', ['يلع']], // as its letters stand
  ['يلع', ['يلع']],
  [' يلع', ['ي', 'ل', 'ع']],
])('letters in boxes are one text from the end that they are written from: "%s"', (boxes, texts) => {
  const clusters = [...boxes].map((text, box): Cluster => {
    // A box is 100 / 5 = 20 wide, so the letter's middle, 110 + 20 * box, falls in the middle of
    // its box.
    const place = { x: 107 + 20 * box, w: 6, size: 12, baseline: 95 }
    return { text, ...place, glyphs: [], source: 'font' } as unknown as Cluster
  })
  const lines = clusters.filter(({ text }) => text !== ' ').map(one => ({ clusters: [one], baseline: 95 }))
  const joined = joinedInBoxes(lines, [FIELD]).lines
  expect(joined.map(line => line.clusters.map(({ text }) => text).join(''))).toEqual(texts)
})
