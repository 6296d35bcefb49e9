// Formula auditing: what formulas read, where they go round in circles or fail, and how they are worked out.

export { circleSteps, circularCells } from './circles'
export { errorCells } from './errors'
export { type EvalStep, evaluateSteps } from './evaluation'
export { dependentsOf, type Precedent, placeKey, precedentsOf, type SheetCell } from './readers'
