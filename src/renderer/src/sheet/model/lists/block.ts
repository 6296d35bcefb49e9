// Blocks: the cells of a list row by row, read at once.

import { cellCount, inRange, unkey } from '../address'
import type { CellKey, CellRange, CellRecord } from '../records'
import { placeSpans } from '../references'
import { isFilled } from '../regions'
import { STEP, type Steps } from '../slices'
import { recordIn } from '../together/renewal'
import type { Sheet } from '../workbook'

/** Records that tell what a column holds. */
export const TELLING = 5

/** The cells of a block row by row; a hundred thousand rows pass here, so each is read, and its key written, once. */
export interface Block {
  sheet: Sheet
  range: CellRange
  width: number
  /** Of the filled places. */
  keys: (CellKey | undefined)[]
  cells: (CellRecord | undefined)[]
  /** The columns that have formulas, counted from 0. */
  formulas: ReadonlySet<number>
}

export function* readBlock(sheet: Sheet, range: CellRange): Steps<Block> {
  const width = range.right - range.left + 1
  const size = Math.max(0, cellCount(range))
  const keys: Block['keys'] = new Array(size).fill(undefined)
  const cells: Block['cells'] = new Array(size).fill(undefined)
  const formulas = new Set<number>()
  const entries = sheet.cells._map
  // Whichever is shorter is walked: the block, or the sheet's cells.
  if (size > entries.size / 4) {
    let read = 0
    for (const [k, item] of entries) {
      if (++read % STEP === 0) yield read / entries.size
      const [r, c] = unkey(k)
      if (item.deleted || !inRange(range, r, c)) continue
      const at = (r - range.top) * width + c - range.left
      keys[at] = k
      cells[at] = recordIn(item)
      if (cells[at]?.f) formulas.add(c - range.left)
    }
  } else {
    for (let at = 0; at < size; at++) {
      if (at % STEP === 0) yield at / size
      cells[at] = sheet.cell(range.top + Math.floor(at / width), range.left + (at % width))
      if (cells[at]?.f) formulas.add(at % width)
    }
  }
  return { sheet, range, width, keys, cells, formulas }
}

export function columnIn({ width, cells }: Block, c: number): Block['cells'] {
  const column: Block['cells'] = new Array(cells.length / width).fill(undefined)
  for (let i = 0; i < column.length; i++) column[i] = cells[i * width + c]
  return column
}

export interface ClosedUp {
  block: Block
  /** The rows of the whole block that it has, counted from 0. */
  filled: readonly number[]
  /** A formula of the whole block as it reads in this one. */
  closeUp: (formula: string) => string
}

/** A block without its empty rows, as if these had been deleted. */
export function* closedUp(whole: Block): Steps<ClosedUp> {
  const { sheet, range, width, cells } = whole
  const { top, bottom } = range
  const filled: number[] = []
  /** How many empty rows lie above each. */
  const before: number[] = []
  for (let i = 0; i <= bottom - top; i++) {
    if (i % STEP === 0) yield
    before.push(i - filled.length)
    let c = 0
    while (c < width && !isFilled(cells[i * width + c])) c++
    if (c < width) filled.push(i)
  }
  before.push(before.length - filled.length)
  if (!before.at(-1)) return { block: whole, filled, closeUp: formula => formula }
  const isListed = (r: number) => r >= top && r <= bottom
  const closeUp = (formula: string) =>
    placeSpans(formula, sheet.name, true, 'rows', (lo, hi, { range: { $bottom } }) => {
      const first = isListed(lo) ? lo - before[lo - top] : lo
      if (lo === hi) return [first, first]
      // What reads the list to its end goes on doing so.
      const isToEnd = !isListed(hi) || (hi === bottom && $bottom)
      return [first, isToEnd ? hi : Math.max(first, hi - before[hi - top + 1])]
    })
  const closed: Block['cells'] = []
  for (const i of filled) {
    if (closed.length % STEP < width) yield
    for (let c = 0; c < width; c++) {
      const cell = cells[i * width + c]
      closed.push(cell?.f ? { ...cell, f: closeUp(cell.f) } : cell)
    }
  }
  const block = { ...whole, range: { ...range, bottom: top + filled.length - 1 }, cells: closed }
  return { block, filled, closeUp }
}
