// Tools that smooth a series.

import { NOT_AVAILABLE, rounded, type ToolTable } from './table'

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
