/*
 * Solves small workbooks whose answers are known beforehand, by hand, from a closed formula or by
 * trying all choices, and compares what comes back. Each case gives rows, conditions as text and
 * changes to a default job; `solved` builds the book, runs the solver to its end and returns the
 * result. Linear models and whole numbers must match exactly, while results of the search are
 * compared within a tolerance. Failures are told apart by a piece of the Arabic message and by the
 * number of cells returned.
 */
import { expect, test } from 'vitest'
import { Calc } from '../calc'
import { finish } from '../model/slices'
import { bookOf, type Typed } from '../testing/books'
import { randomFrom } from '../testing/random'
import { type SolverCondition, type SolverJob, solve } from '.'

/** The changing cells are A1 and B1, the objective is C1; a condition is written as "A1 <= 4". */
function solved(rows: Typed[][], conditions: string[], job: Partial<SolverJob> = {}) {
  const { book, sheet } = bookOf(rows)
  const conditionOf = (text: string) => {
    // The text is cut at its spaces, so a side must not contain one. "A1:B1 int" has no third
    // piece, and its right side becomes the empty text.
    const [left, op, right = ''] = text.split(' ')
    return { left, op, right } as SolverCondition
  }
  // `job` is spread last, so a case can replace any of these defaults, such as the goal or the
  // changing cells.
  const whole: SolverJob = {
    objective: 'C1',
    variables: 'A1:B1',
    goal: 'max',
    target: '0',
    nonNegative: true,
    conditions: conditions.map(conditionOf),
    ...job,
  }
  return finish(solve(new Calc(book), sheet, whole))
}

/**
 * The two nulls leave A1 and B1 empty, so the first formula lands in C1 as the objective and the
 * next ones in D1 and E1 for the conditions.
 */
const model = (...formulas: string[]): Typed[][] => [[null, null, ...formulas]]
const MIN = { goal: 'min' } as const

// The last column is the changing cells' values followed by the objective. For the best mix, B1
// stops at 6 because 2*B1 <= 12, then 3*A1 <= 18 - 12 gives A1 = 2 and 6 + 30 = 36. For whole
// numbers the unrestricted best is 3 and 1.5 with 21; rounding down to 3 and 1 gives only 19,
// while 4 and 0 gives 20.
test.each<[string, Typed[][], string[], Partial<SolverJob>, number[]]>([
  [
    'the best mix',
    model('=3*A1+5*B1', '=2*B1', '=3*A1+2*B1'),
    ['A1 <= 4', 'D1 <= 12', 'E1 <= 18'],
    {},
    [2, 6, 36],
  ],
  ['the cheapest mix', model('=2*A1+3*B1', '=A1+B1'), ['D1 = 1e1', 'B1 >= 4'], MIN, [6, 4, 24]],
  ['negative values', model('=A1+B1'), ['A1:B1 >= -5'], { ...MIN, nonNegative: false }, [-5, -5, -10]],
  [
    'cells compared in pairs',
    [
      [0, 0, '=A1+B1'],
      [3, 8],
    ],
    ["A1:B1 <= 'sheet1'!$A$2:$B$2"],
    {},
    [3, 8, 11],
  ],
  [
    'whole numbers',
    model('=5*A1+4*B1', '=6*A1+4*B1', '=A1+2*B1'),
    ['D1 <= 24', 'E1 <= 6', 'A1:B1 int'],
    {},
    [4, 0, 20],
  ],
  ['0 or 1 where values may be negative', model('=A1-B1'), ['A1:B1 bin'], { nonNegative: false }, [1, 0, 1]],
  ['amounts in billions', model('=A1+2*B1', '=0.1*A1+0.3*B1'), ['D1 = 3e9'], {}, [3e10, 0, 3e10]],
])('a linear model gives %s exactly', (_case, rows, conditions, job, expected) => {
  const { ok, values, objective } = solved(rows, conditions, job)
  expect([ok, ...values, objective]).toEqual([true, ...expected])
})

// Only the objective is expected here, since several points can reach it: many pairs have the
// product 50. In the hill case the start A1 = 1 gives 4, the curve falls to 3 at A1 = 2, and 12
// comes only at A1 = 5, so the search has to pass the bottom first.
test.each<[string, Typed[][], string[], Partial<SolverJob>, number]>([
  ['the bottom of a bowl', model('=(A1-3)^2+(B1-1.5)^2+7'), [], MIN, 7],
  ['a value', model('=A1^2+B1'), ['B1 <= 0'], { goal: 'value', target: '50' }, 50],
  ['the peak of an objective that bends far out', model('=IF(A1<50,A1,100-A1)'), ['A1 <= 90'], {}, 50],
  ['the limit of a condition that bends far out', model('=A1', '=MAX(A1,20*A1-380)'), ['D1 <= 220'], {}, 30],
  ['the ceiling of what only looks unbounded', model('=MIN(A1,100)'), [], {}, 100],
  ['the largest area along a fence', [[1, 1, '=A1*B1', '=A1+2*B1']], ['D1 <= 12'], {}, 18],
  ['the mix of least variance', model('=A1^2+3*B1^2', '=A1+B1'), ['D1 = 1'], MIN, 0.75],
  ['the best point of a circle', model('=A1+2*B1', '=A1^2+B1^2'), ['D1 <= 25'], {}, Math.sqrt(125)],
  [
    'the best of four shares',
    model('=SUMPRODUCT(A2:D2,A2:D2,{1,2,4,8})', '=SUM(A2:D2)'),
    ['D1 = 1'],
    { ...MIN, variables: 'A2:D2' },
    1 / 1.875,
  ],
  ['the fence from empty cells', model('=A1*B1', '=2*A1+2*B1'), ['D1 <= 40'], {}, 100],
  ['the fence from far beyond it', [[100, 100, '=A1*B1', '=2*A1+2*B1']], ['D1 <= 40'], {}, 100],
  ['the fence from close by', [[2, 3, '=A1*B1', '=2*A1+2*B1']], ['D1 <= 40'], {}, 100],
  ['a product from empty cells', model('=A1*B1'), [], { goal: 'value', target: '50' }, 50],
  ['a value beyond a hill', [[1, null, '=A1^2-4*A1+7']], [], { goal: 'value', target: '12' }, 12],
  ['the fence in millionths', model('=A1*B1', '=(A1+B1)/500000'), ['D1 <= 0.00004'], {}, 100],
  ['the edge of an error', model('=A1', '=IF(A1>10,1/0,0)'), ['A1 <= 90', 'D1 <= 5'], {}, 10],
])('the search finds %s', (_case, rows, conditions, job, expected) => {
  const { ok, objective } = solved(rows, conditions, job)
  expect(ok).toBe(true)
  // Three digits mean a difference below 0.0005.
  expect(objective).toBeCloseTo(expected, 3)
})

// The last column counts the returned cells: none when the job can't be read, is too big, has no
// bound or contradicts itself, and two when the search ends without an answer.
test.each<[string, string, string[], Partial<SolverJob>, string, number]>([
  ['an unreadable objective', '=A1', [], { objective: 'Other!C1' }, 'راجع مرجع الهدف', 0],
  ['an unreadable side', '=A1', ['A1 <= much'], {}, 'راجع مراجع الشروط', 0],
  ['sides of two sizes', '=A1', ['A1:B1 <= A2:C2'], {}, 'طرفا الشرط', 0],
  ['a whole number outside the changing cells', '=A1', ['B1:C1 int'], {}, 'شرط العدد الصحيح', 0],
  ['the whole sheet', '=A1', [], { variables: 'A:XFD' }, 'المسألة أكبر', 0],
  ['no bound', '=A1', [], {}, 'الهدف لا يتوقف', 0],
  ['no bound of a curve', '=A1^2', [], {}, 'الهدف لا يتوقف', 0],
  ['a contradiction', '=A1', ['A1 >= 5', 'A1 <= 3'], {}, 'لم يجد', 0],
  ['a condition that shows an error', '=A1', ['A1 <= 3', 'D1 <= 3'], {}, 'لم يجد', 2],
  ['an objective that is never a number', '=1/0', [], {}, 'لم يجد', 2],
  ['a value out of reach', '=A1^2', [], { goal: 'value', target: '-4' }, 'لم يصل', 2],
  ['a tiny value out of reach', '=SIN(A1)^2/10^5', [], { goal: 'value', target: '5e-5' }, 'لم يصل', 2],
  ['a tiny amount that is never there', '=A1', ['C2 >= 0.0005'], { ...MIN }, 'لم يجد', 2],
])('Solver fails on %s', (_case, objective, conditions, job, words, count) => {
  // D1 always shows an error. C2 never exceeds 0.0001, so the 0.0005 asked of it is out of reach
  // although the gap is tiny; a coarse fixed tolerance would wrongly accept it.
  const rows = [...model(objective, '=1/0'), ...model('=SIN(A1)^2/10^4')]
  const { ok, message, cells } = solved(rows, conditions, job)
  expect([ok, cells.length]).toEqual([false, count])
  expect(message).toContain(words)
})

test.each([1, 2, 3, 4, 5])('knapsack %i is packed as well as by trying all', seed => {
  const random = randomFrom(seed)
  const items = Array.from({ length: 12 }, () => [random.int(1, 40), random.int(1, 99)])
  let best = 0
  for (let choice = 0; choice < 2 ** items.length; choice++) {
    // Bit i of `choice` says whether item i is packed: 5 is binary 101 and takes items 0 and 2.
    // `total(0)` adds up the weights, `total(1)` the worth.
    const total = (at: number) => items.reduce((sum, item, i) => sum + ((choice >> i) & 1) * item[at], 0)
    if (total(0) <= 100) best = Math.max(best, total(1))
  }
  // Column A holds the choices, B the weights and C the worth, with their sums in B1 and C1. Only
  // the objective is compared, because different choices can tie.
  const rows = [
    [null, '=SUMPRODUCT(A2:A13,B2:B13)', '=SUMPRODUCT(A2:A13,C2:C13)'],
    ...items.map(item => [null, ...item]),
  ]
  expect(solved(rows, ['B1 <= 100', 'A2:A13 bin'], { variables: 'A2:A13' }).objective).toBe(best)
})

test.each([
  ['with its best so far', '<=', true],
  ['without an answer', '=', false],
])('a search through too many whole numbers says that it stopped %s', (_case, op, isOk) => {
  // No sum of twos is odd, but every branch looks as if it could be.
  const rows = [[null, '=2*SUM(A2:A17)', '=B1']]
  // With "<=" seven ones give 14, so there is an answer to keep when the search stops; with "="
  // there is none.
  const { ok, message } = solved(rows, [`B1 ${op} 15`, 'A2:A17 bin'], { variables: 'A2:A17' })
  expect([ok, message]).toEqual([isOk, expect.stringContaining('توقف')])
})

test('what meets its conditions at their edge stands there exactly', () => {
  const { values, objective } = solved([[3, 2, '=A1*B1', '=2*A1+2*B1']], ['D1 <= 40'])
  expect([...values, objective]).toEqual([10, 10, 100])
  // Eleven digits allow a difference below 5e-12, far stricter than the search table above.
  expect(solved(model('=A1*B1'), [], { goal: 'value', target: '50' }).objective).toBeCloseTo(50, 11)
})

// The columns after the job are the expected values of the changing cells and the digits that must
// agree. The saturation data is rounded to five decimals, so its best fit differs a little from
// the 0.00699 and 5.183 that made it; the decay data is not rounded and must give its own
// constants back.
test.each<[string, Typed[][], Partial<SolverJob>, number[], number]>([
  [
    'a saturation curve',
    [
      [0.01, 1, '=SUMPRODUCT((B2:B7-A1*A2:A7/(B1+A2:A7))^2)'],
      ...[1, 2, 5, 10, 20, 50].map(s => [s, Number(((0.00699 * s) / (5.183 + s)).toFixed(5))]),
    ],
    MIN,
    [0.006985197, 5.17788],
    4,
  ],
  [
    'a decay',
    [
      [0.1, 0.1, '=SUMPRODUCT((B2:B7-A1*EXP(-B1*A2:A7))^2)'],
      ...[0, 1, 2, 4, 6, 8].map(t => [t, 0.0523 * Math.exp(-0.2432 * t)]),
    ],
    MIN,
    [0.0523, 0.2432],
    5,
  ],
  [
    'the biggest box',
    [[1, null, '=A1*(20-2*A1)*(30-2*A1)', '=A1']],
    { variables: 'A1' },
    [(25 - Math.sqrt(175)) / 3],
    4,
  ],
])(
  'the search fits %s to the digits that the objective can tell apart',
  (_case, rows, job, expected, digits) => {
    // Only the box sets its own `variables`. Beyond A1 = 15 both brackets are negative and the
    // product grows without end, so the limit of 10 keeps the search at the peak near 3.92.
    const conditions = job.variables ? ['D1 <= 10'] : []
    const { ok, values } = solved(rows, conditions, job)
    expect(ok).toBe(true)
    // Dividing by the expected value makes the check relative, so 0.007 is held to as many digits
    // as 5.18.
    for (const [i, value] of values.entries()) expect(value / expected[i]).toBeCloseTo(1, digits)
  },
)
