import { expect, test } from 'vitest'
import { followingFrom } from './following'

const at = (r: number, c: number, f = '') => ({ sheet: 'one', r, c, f })

test.each([
  ['one by way of another', ['=A1+1', '=SUM(B1:B3)', '=D9'], [0, 1], true],
  ['on another sheet', ["='One'!$A$1", '=Two!A1', '=A1:A2'], [0, 2], true],
  ['names and what reads other cells are left open', ['=A1*Rate', '=INDIRECT("A1")'], [0], false],
])('results follow from a change: %s', (_name, formulas, expected, isWhole) => {
  const results = formulas.map((f, i) => at(i, i + 1, f))
  const { found, isWhole: isAll } = followingFrom([at(0, 0)], results)
  expect([results.flatMap((result, i) => (found.has(result) ? [i] : [])), isAll]).toEqual([expected, isWhole])
})
