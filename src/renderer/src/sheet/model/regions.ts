// Regions: the block of filled cells around a cell, and cells gathered into blocks.

import { cellCount, inRange, unkey } from './address'
import { type CellRange, type CellRecord, MAX_COLS, MAX_ROWS } from './records'
import type { Sheet } from './workbook'

/** A value or a formula; a style, a note or a link alone does not fill a cell. */
export function isFilled(cell: CellRecord | undefined): boolean {
  return !!cell && (!!cell.f || (cell.v !== undefined && cell.v !== null))
}

export interface RegionOptions {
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
  sheet: Pick<Sheet, 'cell' | 'peek'>,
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
  // Each side to its end before the next: a long or wide list is crossed once, not once for every row or column.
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
    while (region.left > 0 && inColumn(region.left - 1, region.top - 1, region.bottom + 1)) {
      region.left--
      grown = true
    }
    while (region.right < MAX_COLS - 1 && inColumn(region.right + 1, region.top - 1, region.bottom + 1)) {
      region.right++
      grown = true
    }
  }
  return region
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
