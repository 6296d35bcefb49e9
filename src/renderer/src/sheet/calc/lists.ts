// Lists: the values of a range in one line, with an index that answers thousands of lookups from one look at them.

import type { CellValue } from '../model/records'
import { compare, type Rows } from './values'

/** The same for values that a lookup takes as equal: texts go without regard to case. */
export function matchKey(value: CellValue): CellValue {
  return typeof value === 'string' ? value.toLowerCase() : value
}

export class List {
  /** Row by row. What lies past a sheet's used part is missing, and blank. */
  readonly values: CellValue[]
  readonly height: number
  readonly width: number
  /** How many columns `values` holds of each row. */
  readonly stored: number
  private places: Map<CellValue, number[]> | null = null
  private asNumbers: Float64Array | null = null
  private readonly kinds = new Map<string, number[]>()
  private readonly sorted = new Map<string, number[]>()

  constructor(rows: Rows, height = rows.length, width = rows[0]?.length ?? 0) {
    this.values = rows.length === 1 ? rows[0] : rows.flat()
    this.height = height
    this.width = width
    this.stored = rows[0]?.length ?? 0
  }

  /** One row or one column. */
  get isLine(): boolean {
    return this.height === 1 || this.width === 1
  }

  get length(): number {
    return this.height * this.width
  }

  /** The values that are numbers, and in the place of all others what is none. */
  get numbers(): Float64Array {
    this.asNumbers ??= Float64Array.from(this.values, value =>
      typeof value === 'number' ? value : Number.NaN,
    )
    return this.asNumbers
  }

  /** The places of a value, ascending; texts are compared without regard to case. */
  placesOf(value: CellValue): readonly number[] {
    if (!this.places) {
      this.places = new Map()
      for (let i = 0; i < this.values.length; i++) {
        const key = matchKey(this.values[i])
        const places = this.places.get(key)
        if (places) places.push(i)
        else this.places.set(key, [i])
      }
    }
    return this.places.get(matchKey(value)) ?? NOWHERE
  }

  /** The places of the values of one kind in the order of the list: where halving looks in a sorted list. */
  placesOfKind(kind: string): readonly number[] {
    let places = this.kinds.get(kind)
    if (!places) {
      places = []
      for (let i = 0; i < this.values.length; i++) if (kindOf(this.values[i]) === kind) places.push(i)
      this.kinds.set(kind, places)
    }
    return places
  }

  /** The same places by their values, smallest first, equal ones by their place. */
  sortedPlaces(kind: string): readonly number[] {
    let places = this.sorted.get(kind)
    if (!places) {
      const { values } = this
      places = [...this.placesOfKind(kind)].sort((a, b) => compare(values[a], values[b]) || a - b)
      this.sorted.set(kind, places)
    }
    return places
  }
}

export const kindOf = (value: CellValue): string => (value === null ? 'blank' : typeof value)

const NOWHERE: readonly number[] = []
