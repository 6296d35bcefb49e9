/*
 * Checks how choiceResult merges a dialog's answer with changes made meanwhile: each case gives
 * the choice first seen, the one made from it, the one now in force and the expected result.
 */
import { expect, test } from 'vitest'
import type { PivotChoice } from '../../pivot'
import { choiceResult } from './roles'

/**
 * A bare number sums that field, and a pair such as [3, 'max'] names another function for it.
 */
const choice = (rows: number[], cols: number[], ...sums: (number | [number, string])[]): PivotChoice => ({
  source: 'A1:F9',
  rows,
  cols,
  values: sums.map(sum => (typeof sum === 'number' ? { col: sum, fn: 'sum' } : { col: sum[0], fn: sum[1] })),
})

test.each<[string, PivotChoice, PivotChoice, PivotChoice, PivotChoice]>([
  [
    'a summary here, a field there',
    choice([0], [], 3),
    choice([0], [], [3, 'average']),
    choice([0, 1], [], 3),
    choice([0, 1], [], [3, 'average']),
  ],
  [
    'the same field twice',
    choice([0, 1], [], 3),
    choice([0], [1], 3),
    choice([0], [], 3, 1),
    choice([0], [1], 3),
  ],
  [
    'one of two sums of a field',
    choice([0], [], 3, 3),
    choice([0], [], 3, [3, 'max']),
    choice([0], [], [3, 'min'], 3),
    choice([0], [], [3, 'min'], [3, 'max']),
  ],
])('two change the fields of a PivotTable: %s', (_what, seen, made, now, result) => {
  expect(choiceResult(seen, made, now)).toEqual(result)
})
