// Solving a job: by its linear model where the workbook follows one, otherwise by the penalty search.

import type { Calc } from '../calc'
import type { CellPosition } from '../model/records'
import type { Steps } from '../model/slices'
import type { Sheet } from '../model/workbook'
import { branchAndBound } from './branching'
import { holdsAt, holdsFarOut, linearModel } from './linearModel'
import { type Problem, problemOf, type SolverJob, unitOf } from './problem'
import { penaltyOf, penaltySearch } from './search'

export interface SolverResult {
  ok: boolean
  /** In Arabic. */
  message: string
  /** The sheet of the changing cells. */
  sheet: Sheet
  /** Row by row; empty when there are no values to show. */
  cells: CellPosition[]
  values: number[]
  /** At `values`; NaN when its cell holds no number there. */
  objective: number
}

const SOLVED = 'وجد Solver حلًا. تم استيفاء كل الشروط.'
const BEST_SO_FAR = 'توقف Solver قبل أن يجرّب كل الاحتمالات. هذا الحل يحقق كل الشروط، وقد يوجد أفضل منه.'
const GAVE_UP = 'توقف Solver قبل أن يجرّب كل الاحتمالات، ولم يجد حلًا يحقق كل الشروط.'
const MISSED = 'لم يصل Solver إلى القيمة المطلوبة.'
const FAILURES = {
  infeasible: 'لم يجد Solver حلًا يحقق كل الشروط.',
  unbounded: 'الهدف لا يتوقف عن التحسن: أضف شروطًا تحدّه.',
}
/** A search that carries a cell beyond this has met no limit. */
const RUNAWAY = 1e30

const rounded = (values: readonly number[]) => values.map(value => Number(value.toPrecision(12)))

const failure = (sheet: Sheet, message: string): SolverResult => ({
  ok: false,
  message,
  sheet,
  cells: [],
  values: [],
  objective: 0,
})

function resultAt({ sheet, cells, evaluate }: Problem, values: number[], message: string): SolverResult {
  const ok = message === SOLVED || message === BEST_SO_FAR
  return { ok, message, sheet, cells, values, objective: evaluate(values).objective }
}

/** Null when the workbook turns out not to follow a linear model. */
function* solveAsLinear(problem: Problem): Steps<SolverResult | null> {
  const model = problem.goal === 'value' ? null : yield* linearModel(problem)
  if (!model) return null
  const { best, isCut } = yield* branchAndBound(problem, model)
  if (typeof best === 'string') {
    const message = isCut && best === 'infeasible' ? GAVE_UP : FAILURES[best]
    return holdsFarOut(problem, model) ? failure(problem.sheet, message) : null
  }
  const values = rounded(best)
  return holdsAt(problem, model, values) ? resultAt(problem, values, isCut ? BEST_SO_FAR : SOLVED) : null
}

function* solveBySearch(problem: Problem): Steps<SolverResult> {
  const values = yield* penaltySearch(problem)
  const trial = problem.evaluate(values)
  const { goal, target } = problem
  if (goal !== 'value' && values.some(value => Math.abs(value) > RUNAWAY))
    return failure(problem.sheet, FAILURES.unbounded)
  if (penaltyOf(problem, trial) > 1e-6) return resultAt(problem, values, FAILURES.infeasible)
  const isNear = Math.abs(trial.objective - target) <= 1e-4 * (unitOf(target) + Math.abs(target))
  if (goal === 'value' && !isNear) return resultAt(problem, values, MISSED)
  if (Number.isNaN(trial.objective)) return resultAt(problem, values, FAILURES.infeasible)
  return resultAt(problem, values, SOLVED)
}

/** Writes nothing. References without a sheet's name lie on `here`. */
export function* solve(calc: Calc, here: Sheet, job: SolverJob): Steps<SolverResult> {
  const problem = problemOf(calc, here, job)
  if (typeof problem === 'string') return failure(here, problem)
  return (yield* solveAsLinear(problem)) ?? (yield* solveBySearch(problem))
}
