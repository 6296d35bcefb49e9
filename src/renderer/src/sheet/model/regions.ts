// Regions: the list around a cell, whether it has titles, and cells gathered into blocks.

import { isDateFormat } from 'numfmt'
import { cellCount, inRange, unkey } from './address'
import type { Evaluator } from './evaluator'
import { isPeriodName } from './periodNames'
import { type CellRange, type CellRecord, type CellValue, MAX_COLS, MAX_ROWS } from './records'
import { showsPercent } from './text/formatCodes'
import type { Sheet } from './workbook'

/** A value or a formula; a style, a note or a link alone does not fill a cell. */
export function isFilled(cell: CellRecord | undefined): boolean {
  return !!cell && (!!cell.f || (cell.v !== undefined && cell.v !== null))
}

interface RegionOptions {
  /** Tables beside the cell belong to its region, too. Otherwise they are blocks of their own. */
  takesTables?: boolean
  /** Blocks that formulas fill from other cells. Only for what reads them: they move with their formulas alone. */
  spills?: readonly CellRange[]
  /** The first and the last row that it may reach. */
  first?: number
  last?: number
}

/** The block of filled cells around a cell, with those that touch it at a corner. */
export function currentRegion(
  sheet: Sheet,
  r: number,
  c: number,
  { takesTables = false, spills = [], first = 0, last = MAX_ROWS - 1 }: RegionOptions = {},
): CellRange {
  const region: CellRange = { top: r, left: c, bottom: r, right: c }
  const others = takesTables ? [] : [...(sheet.peek('tables')?.values() ?? [])]
  const tables = others.filter(({ range }) => !inRange(range, r, c))
  const filled = (row: number, col: number) =>
    (isFilled(sheet.cell(row, col)) || spills.some(range => inRange(range, row, col))) &&
    !tables.some(({ range }) => inRange(range, row, col))
  const inRow = (row: number, left: number, right: number) => {
    for (let col = Math.max(0, left); col <= right; col++) if (filled(row, col)) return true
    return false
  }
  const inColumn = (col: number, top: number, bottom: number) => {
    for (let row = Math.max(first, top); row <= Math.min(last, bottom); row++)
      if (filled(row, col)) return true
    return false
  }
  // Rows first and to their end, then one look at each side: a long list is crossed once, not once for every row.
  for (let grown = true; grown; ) {
    grown = false
    const { left, right } = region
    while (region.top > first && inRow(region.top - 1, left - 1, right + 1)) {
      region.top--
      grown = true
    }
    while (region.bottom < last && inRow(region.bottom + 1, left - 1, right + 1)) {
      region.bottom++
      grown = true
    }
    if (left > 0 && inColumn(left - 1, region.top - 1, region.bottom + 1)) {
      region.left--
      grown = true
    }
    if (right < MAX_COLS - 1 && inColumn(right + 1, region.top - 1, region.bottom + 1)) {
      region.right++
      grown = true
    }
  }
  return region
}

/** A table and an AutoFilter have their titles in their first row, whatever those look like. */
function isTitleRow(sheet: Sheet, { top, left }: CellRange): boolean {
  const table = sheet.tableAt(top, left)?.[1]
  if (table) return table.header && table.range.top === top
  const filtered = sheet.field('filter')?.range
  return filtered?.top === top && inRange(filtered, top, left)
}

/** Codes and telephone numbers that are kept as texts. */
const DIGITS = /^\+?\p{Nd}+$/u

/** Rows under a row of days, months, years or rates that tell what its columns hold. */
const SAMPLE = 10
/** Numbers that count on over other numbers: a week is no chance. */
const WEEK = 7

/**
 * Whether what follows the first column of the first row are days, months or years: dates, names of days, or rising
 * numbers, over columns of something else. So it is with rates, as 14%, over amounts.
 */
export function holdsPeriods(sheet: Sheet, calc: Evaluator, range: CellRange): boolean {
  const { top, left, bottom, right } = range
  const valueAt = (r: number, c: number) => calc.value(sheet, r, c)
  const kindAt = (r: number, c: number): string | null => {
    const value = valueAt(r, c)
    if (typeof value === 'number') {
      const fmt = sheet.cell(r, c)?.s?.fmt ?? 'General'
      return isDateFormat(fmt) ? 'date' : showsPercent(fmt) ? 'rate' : 'number'
    }
    if (typeof value === 'string') return isPeriodName(value) ? 'name' : 'text'
    return value === null ? null : 'other'
  }
  const others = Array.from({ length: right - left }, (_, i) => left + 1 + i)
  const numbers = others.filter(c => typeof valueAt(top, c) === 'number')
  const columns = numbers.length ? numbers : others.filter(c => kindAt(top, c) === 'name')
  if (!columns.length) return false
  const kind = kindAt(top, columns[0])
  const isSure = kind === 'date' || kind === 'rate'
  if (columns.some(c => kindAt(top, c) !== kind) || (!isSure && columns.length < 2)) return false

  // The same days again, shown as weekdays.
  let under = top + 1
  while (under < bottom && columns.every(c => valueAt(under, c) === valueAt(top, c))) under++
  const last = Math.min(bottom, under + SAMPLE - 1)
  const kindUnder = (c: number) => {
    for (let r = under; r <= last; r++) if (kindAt(r, c)) return kindAt(r, c)
    return null
  }
  const below = columns.map(kindUnder).filter(each => each !== null)
  const alike = below.filter(each => each === kind).length
  if (kind !== 'number') return !alike || 2 * alike < below.length
  const isRising = columns.every((c, i) => !i || valueAt(top, c)! > valueAt(top, columns[i - 1])!)
  if (isRising && 2 * alike < below.length) return true
  const countsOn = (r: number) => {
    const first = Number(valueAt(r, columns[0]))
    const isLong = columns.length >= WEEK || (first >= 1900 && first <= 2100)
    return isLong && columns.every((c, i) => valueAt(r, c) === first + i)
  }
  return countsOn(top) && !countsOn(under)
}

/**
 * Whether the first row holds titles, or looks as if it did. Columns without a title do not count, and no number beside the
 * titles with nothing under it, as a rate is.
 */
export function hasHeader(sheet: Sheet, calc: Evaluator, range: CellRange): boolean {
  const { top, left, bottom, right } = range
  if (bottom <= top) return false
  if (isTitleRow(sheet, range)) return true
  const isAlone = (c: number) => {
    let r = top + 1
    while (r <= bottom && r <= top + SAMPLE && !isFilled(sheet.cell(r, c))) r++
    return r > Math.min(bottom, top + SAMPLE)
  }
  let unlike = 0
  for (let c = left; c <= right; c++) {
    const title = calc.value(sheet, top, c)
    if (title === null && left < right) continue
    if (typeof title === 'number' && c > left) {
      if (holdsPeriods(sheet, calc, range)) return true
      if (isAlone(c)) continue
    }
    if (typeof title !== 'string') return false
    const below: CellValue = calc.value(sheet, top + 1, c)
    if (typeof below === 'number') unlike++
    else if (typeof below !== 'string') continue
    else if (sheet.cell(top, c)?.s?.b || (DIGITS.test(below) && !DIGITS.test(title))) unlike++
  }
  return unlike > 0 || left === right || holdsPeriods(sheet, calc, range)
}

/** The blocks that cells make: runs of a row that the next row repeats exactly belong together. */
export function blocksOf(cells: readonly (readonly [number, number])[]): CellRange[] {
  const rows = new Map<number, number[]>()
  for (const [r, c] of cells) {
    const row = rows.get(r)
    if (row) row.push(c)
    else rows.set(r, [c])
  }
  const done: CellRange[] = []
  let open: CellRange[] = []
  for (const r of [...rows.keys()].sort((a, b) => a - b)) {
    const next = runsOf(rows.get(r)!).map(([left, right]): CellRange => {
      const above = open.find(block => block.left === left && block.right === right && block.bottom === r - 1)
      return { top: above?.top ?? r, left, bottom: r, right }
    })
    done.push(
      ...open.filter(block => !next.some(({ top, left }) => top === block.top && left === block.left)),
    )
    open = next
  }
  return [...done, ...open]
}

function runsOf(columns: number[]): [number, number][] {
  const runs: [number, number][] = []
  for (const c of columns.sort((a, b) => a - b)) {
    const last = runs.at(-1)
    if (last && c <= last[1] + 1) last[1] = c
    else runs.push([c, c])
  }
  return runs
}

/** What a step writes of a range: all of it; whole rows and columns end one cell after what the sheet uses. */
export function writtenPart(sheet: Sheet, range: CellRange): CellRange {
  const isTall = range.bottom === MAX_ROWS - 1
  const isWide = range.right === MAX_COLS - 1
  if (!isTall && !isWide) return { ...range }
  const { row, col } = sheet.usedEnd()
  return {
    ...range,
    bottom: isTall ? Math.max(range.top, Math.min(range.bottom, row + 1)) : range.bottom,
    right: isWide ? Math.max(range.left, Math.min(range.right, col + 1)) : range.right,
  }
}

/** Cells of a range that is walked as it is: finding the sheet's end takes long in the midst of a large change. */
const FEW = 100

export type StoredCell = [r: number, c: number, cell: CellRecord]

/** The stored cells of a range, by row and then by column. */
export function storedIn(sheet: Sheet, range: CellRange): StoredCell[] {
  const found: StoredCell[] = []
  const end = cellCount(range) > FEW ? sheet.usedEnd() : { row: range.bottom, col: range.right }
  const used = { ...range, bottom: Math.min(range.bottom, end.row), right: Math.min(range.right, end.col) }
  if (used.bottom < used.top || used.right < used.left) return found
  // Whichever is shorter is walked: the range, or the sheet's cells.
  if (cellCount(used) <= sheet.cells._map.size) {
    for (let r = used.top; r <= used.bottom; r++) {
      for (let c = used.left; c <= used.right; c++) {
        const cell = sheet.cell(r, c)
        if (cell) found.push([r, c, cell])
      }
    }
    return found
  }
  sheet.cells.forEach((cell, k) => {
    const [r, c] = unkey(k)
    if (r >= range.top && r <= range.bottom && c >= range.left && c <= range.right) found.push([r, c, cell])
  })
  return found.sort((a, b) => a[0] - b[0] || a[1] - b[1])
}

/** Those of them that hold something. */
export const filledIn = (sheet: Sheet, range: CellRange): StoredCell[] =>
  storedIn(sheet, range).filter(([, , cell]) => isFilled(cell))
