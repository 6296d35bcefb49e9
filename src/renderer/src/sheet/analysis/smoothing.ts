// Tools that smooth a series. Each value's result stands in its row, also that of a missing one.

import { isNumber, type Values } from './columns'
import { NOT_AVAILABLE, rounded, type ToolTable } from './table'

/** Of the last `interval` cells. Missing values among them do not count. */
export function movingAverage(values: Values, interval: number): ToolTable {
  // A window is the end of one block of `interval` values and the start of the next. Nothing is subtracted, so a
  // large value leaves no trace in the windows after it, and a long interval costs no more than a short one.
  const numbers = values.map(value => (isNumber(value) ? value : 0))
  const tails = [...numbers]
  for (let i = numbers.length - 2; i >= 0; i--) if ((i + 1) % interval) tails[i] += tails[i + 1]
  let [head, count] = [0, 0]
  return numbers.map((number, i) => {
    head = i % interval ? head + number : number
    count += Number(isNumber(values[i])) - Number(i >= interval && isNumber(values[i - interval]))
    if (i + 1 < interval) return [NOT_AVAILABLE]
    const tail = (i + 1) % interval ? tails[i + 1 - interval] : 0
    return [rounded((tail + head) / count)]
  })
}

/** Each row holds what the values above it foretell. A missing value changes no forecast. */
export function exponentialSmoothing(values: Values, damping: number): ToolTable {
  let forecast: number | null = null
  return values.map(value => {
    const row = [forecast === null ? NOT_AVAILABLE : rounded(forecast)]
    if (isNumber(value)) forecast = forecast === null ? value : (1 - damping) * value + damping * forecast
    return row
  })
}
