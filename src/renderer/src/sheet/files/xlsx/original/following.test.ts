import { expect, test } from 'vitest'
import { followingFrom } from './following'

const at = (r: number, c: number, f = '') => ({ sheet: 'one', r, c, f })

test.each([
  ['one by way of another', ['=A1+1', '=SUM(B1:B3)', '=D9'], [0, 1], []],
  ['on another sheet', ["='One'!$A$1", '=Two!A1', '=A1:A2'], [0, 2], []],
  ['by a name', ['=Rate*2', '=Other', '=INDIRECT("A1")'], [0], []],
  [
    'or from the moment, as does all that may read it',
    ['=A1', '=Now+1', '=C2', '=Other', '=D9'],
    [0],
    [1, 2, 3],
  ],
])('results follow from a change: %s', (_name, formulas, expected, others) => {
  const names: Record<string, string> = { Rate: '=One!$A$1', Now: '=TODAY()' }
  const results = formulas.map((f, i) => at(i, i + 1, f))
  const { found, unsteady } = followingFrom([at(0, 0)], results, name => names[name])
  const numbersOf = (some: typeof found) => results.flatMap((result, i) => (some.has(result) ? [i] : []))
  expect([numbersOf(found), numbersOf(unsteady)]).toEqual([expected, others])
})
