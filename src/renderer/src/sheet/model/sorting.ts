// Sorting: the rows of a list put in order, or those that repeat an earlier one removed.

import { compare, toText } from '../calc/values'
import { key } from './address'
import { cellLooks } from './looks'
import type { CellRange, CellRecord, CellValue, Color, Evaluator } from './records'
import { moveFormula } from './references'
import type { CellWrite, Sheet, Workbook } from './workbook'

export interface SortKey {
  /** The sheet's column. */
  col: number
  desc?: boolean
  /** Sorts by colour: cells of this colour first, null standing for none. */
  color?: Color | null
  /** With `color`: the font colour rather than the fill. */
  font?: boolean
}

/** False when the sheet's protection refuses a cell: then nothing is sorted. */
export function sortRange(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  keys: readonly SortKey[],
  header: boolean,
): boolean {
  const top = header ? range.top + 1 : range.top
  const count = range.bottom - top + 1
  if (count <= 0) return true
  const columns = keys.map(sortKey => sortValues(sheet, calc, sortKey, top, count))
  const order = Array.from({ length: count }, (_, i) => i)
  order.sort((a, b) => {
    for (let k = 0; k < keys.length; k++) {
      const decided = byValue(columns[k][a], columns[k][b], keys[k].desc ?? false)
      if (decided) return decided
    }
    return a - b
  })
  return placeRows(book, sheet, { ...range, top }, order)
}

function sortValues(
  sheet: Sheet,
  calc: Evaluator,
  { col, color, font }: SortKey,
  top: number,
  count: number,
) {
  const values: CellValue[] = []
  const look = color === undefined ? null : cellLooks(sheet, calc)
  for (let r = top; r < top + count; r++) {
    if (!look) values.push(calc.value(sheet, r, col))
    else values.push(((font ? look(r, col).color : look(r, col).fill) ?? null) === color ? 0 : 1)
  }
  return values
}

/** Blanks last in both directions; 0 where the values do not decide. */
function byValue(a: CellValue, b: CellValue, desc: boolean): number {
  if (a === null || b === null) return a === b ? 0 : a === null ? 1 : -1
  const order = compare(a, b)
  if (!order || Number.isNaN(order)) return 0
  return desc ? -order : order
}

/** Puts the rows of the range in a new order; formulas move with their row. */
function placeRows(book: Workbook, sheet: Sheet, range: CellRange, order: readonly number[]): boolean {
  // Rows between the first and the last that move are written whole, so that two devices that sort
  // at once end with the order of one of them. What is in order already costs nothing.
  const first = order.findIndex((from, to) => from !== to)
  if (first < 0) return true
  const last = order.findLastIndex((from, to) => from !== to)
  const { left, right } = range
  // A hundred thousand rows pass here: each key is written once and each cell read once.
  const keys: string[][] = []
  const rows: (CellRecord | undefined)[][] = []
  for (let i = first; i <= last; i++) {
    const row = Array.from({ length: right - left + 1 }, (_, c) => key(range.top + i, left + c))
    keys.push(row)
    rows.push(row.map(k => sheet.cells.get(k)))
  }
  const writes: CellWrite[] = []
  keys.forEach((row, i) => {
    const from = order[first + i] - first
    row.forEach((k, c) => {
      const cell = rows[from][c]
      if (cell || rows[i][c]) writes.push({ sheet, k, record: moved(cell, i - from) })
    })
  })
  const block = { top: range.top + first, left, bottom: range.top + last, right }
  const places = order.slice(first, last + 1).map(from => from - first)
  return book.moving(sheet, { kind: 'order', range: block, order: places }, () => book.setCells(writes))
}

function moved(cell: CellRecord | undefined, rows: number): CellRecord | null {
  if (!cell) return null
  return cell.f ? { ...cell, f: moveFormula(cell.f, rows, 0) } : cell
}

/** How many rows went; -1 when the sheet's protection refuses a cell, and then nothing changes. */
export function removeDuplicates(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  header: boolean,
): number {
  const top = header ? range.top + 1 : range.top
  const seen = new Set<string>()
  const kept: number[] = []
  for (let r = top; r <= range.bottom; r++) {
    const texts: string[] = []
    for (let c = range.left; c <= range.right; c++) texts.push(toText(calc.value(sheet, r, c)).toLowerCase())
    const k = texts.join('\0')
    if (!seen.has(k)) kept.push(r)
    seen.add(k)
  }
  const removed = range.bottom - top + 1 - kept.length
  if (removed <= 0) return 0
  const writes: CellWrite[] = []
  for (let r = top; r <= range.bottom; r++) {
    const from = kept[r - top]
    if (from === r) continue
    for (let c = range.left; c <= range.right; c++) {
      const cell = from === undefined ? undefined : sheet.cell(from, c)
      const k = key(r, c)
      if (cell || sheet.cells.has(k)) writes.push({ sheet, k, record: moved(cell, r - from) })
    }
  }
  const order = kept.map(r => r - top)
  const done = book.moving(sheet, { kind: 'order', range: { ...range, top }, order }, () =>
    book.setCells(writes),
  )
  return done ? removed : -1
}
