// Tools that smooth a series.

import { numbersOf, type Values } from './columns'
import { NOT_AVAILABLE, rounded, type ToolTable } from './table'

/** Each number's result in the row of that number. The rows of missing values stay empty. */
export function besideValues(column: Values, smooth: (values: readonly number[]) => ToolTable): ToolTable {
  const results = smooth(numbersOf(column)).values()
  const last = column.findLastIndex(value => typeof value === 'number')
  return column.slice(0, last + 1).map(value => (typeof value === 'number' ? results.next().value! : [null]))
}

export function movingAverage(values: readonly number[], interval: number): ToolTable {
  // A window is the end of one block of `interval` values and the start of the next. Nothing is subtracted, so a
  // large value leaves no trace in the windows after it, and a long interval costs no more than a short one.
  const tails = [...values]
  for (let i = values.length - 2; i >= 0; i--) if ((i + 1) % interval) tails[i] += tails[i + 1]
  let head = 0
  return values.map((value, i) => {
    head = i % interval ? head + value : value
    if (i + 1 < interval) return [NOT_AVAILABLE]
    const tail = (i + 1) % interval ? tails[i + 1 - interval] : 0
    return [rounded((tail + head) / interval)]
  })
}

/** Each row holds what the values above it foretell. */
export function exponentialSmoothing(values: readonly number[], damping: number): ToolTable {
  let forecast = values[0]
  return values.map((value, i) => {
    if (!i) return [NOT_AVAILABLE]
    const row = [rounded(forecast)]
    forecast = (1 - damping) * value + damping * forecast
    return row
  })
}
