// Sums by size: what stands beside the numbers above or below a limit, as thousands of SUMIF with ">100" ask of one list.

import type { List } from '../lists'
import { FormulaError } from '../values'
import { RunningSum } from './numbers'

/** Numbers that lie on one side of a limit. */
export interface Size {
  operator: '>' | '<' | '>=' | '<='
  limit: number
}

interface Total {
  sum: number
  count: number
}

/** Lists shorter than this are gone through each time. */
const SHORT = 1000

/** The sums of the first ones, and of the last ones, in the order of their sizes. */
class SizeSums {
  private readonly sizes: Float64Array
  private readonly first = new RunningSum()
  private readonly last = new RunningSum()

  constructor({ numbers: sizes }: List, { numbers }: List) {
    const places = Uint32Array.from(sizes.keys()).filter(
      i => !Number.isNaN(sizes[i]) && !Number.isNaN(numbers[i] ?? Number.NaN),
    )
    places.sort((a, b) => sizes[a] - sizes[b] || a - b)
    this.sizes = Float64Array.from(places, i => sizes[i])
    for (let i = 0; i < places.length; i++) this.first.add(numbers[places[i]])
    for (let i = places.length - 1; i >= 0; i--) this.last.add(numbers[places[i]])
  }

  total({ operator, limit }: Size): Total {
    const { sizes, first, last } = this
    const isLimitBelow = operator === '>' || operator === '<='
    let low = 0
    let high = sizes.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (sizes[middle] < limit || (isLimitBelow && sizes[middle] === limit)) low = middle + 1
      else high = middle
    }
    const isFirst = operator === '<' || operator === '<='
    const count = isFirst ? low : sizes.length - low
    return { count, sum: count ? (isFirst ? first : last).at(count - 1) : 0 }
  }
}

interface Kept {
  values: List
  /** How often both lists had changed. */
  version: number
  /** Null where a value is an error, which the sum may have to tell. */
  sums?: SizeSums | null
}

const kept = new WeakMap<List, Kept>()

/** Null where the values have to be gone through. */
export function totalBySize(list: List, values: List, size: Size | undefined): Total | null {
  const isAlike =
    list.stored === values.stored && list.height === values.height && list.width === values.width
  if (!size || !isAlike || list.values.length < SHORT) return null
  const version = list.version + values.version
  const known = kept.get(list)
  if (known?.values !== values || known.version !== version) {
    // Only a second question shows that there are more to come.
    kept.set(list, { values, version })
    return null
  }
  if (known.sums === undefined) {
    const hasErrors = values.values.some(value => value instanceof FormulaError)
    known.sums = hasErrors ? null : new SizeSums(list, values)
  }
  return known.sums?.total(size) ?? null
}
