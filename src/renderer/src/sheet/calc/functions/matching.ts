// Matching: where in a list a value stands, exactly or nearly, from either end.

import type { CellValue } from '../../model/records'
import { kindOf, type List } from '../lists'
import { compare, hasWildcard, wildcard } from '../values'

/** How many of the places, whose values rise, hold less than the value, or as much. */
function countBelow(list: List, places: readonly number[], value: CellValue, withEqual: boolean): number {
  let low = 0
  let high = places.length
  while (low < high) {
    const middle = (low + high) >> 1
    const order = compare(list.values[places[middle]], value)
    if (order < 0 || (withEqual && order === 0)) low = middle + 1
    else high = middle
  }
  return low
}

export function matchWildcard(list: List, pattern: string, isFromEnd = false): number {
  const matches = wildcard(pattern)
  const test = (value: CellValue) => typeof value === 'string' && matches(value)
  return isFromEnd ? list.values.findLastIndex(test) : list.values.findIndex(test)
}

/** The first place of the value; texts may be patterns. -1 for none. */
export function matchExactly(list: List, value: CellValue): number {
  if (typeof value === 'string' && hasWildcard(value)) return matchWildcard(list, value)
  return list.placesOf(value ?? 0)[0] ?? -1
}

/**
 * In a rising list the last value that is not above the one looked for. In a list without order the answer is what
 * halving meets, as in every program that files come from.
 */
export function matchRising(list: List, value: CellValue): number {
  const wanted = value ?? 0
  const places = list.placesOfKind(kindOf(wanted))
  let low = 0
  let high = places.length - 1
  while (low <= high) {
    let middle = (low + high) >> 1
    const order = compare(list.values[places[middle]], wanted)
    if (order === 0) {
      while (middle + 1 < places.length && compare(list.values[places[middle + 1]], wanted) === 0) middle++
      return places[middle]
    }
    if (order < 0) low = middle + 1
    else high = middle - 1
  }
  return places[high] ?? -1
}

/** In a falling list the last value before it goes below the one looked for. */
export function matchFalling(list: List, value: CellValue): number {
  let last = -1
  for (const i of list.placesOfKind(kindOf(value ?? 0))) {
    const order = compare(list.values[i], value ?? 0)
    if (order === 0) return i
    if (order < 0) break
    last = i
  }
  return last
}

/**
 * XMATCH and XLOOKUP: `mode` 0 exactly, -1 or the next smaller, 1 or the next larger, 2 by a pattern;
 * `search` -1 begins at the end. An empty cell equals 0, the empty text and FALSE where `isLoose`.
 */
export function matchAnywhere(
  list: List,
  value: CellValue,
  mode: number,
  search: number,
  isLoose: boolean,
): number {
  const isFromEnd = search === -1
  if (mode === 2 && typeof value === 'string' && Math.abs(search) !== 2 && hasWildcard(value))
    return matchWildcard(list, value, isFromEnd)
  const exact = equalPlaces(list, value, isLoose)
  if (exact.length)
    return isFromEnd
      ? Math.max(...exact.map(places => places.at(-1)!))
      : Math.min(...exact.map(places => places[0]))
  if (mode !== -1 && mode !== 1) return -1
  if (isLoose && Math.abs(search) === 2) return matchHalving(list, value, mode, search < 0)
  const places = list.sortedPlaces(kindOf(value ?? 0))
  const at =
    mode === -1 ? countBelow(list, places, value ?? 0, false) - 1 : countBelow(list, places, value ?? 0, true)
  if (!(at in places)) return -1
  // Of equal ones the first that the search meets.
  const same = list.placesOf(list.values[places[at]])
  return isFromEnd ? same.at(-1)! : same[0]
}

/** The neighbour that halving comes to in a list which is said to be sorted. */
function matchHalving({ values }: List, value: CellValue, mode: number, isFalling: boolean): number {
  let low = 0
  let high = values.length - 1
  while (low <= high) {
    const middle = (low + high) >> 1
    const isBefore = isFalling ? compare(values[middle], value) > 0 : compare(values[middle], value) < 0
    if (isBefore) low = middle + 1
    else high = middle - 1
  }
  const at = (mode === 1) === isFalling ? low - 1 : low
  return at in values ? at : -1
}

function equalPlaces(list: List, value: CellValue, isLoose: boolean): (readonly number[])[] {
  const equals: CellValue[] = [value]
  if (isLoose && value === null) equals.push(0, '', false)
  if (isLoose && (value === 0 || value === '' || value === false)) equals.push(null)
  return equals.map(each => list.placesOf(each)).filter(places => places.length)
}
