// Summary functions: what is kept of a group's values, and the figure that each function makes of it.

import type { CellError, CellValue } from '../model/records'
import { isError } from '../model/values'

export class PivotAccumulator {
  /** The first value that is an error: no figure but a count is known then. */
  error: CellError | null = null
  /** Values of any kind that are not empty. */
  count = 0
  nums = 0
  sum = 0
  product = 1
  max = Number.NEGATIVE_INFINITY
  min = Number.POSITIVE_INFINITY
  /** Of the distances from the mean: those of the numbers themselves cancel out when they are large and close. */
  squares = 0
  #first = 0
  /** Counted from the first number. */
  #mean = 0

  add(value: CellValue): void {
    if (value === null || value === '') return
    this.count++
    if (isError(value)) this.error ??= value
    if (typeof value !== 'number') return
    if (!this.nums++) this.#first = value
    this.sum += value
    this.product *= value
    if (value > this.max) this.max = value
    if (value < this.min) this.min = value
    const offset = value - this.#first
    const distance = offset - this.#mean
    this.#mean += distance / this.nums
    this.squares += distance * (offset - this.#mean)
  }
}

interface SummaryFunction {
  label: string
  en: string
  /** How many numbers it takes to have a result. */
  least: number
  /** Counts are known whatever fails. */
  counts?: true
  of: (group: PivotAccumulator) => number
}

const sample = ({ squares, nums }: PivotAccumulator) => squares / (nums - 1)
const population = ({ squares, nums }: PivotAccumulator) => squares / nums

export const FN_LABELS: Readonly<Record<string, SummaryFunction>> = {
  sum: { label: 'مجموع', en: 'Sum', least: 0, of: ({ sum }) => sum },
  count: { label: 'عدد', en: 'Count', least: 0, counts: true, of: ({ count }) => count },
  average: { label: 'متوسط', en: 'Average', least: 1, of: ({ sum, nums }) => sum / nums },
  max: { label: 'أكبر قيمة', en: 'Max', least: 1, of: ({ max }) => max },
  min: { label: 'أصغر قيمة', en: 'Min', least: 1, of: ({ min }) => min },
  product: { label: 'حاصل الضرب', en: 'Product', least: 1, of: ({ product }) => product },
  countNums: { label: 'عدد الأرقام', en: 'Count Numbers', least: 0, counts: true, of: ({ nums }) => nums },
  stdev: { label: 'انحراف معياري', en: 'StdDev', least: 2, of: group => Math.sqrt(sample(group)) },
  stdevp: {
    label: 'انحراف معياري للمجتمع',
    en: 'StdDevp',
    least: 1,
    of: group => Math.sqrt(population(group)),
  },
  var: { label: 'تباين', en: 'Var', least: 2, of: sample },
  varp: { label: 'تباين المجتمع', en: 'Varp', least: 1, of: population },
}

/** A number of the output, or the error that it is made of; null leaves its cell empty. */
export type Figure = number | CellError | null

export const finite = (value: unknown): number | null => (Number.isFinite(value) ? (value as number) : null)

export function result(group: PivotAccumulator, fn: string): Figure {
  const { least, counts, of } = FN_LABELS[fn]
  if (group.error && !counts) return group.error
  return group.count && group.nums >= least ? finite(of(group)) : null
}
