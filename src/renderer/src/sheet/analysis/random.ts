// Tools that draw numbers: from a distribution, or from a list.

import { ERR } from '../calc'
import { isNumber, numbersOf, type Values } from './columns'
import type { ToolTable } from './table'

const DRAWS = {
  uniform: (from: number, to: number) => from + Math.random() * (to - from),
  // Box and Muller's transform
  normal: (mean: number, deviation: number) =>
    mean + deviation * Math.sqrt(-2 * Math.log(1 - Math.random())) * Math.cos(2 * Math.PI * Math.random()),
}

export function randomNumbers(
  rows: number,
  cols: number,
  kind: keyof typeof DRAWS,
  a: number,
  b: number,
): ToolTable {
  const draw = () => {
    const number = DRAWS[kind](a, b)
    return Number.isFinite(number) ? number : ERR.num.message
  }
  return Array.from({ length: rows }, () => Array.from({ length: cols }, draw))
}

/** Every n-th cell, empty where its value is missing, or n numbers drawn with replacement. */
export function sampling(values: Values, kind: 'periodic' | 'random', n: number): ToolTable {
  if (kind === 'periodic')
    return values.flatMap((value, i) => ((i + 1) % n ? [] : [[isNumber(value) ? value : null]]))
  const numbers = numbersOf(values)
  if (!numbers.length) return []
  return Array.from({ length: n }, () => [numbers[Math.floor(Math.random() * numbers.length)]])
}
