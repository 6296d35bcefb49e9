// The linear model of a problem, measured by trials, and the tests of whether the workbook follows it.

import type { Steps } from '../model/slices'
import type { Problem, Trial } from './problem'

export interface LinearForm {
  /** Its value where every changing cell is 0. */
  base: number
  coefficients: number[]
}

/** The objective, then the sides of the comparisons. */
export type LinearModel = LinearForm[]

const valuesOf = ({ objective, sides }: Trial) => [objective, ...sides]

/** Whether the workbook gives at this point what the model says. Errors and texts never do. */
export function holdsAt(problem: Problem, model: LinearModel, point: readonly number[]): boolean {
  return valuesOf(problem.evaluate(point)).every((value, at) => {
    const { base, coefficients } = model[at]
    let [expected, size] = [base, Math.abs(base)]
    coefficients.forEach((coefficient, i) => {
      expected += coefficient * point[i]
      // A coefficient is a difference from the base, and carries the rounding of that.
      size += Math.abs(point[i]) * (Math.abs(coefficient) + 1e-6 * Math.abs(base))
    })
    return Math.abs(value - expected) < 1e-6 + 1e-9 * size
  })
}

const probe = ({ cells }: Problem, scale: number) => cells.map((_, i) => (1.37 + 0.73 * i) * scale)

/** Null when the problem is seen not to be linear. One with IF or MAX may still bend where no trial went. */
export function* linearModel(problem: Problem): Steps<LinearModel | null> {
  const origin = problem.cells.map(() => 0)
  const model: LinearModel = valuesOf(problem.evaluate(origin)).map(base => ({ base, coefficients: [] }))
  for (let i = 0; i < origin.length; i++) {
    valuesOf(problem.evaluate(origin.with(i, 1))).forEach((value, at) => {
      model[at].coefficients.push(value - model[at].base)
    })
    yield
  }
  return holdsAt(problem, model, probe(problem, 1)) ? model : null
}

/** For a model without an answer, which gives no point at which to test it. */
export function holdsFarOut(problem: Problem, model: LinearModel): boolean {
  const scales = problem.nonNegative ? [1e3, 1e9] : [1e3, 1e9, -1e3, -1e9]
  return scales.every(scale => holdsAt(problem, model, probe(problem, scale)))
}
