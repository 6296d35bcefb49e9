import { expect, test } from 'vitest'
import { fittedColumns } from './fitted'

test.each<[string, number[], number[], number, number[] | null]>([
  ['in proportion', [200, 400], [20, 20], 300.4, [100, 200]],
  ['none narrower than its words', [60, 300, 80], [46.1, 68, 67.2], 277, [47, 162, 68]],
  ['also where that makes others too narrow', [100, 100, 400], [90, 60, 20], 200, [90, 60, 50]],
  ['null where the words find no room', [72, 72], [60, 60], 119, null],
])('the columns of a wide table: %s', (_name, own, least, room, expected) => {
  expect(fittedColumns(own, least, room)).toEqual(expected)
})
