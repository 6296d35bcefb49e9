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
  private order: 'up' | 'down' | 'none' | null = null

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

  /** Whether the values of each kind stand in order, so that halving finds what a walk would find. */
  get sorted(): 'up' | 'down' | 'none' {
    if (this.order) return this.order
    let isUp = true
    let isDown = true
    let last: CellValue = null
    for (const value of this.values) {
      if (value === null || typeof value === 'object') continue
      if (last !== null) {
        const order = compare(last, value)
        if (order > 0) isUp = false
        if (order < 0) isDown = false
        if (!isUp && !isDown) break
      }
      last = value
    }
    this.order = isUp ? 'up' : isDown ? 'down' : 'none'
    return this.order
  }
}

const NOWHERE: readonly number[] = []
