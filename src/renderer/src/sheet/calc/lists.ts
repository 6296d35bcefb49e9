// Lists: the values of a range in one line, with an index that answers thousands of lookups from one look at them.

import type { CellValue } from '../model/records'
import { textKey } from '../model/text/sameText'
import { spend } from './effort'
import { compare, isOpen, nearlyEqual, type Rows } from './values'

/** The same for values that a lookup takes as equal. */
function matchKey(value: CellValue): CellValue {
  return typeof value === 'string' ? textKey(value) : value
}

/** The number without its last nine bits: nearly equal numbers come to the same, or to two that lie side by side. */
function coarse(number: number): number {
  const spread = number * 513
  return Number.isFinite(spread) ? spread - (spread - number) : number
}
const NEAR = 2 ** -47

export class List {
  /** Row by row. What lies past a sheet's used part is missing, and blank. */
  readonly values: CellValue[]
  readonly height: number
  readonly width: number
  /** How many columns `values` holds of each row. */
  readonly stored: number
  /** Worked out from whole columns or rows, so its size is only that of their used part. */
  readonly isOpen: boolean
  private places: Map<CellValue, number[]> | null = null
  /** The numbers among the keys of `places` that are not coarse themselves, by their coarse forms. */
  private readonly fine = new Map<number, number[]>()
  private asNumbers: Float64Array | null = null
  private readonly kinds = new Map<string, number[]>()
  /** The keys of all texts, one after another, and where each value's begins. */
  private texts: { joined: string; starts: Uint32Array } | null = null
  private wasSearched = false
  private readonly sorted = new Map<string, number[]>()
  /** How many of its values have changed. */
  version = 0

  constructor(rows: Rows, size?: { height: number; width: number }) {
    this.values = rows.length === 1 ? rows[0] : rows.flat()
    this.stored = rows[0]?.length ?? 0
    this.height = size?.height ?? rows.length
    this.width = size?.width ?? this.stored
    this.isOpen = !size && isOpen(rows)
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
    const { values, asNumbers } = this
    if (asNumbers?.length === values.length) return asNumbers
    const numbers = new Float64Array(values.length)
    if (asNumbers) numbers.set(asNumbers)
    for (let i = asNumbers?.length ?? 0; i < values.length; i++) numbers[i] = numberOf(values[i])
    this.asNumbers = numbers
    return numbers
  }

  /** The places of what "=" takes as equal to a value, ascending. */
  placesOf(value: CellValue): readonly number[] {
    if (!this.places) {
      this.places = new Map()
      for (let i = 0; i < this.values.length; i++) this.placesFor(this.values[i]).push(i)
    }
    const { places } = this
    if (typeof value !== 'number') return places.get(matchKey(value)) ?? NOWHERE
    const found: number[][] = []
    for (const near of new Set([coarse(value * (1 - NEAR)), coarse(value * (1 + NEAR))])) {
      for (const number of [near, ...(this.fine.get(near) ?? [])]) {
        if (nearlyEqual(number, value) && places.has(number)) found.push(places.get(number)!)
      }
    }
    return found.length > 1 ? together(found) : (found[0] ?? NOWHERE)
  }

  private placesFor(value: CellValue): number[] {
    const key = matchKey(value)
    const known = this.places!.get(key)
    if (known) return known
    const places: number[] = []
    this.places!.set(key, places)
    if (typeof key === 'number' && coarse(key) !== key) {
      const others = this.fine.get(coarse(key))
      if (others) others.push(key)
      else this.fine.set(coarse(key), [key])
    }
    return places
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

  /** The places of the texts that may hold a part of a pattern. */
  placesWith(part: string): readonly number[] {
    // Only a second search shows that there are more to come.
    if (!part || !this.wasSearched) {
      this.wasSearched = true
      return this.placesOfKind('string')
    }
    this.texts ??= joinTexts(this.values)
    const { joined, starts } = this.texts
    spend(starts.length)
    const places: number[] = []
    let i = 0
    for (let at = joined.indexOf(part); at >= 0; at = joined.indexOf(part, starts[i])) {
      while (starts[i + 1] <= at) i++
      places.push(i++)
    }
    return places
  }

  /** The same places by their values, smallest first, equal ones by their place. */
  sortedPlaces(kind: string): readonly number[] {
    let places = this.sorted.get(kind)
    if (!places) {
      places = [...this.placesOfKind(kind)].sort(this.byValue)
      this.sorted.set(kind, places)
    }
    return places
  }

  private readonly byValue = (a: number, b: number) => compare(this.values[a], this.values[b]) || a - b

  /** Changes one value, in all that was found out so far too. A place past the end lengthens the list. */
  set(i: number, value: CellValue): void {
    const { values } = this
    while (values.length <= i) {
      values.push(null)
      for (const [places, order] of this.listsOf(null)) insert(places, values.length - 1, order)
    }
    if (values[i] === value) return
    this.version++
    this.texts = null
    this.wasSearched = false
    for (const [places, order] of this.listsOf(values[i])) places.splice(placeIn(places, i, order), 1)
    values[i] = value
    for (const [places, order] of this.listsOf(value)) insert(places, i, order)
    if (this.asNumbers && i < this.asNumbers.length) this.asNumbers[i] = numberOf(value)
  }

  /** The lists of places that such a value stands in, each with its order. */
  private *listsOf(value: CellValue): Generator<[number[], Order]> {
    const kind = kindOf(value)
    if (this.places) yield [this.placesFor(value), byPlace]
    if (this.kinds.has(kind)) yield [this.kinds.get(kind)!, byPlace]
    if (this.sorted.has(kind)) yield [this.sorted.get(kind)!, this.byValue]
  }
}

function joinTexts(values: readonly CellValue[]): { joined: string; starts: Uint32Array } {
  const starts = new Uint32Array(values.length + 1)
  const texts = values.map((value, i) => {
    const text = typeof value === 'string' ? textKey(value) : ''
    starts[i + 1] = starts[i] + text.length + 1
    return text
  })
  return { joined: texts.join('\0'), starts }
}

export const kindOf = (value: CellValue): string => (value === null ? 'blank' : typeof value)
const numberOf = (value: CellValue) => (typeof value === 'number' ? value : Number.NaN)

const NOWHERE: readonly number[] = []

type Order = (a: number, b: number) => number
const byPlace: Order = (a, b) => a - b

/** The places of several values as one ascending list. */
export function together(lists: readonly (readonly number[])[]): readonly number[] {
  const filled = lists.filter(places => places.length)
  return filled.length > 1 ? filled.flat().sort(byPlace) : (filled[0] ?? NOWHERE)
}

function placeIn(places: readonly number[], i: number, order: Order): number {
  let low = 0
  let high = places.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (order(places[middle], i) < 0) low = middle + 1
    else high = middle
  }
  return low
}

function insert(places: number[], i: number, order: Order): void {
  places.splice(placeIn(places, i, order), 0, i)
}
