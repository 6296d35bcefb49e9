// Moments of lists of numbers. Where one has no value, such as the variance of one number, it is NaN.

import { sum } from '../calc'

type Numbers = readonly number[]

export function mean(numbers: Numbers): number {
  // Equal numbers must have no spread, which the rounding of their sum would give them.
  const isConstant = numbers.length > 0 && numbers.every(number => number === numbers[0])
  return isConstant ? numbers[0] : sum(numbers) / numbers.length
}

/** The sum of the products of the distances from the means, of two lists of one length. */
function products(a: Numbers, b: Numbers): number {
  const [meanA, meanB] = [mean(a), mean(b)]
  return sum(a.map((number, i) => (number - meanA) * (b[i] - meanB)))
}

/** The sum of the squared distances from the mean. */
export const squares = (numbers: Numbers): number => products(numbers, numbers)

/** Of a sample. */
export const variance = (numbers: Numbers): number =>
  numbers.length > 1 ? squares(numbers) / (numbers.length - 1) : Number.NaN

/** Of a population. */
export const covariance = (a: Numbers, b: Numbers): number => products(a, b) / a.length

export const correlation = (a: Numbers, b: Numbers): number =>
  products(a, b) / (Math.sqrt(squares(a)) * Math.sqrt(squares(b)))
