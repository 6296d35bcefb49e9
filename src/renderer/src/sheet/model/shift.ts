// Shifts: where rows and columns go when others are inserted or deleted, and what stands in them.

import type * as Y from 'yjs'
import { key, unkey } from './address'
import { sameValue } from './plain'
import { type CellKey, type CellRange, MAX_COLS, MAX_ROWS, type MergeSpan } from './records'

export type Axis = 'rows' | 'cols'

/** `count` rows or columns inserted (above 0) or deleted (below 0) at index `at`. */
export interface Shift {
  axis: Axis
  at: number
  count: number
  /**
   * Where they do not stand together: each one's index while it is there, so after it was inserted or before it is
   * deleted. Ascending, from `at` on.
   */
  lines?: readonly number[]
  /**
   * The deletion that took them, and their numbers in it; one number is that of the first, and the others follow. They keep
   * these names while they are gone, and come in again with them.
   */
  deletion?: string
  nth?: number | readonly number[]
  /** By other deletions that took what stood right behind some of them: for each one, the first number of those that did. */
  ahead?: Readonly<Record<string, readonly number[]>>
  /** Deletions of which those who put these in had not heard: to them, what went with these stood there. */
  unheard?: readonly string[]
  /** All numbers of such a deletion in the order of their rows, where a sort has changed that. */
  sorted?: Readonly<Record<string, readonly number[]>>
  /**
   * Rows of a list that was sorted: these are their places in its columns. What is beside the list was not sorted, and comes or
   * goes in other rows (`together/besideLists.ts`).
   */
  beside?: { left: number; right: number; shift: Shift }
}

/** The shift as it is beside the list that it concerns, or as it is everywhere. */
export function besideOf<S extends Shift>(shift: S): S {
  if (!shift.beside) return shift
  const { beside, at: _at, lines: _lines, nth: _nth, ahead: _ahead, sorted: _sorted, ...rest } = shift
  return { ...rest, ...beside.shift, count: shift.count } as unknown as S
}

/** Whether what is in some columns stands beside a list. */
export const isApart = (list: { left: number; right: number }, left: number, right: number): boolean =>
  right < list.left || left > list.right

/** The same for what is in some columns. */
export const shiftIn = <S extends Shift>(shift: S, left = 0, right = MAX_COLS): S =>
  shift.beside && isApart(shift.beside, left, right) ? besideOf(shift) : shift

/** Separate rows or columns that come (1) or go (-1) at once. */
export function scattered(axis: Axis, lines: readonly number[], sign: 1 | -1): Shift {
  return { axis, at: lines[0] ?? 0, count: sign * lines.length, lines }
}

/** How many of the lines come or go before index i. */
function linesBefore(i: number, { at, count, lines }: Shift): number {
  if (!lines) return count > 0 ? (i < at ? 0 : count) : Math.max(0, Math.min(-count, i - at))
  let low = 0
  let high = lines.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (count > 0 ? lines[middle] - middle <= i : lines[middle] < i) low = middle + 1
    else high = middle
  }
  return low
}

/** Where the line stands afterwards; for a deleted one, the next that is left. It may lie off the sheet. */
export function placeAfter(i: number, shift: Shift): number {
  return i + Math.sign(shift.count) * linesBefore(i, shift)
}

export const limitOf = (axis: Axis) => (axis === 'rows' ? MAX_ROWS : MAX_COLS)

/** Null when the row or column is deleted or pushed off the sheet. */
export function shiftIndex(i: number, shift: Shift): number | null {
  if (i < shift.at) return i
  const place = placeAfter(i, shift)
  return place < limitOf(shift.axis) && place < placeAfter(i + 1, shift) ? place : null
}

/** The span from the first to the last index; null when nothing of it is left. One over the whole axis stays so. */
export function shiftSpan(lo: number, hi: number, shift: Shift): [number, number] | null {
  const last = limitOf(shift.axis) - 1
  if (lo === 0 && hi >= last) return [lo, hi]
  const from = placeAfter(lo, shift)
  const to = shift.count > 0 ? Math.min(last, placeAfter(hi, shift)) : placeAfter(hi + 1, shift) - 1
  return to < from ? null : [from, to]
}

/** With more, lines that come above frozen ones could take the whole window, which then scrolls no more. */
const MOST_FROZEN = 20

/** How many lines are frozen at the start: the same ones, with those that come before and between them. */
export function shiftFrozen(count: number, shift: Shift): number {
  const span = count > 0 ? shiftSpan(0, count - 1, shift) : null
  const next = span ? span[1] + 1 : 0
  return next > Math.max(count, MOST_FROZEN) ? count : next
}

export function shiftRange(range: CellRange, shift: Shift): CellRange | null {
  if (shift.axis === 'rows') {
    const span = shiftSpan(range.top, range.bottom, shiftIn(shift, range.left, range.right))
    return span && { ...range, top: span[0], bottom: span[1] }
  }
  const span = shiftSpan(range.left, range.right, shift)
  return span && { ...range, left: span[0], right: span[1] }
}

/** The key of a cell after the shift, or null when the cell is gone. */
export function shiftKey(k: string, shift: Shift): string | null {
  const [r, c] = unkey(k)
  const line = shift.axis === 'rows' ? r : c
  const i = shiftIndex(line, shiftIn(shift, c, c))
  if (i === null || i === line) return i === null ? null : k
  return shift.axis === 'rows' ? key(i, c) : key(r, i)
}

/** Writes a map anew under moved keys. Entries that stay as they are are not touched. */
export function moveEntries<V>(map: Y.Map<V>, move: (k: string, value: V) => [string, V] | null): void {
  const next = new Map<string, V>()
  const changed: string[] = []
  map.forEach((value, k) => {
    const moved = move(k, value)
    if (moved?.[0] === k && moved[1] === value) return
    changed.push(k)
    if (moved) next.set(moved[0], moved[1])
  })
  for (const k of changed) if (!next.has(k)) map.delete(k)
  for (const [k, value] of next) if (!sameValue(map.get(k), value)) map.set(k, value)
}

/** Where an entry of a sheet's merged areas goes, and what it says then. */
export function shiftMerge(k: CellKey, span: MergeSpan, shift: Shift): [CellKey, MergeSpan] | null {
  const [top, left] = unkey(k)
  const moved = shiftRange({ top, left, ...span }, shift)
  if (!moved || (moved.top === moved.bottom && moved.left === moved.right)) return null
  const { bottom, right } = moved
  return [
    key(moved.top, moved.left),
    bottom === span.bottom && right === span.right ? span : { bottom, right },
  ]
}

/** Where the size of a row or column goes. A sort moves no heights: beside a list, rows have their own. */
export function shiftLine<V>(k: string, props: V, shift: Shift): [string, V] | null {
  const moved = shiftIndex(Number(k), besideOf(shift))
  return moved === null ? null : [String(moved), props]
}

/** Why an insertion was refused. */
export const NO_ROOM = 'ستخرج خلايا غير فارغة عن حدود الورقة. احذفها أو انقلها أولًا؛ لم يتغير شيء.'
