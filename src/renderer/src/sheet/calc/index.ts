// The formula engine, as the rest of the spreadsheet uses it.

export { AreaIndex } from './areas'
export { overrideKey } from './assumptions'
export { Calc, type EvalPosition, type SpillBlock } from './calc'
export { atEachStep, type ForecastFit, fit, interval, paceOf, predict, series } from './forecast'
export { type FormulaNode, parseFormula } from './formula'
export { FUNCTION_CATEGORIES, FUNCTION_INFO } from './functionInfo'
export { FUNCTION_NAMES } from './functionNames'
export { libraryFunction } from './functions'
export { ascending, sum } from './functions/numbers'
export { regress } from './functions/regression'
export { POINTING, resultFormatOf } from './resultFormat'
export {
  ERR,
  isError,
  Lambda,
  Ref,
  type Rows,
  toBool,
  toNumber,
  toText,
  type Value,
} from './values'
