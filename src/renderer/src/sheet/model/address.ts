// Addresses: cell keys, column letters and ranges, as keys of the stored maps and as A1 text.

import { type CellKey, type CellRange, MAX_COLS, MAX_ROWS } from './records'

export function key(r: number, c: number): CellKey {
  return `${r},${c}`
}

/** Asked for every cell of a long list, so it makes no text of either number. */
export function unkey(k: CellKey): [number, number] {
  let [r, n] = [0, 0]
  for (let i = 0; i < k.length; i++) {
    const digit = k.charCodeAt(i) - 48
    if (digit >= 0 && digit <= 9) n = 10 * n + digit
    else {
      r = n
      n = 0
    }
  }
  return [r, n]
}

/** By row and then by column. */
export function byPlace(keys: Iterable<CellKey>): CellKey[] {
  return Array.from(keys, k => [k, ...unkey(k)] as const)
    .sort((a, b) => a[1] - b[1] || a[2] - b[2])
    .map(([k]) => k)
}

/** To sort ranges by their first row and then by their first column. */
export const inReadingOrder = (a: CellRange, b: CellRange): number => a.top - b.top || a.left - b.left

/** Column letters in bijective base 26: 0 is A, 26 is AA. */
export function colName(c: number): string {
  let name = ''
  for (let n = c + 1; n > 0; n = Math.floor((n - 1) / 26)) {
    name = String.fromCharCode(65 + ((n - 1) % 26)) + name
  }
  return name
}

/** Takes letters only, in any case. */
export function colIndex(letters: string): number {
  let n = 0
  for (const letter of letters.toUpperCase()) n = n * 26 + letter.charCodeAt(0) - 64
  return n - 1
}

export function cellName(r: number, c: number): string {
  return colName(c) + (r + 1)
}

export function rangeName(range: CellRange): string {
  const { top, left, bottom, right } = range
  if (top === bottom && left === right) return cellName(top, left)
  if (top === 0 && bottom === MAX_ROWS - 1) return `${colName(left)}:${colName(right)}`
  if (left === 0 && right === MAX_COLS - 1) return `${top + 1}:${bottom + 1}`
  return `${cellName(top, left)}:${cellName(bottom, right)}`
}

/** A cell, two corners, whole columns or whole rows; null for any other text, sheet names included. */
export function parseRange(text: string): CellRange | null {
  const plain = text.trim().toUpperCase().replaceAll('$', '')
  const cells = /^([A-Z]{1,3})(\d{1,7})(?::([A-Z]{1,3})(\d{1,7}))?$/.exec(plain)
  if (cells) {
    const [, left, top, right = left, bottom = top] = cells
    return normalize({
      top: Number(top) - 1,
      left: colIndex(left),
      bottom: Number(bottom) - 1,
      right: colIndex(right),
    })
  }
  const cols = /^([A-Z]{1,3}):([A-Z]{1,3})$/.exec(plain)
  if (cols) {
    return normalize({ top: 0, left: colIndex(cols[1]), bottom: MAX_ROWS - 1, right: colIndex(cols[2]) })
  }
  const rows = /^(\d{1,7}):(\d{1,7})$/.exec(plain)
  if (rows) {
    return normalize({ top: Number(rows[1]) - 1, left: 0, bottom: Number(rows[2]) - 1, right: MAX_COLS - 1 })
  }
  return null
}

/** Corners in order and within the sheet; a range outside it comes out with its end before its start. */
export function normalize(range: CellRange): CellRange {
  return {
    top: Math.max(0, Math.min(range.top, range.bottom)),
    left: Math.max(0, Math.min(range.left, range.right)),
    bottom: Math.min(MAX_ROWS - 1, Math.max(range.top, range.bottom)),
    right: Math.min(MAX_COLS - 1, Math.max(range.left, range.right)),
  }
}

export function inRange(range: CellRange, r: number, c: number): boolean {
  return r >= range.top && r <= range.bottom && c >= range.left && c <= range.right
}

/** Whether the second range lies in the first one whole. */
export const holds = (range: CellRange, { top, left, bottom, right }: CellRange): boolean =>
  inRange(range, top, left) && inRange(range, bottom, right)

export function cellCount({ top, left, bottom, right }: CellRange): number {
  return (bottom - top + 1) * (right - left + 1)
}

export function sameRange(a: CellRange, b: CellRange): boolean {
  return a.top === b.top && a.left === b.left && a.bottom === b.bottom && a.right === b.right
}

/** The smallest range that holds both. */
export function union(a: CellRange, b: CellRange): CellRange {
  return {
    top: Math.min(a.top, b.top),
    left: Math.min(a.left, b.left),
    bottom: Math.max(a.bottom, b.bottom),
    right: Math.max(a.right, b.right),
  }
}

export function overlaps(a: CellRange, b: CellRange): boolean {
  return a.top <= b.bottom && b.top <= a.bottom && a.left <= b.right && b.left <= a.right
}

/** Whether two ranges make up one without a gap. */
export function joins(a: CellRange, b: CellRange): boolean {
  const isColumn = a.left === b.left && a.right === b.right
  const isRow = a.top === b.top && a.bottom === b.bottom
  const grown = { top: a.top - 1, left: a.left - 1, bottom: a.bottom + 1, right: a.right + 1 }
  return (isColumn || isRow) && overlaps(grown, b)
}

/** A range with a sheet name in front, as it stands in charts, pivots and criteria. */
export interface QualifiedRange {
  /** Null when no sheet is named. */
  sheet: string | null
  range: string
}

/** Splits at the last "!" and takes the name out of its quotes. */
export function splitReference(text: string): QualifiedRange {
  const mark = text.lastIndexOf('!')
  if (mark < 0) return { sheet: null, range: text }
  const name = text.slice(0, mark).trim()
  const bare = name.length > 1 && name.startsWith("'") && name.endsWith("'") ? name.slice(1, -1) : name
  return { sheet: bare.replaceAll("''", "'"), range: text.slice(mark + 1) }
}

/** The references of a text that names several areas; the text itself when it does not. */
export function splitAreas(text: string): string[] {
  const parts = text.match(/(?:'(?:[^']|'')*'|[^,،'])+/g) ?? []
  const isList = parts.length > 1 && parts.every(part => parseRange(splitReference(part).range))
  return isList ? parts.map(part => part.trim()) : [text]
}

/** A sheet's name as the start of a reference, always in quotes. */
export function quoted(name: string): string {
  return `'${name.replaceAll("'", "''")}'!`
}

/** The absolute reference of a cell. */
export function cellRef(r: number, c: number): string {
  return `$${colName(c)}$${r + 1}`
}

/** What a defined name refers to: "='Sheet 1'!$B$2:$D$9". */
export function absRef(sheetName: string, { top, left, bottom, right }: CellRange): string {
  const corners = new Set([cellRef(top, left), cellRef(bottom, right)])
  return `=${quoted(sheetName)}${[...corners].join(':')}`
}
