// Solver beside 20,000 formulas that have nothing to do with its problem.

import { Calc } from '../../src/renderer/src/sheet/calc'
import { colName } from '../../src/renderer/src/sheet/model/address'
import { finish } from '../../src/renderer/src/sheet/model/slices'
import { type SolverJob, solve } from '../../src/renderer/src/sheet/solver'
import { problemOf } from '../../src/renderer/src/sheet/solver/problem'
import { bookOf, put, type Typed } from '../../src/renderer/src/sheet/testing/books'
import { randomFrom } from '../../src/renderer/src/sheet/testing/random'
import type { Figure } from './word.bench'

const CELLS = 100
const CONDITIONS = 50
const TRIALS = 50_000
const JOB = { goal: 'max', target: '0', nonNegative: true } as const

/**
 * The fillers start at row 101: A101 holds 0 and B101 is `=A101*2+1`, and so on downwards. They
 * read only their own row, so nothing in the problem depends on them.
 */
function workbookWith(rows: Typed[][]) {
  const { book, sheet } = bookOf(rows)
  const others = Array.from({ length: 20_000 }, (_, i) => [i, `=A${i + 101}*2+1`])
  book.transact(() => put(book, sheet, others, 100))
  const calc = new Calc(book)
  // Each filler is read once here, so that its first calculation is not counted in the measured
  // time.
  for (let r = 100; r < 20_100; r++) calc.value(sheet, r, 1)
  return { calc, sheet }
}

function timed(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}

/** Row 1 changes; row 2 prices it, and each further row uses up one resource. */
function linearTime(): number {
  // A fixed seed gives the same coefficients in each run, so that times can be compared.
  const random = randomFrom(1)
  // Counting A as column 0, column 100 is CW, and B to CW are the 100 variable cells.
  const last = colName(CELLS)
  const rows = Array.from({ length: CONDITIONS + 1 }, (_, i) => [
    `=SUMPRODUCT(B1:${last}1,B${i + 2}:${last}${i + 2})`,
    ...Array.from({ length: CELLS }, () => random.int(1, 99)),
  ])
  // The empty first row leaves the variables blank. The 51 rows after it are the objective in row
  // 2 and the constraints in rows 3 to 52.
  const { calc, sheet } = workbookWith([[], ...rows])
  const conditions = [{ left: `A3:A${CONDITIONS + 2}`, op: '<=', right: '10000' } as const]
  const job: SolverJob = { ...JOB, objective: 'A2', variables: `B1:${last}1`, conditions }
  return timed(() => {
    // Without this check, a solver that gave up early would show up as a fast one.
    if (!finish(solve(calc, sheet, job)).ok) throw new Error('the linear model was not solved')
  })
}

function trialsTime(): number {
  const { calc, sheet } = workbookWith([[1, 1, '=A1*B1-D1/10', '=A1^2+B1^2', '=A1+2*B1']])
  const conditions = [{ left: 'D1:E1', op: '<=', right: '25' } as const]
  const problem = problemOf(calc, sheet, { ...JOB, objective: 'C1', variables: 'A1:B1', conditions })
  // A problem that cannot be set up comes back as a message instead of an object.
  if (typeof problem === 'string') throw new Error(problem)
  return timed(() => {
    // A1 takes a new value in each trial, so no trial repeats the last. For i = 1000, A1 is 1 and
    // B1 is 3, which gives D1 = 10, E1 = 7 and C1 = 3 - 1 = 2.
    for (let i = 0; i < TRIALS; i++) problem.evaluate([i / 1000, 3])
  })
}

export async function run(): Promise<Figure[]> {
  return [
    {
      name: 'a linear model of 100 cells and 50 constraints',
      value: linearTime(),
      unit: 'ms',
      wanted: 'under 1000',
    },
    { name: '50,000 trials of a small model', value: trialsTime(), unit: 'ms', wanted: 'under 2000' },
  ]
}
