// Matching: where in a list a value stands, exactly or nearly, from either end.

import { plainPart } from '../../model/pattern'
import type { CellValue } from '../../model/records'
import { fail } from '../define'
import { kindOf, type List } from '../lists'
import { compareNear, hasWildcard } from '../values'
import { wildcard } from '../wildcards'

/** How many of the places, whose values rise, hold less than the value, or as much. */
function countBelow(list: List, places: readonly number[], value: CellValue, withEqual: boolean): number {
  let low = 0
  let high = places.length
  while (low < high) {
    const middle = (low + high) >> 1
    const order = compareNear(list.values[places[middle]], value)
    if (order < 0 || (withEqual && order === 0)) low = middle + 1
    else high = middle
  }
  return low
}

function matchWildcard(list: List, pattern: string, isFromEnd = false): number {
  const matches = wildcard(pattern)
  const test = (i: number) => matches(list.values[i] as string)
  const places = list.placesWith(plainPart(pattern))
  return (isFromEnd ? places.findLast(test) : places.find(test)) ?? -1
}

/** The first place of the value; texts may be patterns, and an empty cell finds nothing. -1 for none. */
export function matchExactly(list: List, value: CellValue): number {
  if (typeof value === 'string' && hasWildcard(value)) return matchWildcard(list, value)
  return value === null ? -1 : (list.placesOf(value)[0] ?? -1)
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
    const order = compareNear(list.values[places[middle]], wanted)
    if (order === 0) {
      while (middle + 1 < places.length && compareNear(list.values[places[middle + 1]], wanted) === 0)
        middle++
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
    const order = compareNear(list.values[i], value ?? 0)
    if (order === 0) return i
    if (order < 0) break
    last = i
  }
  return last
}

/**
 * XMATCH and XLOOKUP: `mode` 0 exactly, -1 or the next smaller, 1 or the next larger, 2 by a pattern;
 * `search` -1 begins at the end, and 2 and -2 say that the list is sorted, which counts where `halves`.
 */
export function matchAnywhere(
  list: List,
  value: CellValue,
  mode: number,
  search: number,
  halves: boolean,
): number {
  if (!list.isLine || ![-1, 0, 1, 2].includes(mode) || ![-2, -1, 1, 2].includes(search)) return fail()
  const isFromEnd = search === -1
  if (mode === 2 && typeof value === 'string' && Math.abs(search) !== 2 && hasWildcard(value))
    return matchWildcard(list, value, isFromEnd)
  const exact = value === null ? blankPlace(list, isFromEnd) : list.placesOf(value).at(isFromEnd ? -1 : 0)
  if (exact !== undefined) return exact
  if (mode !== -1 && mode !== 1) return -1
  if (value === null) return matchAnywhere(list, 0, mode, search, halves)
  if (halves && Math.abs(search) === 2) return matchHalving(list, value, mode, search < 0)
  const places = list.sortedPlaces(kindOf(value))
  const at = mode === -1 ? countBelow(list, places, value, false) - 1 : countBelow(list, places, value, true)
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
    const isBefore = isFalling
      ? compareNear(values[middle], value) > 0
      : compareNear(values[middle], value) < 0
    if (isBefore) low = middle + 1
    else high = middle - 1
  }
  const at = (mode === 1) === isFalling ? low - 1 : low
  return at in values ? at : -1
}

/** Whole columns and rows go on blank past what the list holds of them. */
function blankPlace(list: List, isFromEnd: boolean): number | undefined {
  const isCut = list.values.length < list.length
  if (isCut && isFromEnd) return list.length - 1
  return list.placesOf(null).at(isFromEnd ? -1 : 0) ?? (isCut ? list.values.length : undefined)
}
