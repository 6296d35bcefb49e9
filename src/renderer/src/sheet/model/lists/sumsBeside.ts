// Sums that somebody wrote right beside a list: whatever record comes into their row, they stay.

import type { CellRange, CellRecord } from '../records'
import { formulaRefs, rewriteRefs } from '../references'
import { filledIn, isFilled } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { isMovedOn } from './sums'
import { structuredRange } from './tables'

/** Cells of a column that may still be sums beside a list, with their labels. */
const MOST_SUMS = 20

/** The block without the sums at its end, and without their labels. Columns up to `least` belong to the list anyway. */
export function withoutSums(book: Workbook, sheet: Sheet, block: CellRange, least: number): CellRange {
  const { top, bottom, right } = block
  const most = Math.min(MOST_SUMS, bottom - top)
  const isOfRecords = (r: number, c: number, f: string) =>
    isMovedOn(sheet, r, c, f, -1) || isMovedOn(sheet, r, c, f, 1)
  const sums = new Set<number>()
  const columns: number[][] = []
  for (let c = right; c > least; c--) {
    const rows: number[] = []
    const summed: number[] = []
    for (let r = top; r <= bottom && rows.length <= most; r++) {
      const cell = sheet.cell(r, c)
      if (!isFilled(cell)) continue
      const isSum = !!cell!.f && !isOfRecords(r, c, cell!.f) && sumsUp(book, sheet, cell!.f, block, r, c)
      // Its label may also stand right above it.
      if (isSum && rows.at(-1) === r - 1 && isLabel(sheet.cell(r - 1, c))) rows.pop()
      if (isSum) summed.push(r)
      rows.push(r)
    }
    if (rows.length > most) break
    columns.push(rows)
    for (const r of summed) sums.add(r)
  }
  if (!sums.size) return block
  const first = columns.findIndex(rows => rows.some(r => r > top && !sums.has(r)))
  const list = { ...block, right: right - (first < 0 ? columns.length : first) }
  // A sum may also stand below the last record.
  while (list.bottom > top && !filledIn(sheet, { ...list, top: list.bottom }).length) list.bottom--
  return list
}

const isLabel = (cell: CellRecord | undefined) => !cell?.f && typeof cell?.v === 'string'

/** Whether a formula beside the list reads most of its rows, and nothing of its own row alone. */
function sumsUp(
  book: Workbook,
  sheet: Sheet,
  formula: string,
  { top, left, bottom }: CellRange,
  r: number,
  c: number,
): boolean {
  let readsMost = false
  let readsOwn = false
  const read = (range: { [side in keyof CellRange]?: number | null }) => {
    const [from, to] = [Math.max(range.top ?? 0, top), Math.min(range.bottom ?? bottom, bottom)]
    const isListed = (range.left ?? 0) >= left && (range.left ?? 0) < c
    readsMost ||= isListed && 2 * (to - from) >= bottom - top
    readsOwn ||= isListed && range.top === r && range.bottom === r
  }
  rewriteRefs(formula, reference => {
    if (!reference.context?.length) read(reference.range)
    return reference
  })
  for (const { text, named } of formulaRefs(formula, true)) {
    const found = named && structuredRange(book, text, { sheet, r, c })
    if (found && found.sheet === sheet) read(found.range)
  }
  return readsMost && !readsOwn
}
