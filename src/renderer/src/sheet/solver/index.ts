// Solver: values of changing cells that make an objective best while conditions hold.

export type { SolverCondition, SolverJob } from './problem'
export { type SolverResult, solve } from './solve'
