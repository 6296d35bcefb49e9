import { expect, test } from 'vitest'
import { fittedColumns } from './fittedColumns'

test.each<[string, number[], number[], number, number[]]>([
  ['in proportion', [200, 400], [20, 20], 300.4, [100, 200]],
  ['none narrower than its words', [60, 300, 80], [46.1, 68, 67.2], 277, [47, 162, 68]],
  ['also where that makes others too narrow', [100, 100, 400], [90, 60, 20], 200, [90, 60, 50]],
  ['the longest words break where they find no room', [30, 150, 150], [22, 90, 60], 123, [22, 51, 50]],
])('the columns of a wide table: %s', (_name, own, least, room, expected) => {
  expect(fittedColumns(own, least, room)).toEqual(expected)
})
