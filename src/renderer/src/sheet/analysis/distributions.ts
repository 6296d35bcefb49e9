// Probabilities and critical values, from the functions that formulas use, as cells of a table.

import { ERR, isError, libraryFunction } from '../calc'
import { rounded } from './table'

type Distribution =
  'T.DIST.2T' | 'T.DIST.RT' | 'T.INV.2T' | 'F.DIST.RT' | 'F.INV.RT' | 'NORM.S.DIST' | 'NORM.S.INV'

/** NaN for arguments that the function refuses. */
export function distribution(name: Distribution, ...args: (number | boolean)[]): number {
  if (args.some(arg => typeof arg === 'number' && !Number.isFinite(arg))) return Number.NaN
  const value = libraryFunction(name)!(...args)
  return isError(value) ? Number.NaN : Number(value)
}

/** A figure that rests on a distribution: where there is none, an argument was out of its bounds. */
export const figure = (value: number): number | string =>
  Number.isFinite(value) ? rounded(value) : ERR.num.message

/** How many standard errors the confidence interval of that level, in percent, reaches to each side. */
export const criticalT = (level: number, df: number): number => distribution('T.INV.2T', 1 - level / 100, df)
