// Outputs: the blocks that PivotTables and queries write again at every refresh.

import { inRange, key, overlaps, unkey } from './address'
import { sameValue } from './plain'
import { type CellKey, type CellRange, type CellRecord, MAX_COLS, MAX_ROWS } from './records'
import { isFilled, storedIn } from './regions'
import { type CellWrites, clean, type Sheet, type Workbook } from './workbook'

/** Why a block cannot be written. */
export const OBSTACLES = {
  edge: 'الناتج يتجاوز حدود الورقة.',
  source: 'الناتج سيغطي بيانات مصدره.',
  filled: 'الناتج سيغطي خلايا فيها بيانات. أفرغها أو انقلها ثم حاول مرة أخرى.',
}
export type Obstacle = keyof typeof OBSTACLES

/** Without a `last` block this is a first output, which covers whatever stands in the place that the user chose. */
export function outputObstacle(
  sheet: Sheet,
  next: CellRange,
  last: CellRange | undefined,
  source: { sheet: Sheet; range: CellRange } | null,
): Obstacle | null {
  if (next.bottom >= MAX_ROWS || next.right >= MAX_COLS) return 'edge'
  // What the last block no longer uses is emptied, so it must not lie in the source either.
  const touched = last ? [next, last] : [next]
  if (source?.sheet === sheet && touched.some(block => overlaps(block, source.range))) return 'source'
  if (!last) return null
  const isInTheWay = ([r, c, cell]: [number, number, CellRecord]) =>
    !inRange(last, r, c) && (isFilled(cell) || !!cell.pic)
  return storedIn(sheet, next).some(isInTheWay) ? 'filled' : null
}

/** Whether a PivotTable or a query has written the cell: each device does so by itself, and nobody adds records there. */
export function isOutput(book: Workbook, sheet: Sheet, k: CellKey): boolean {
  const pivots = [...(sheet.peek('pivots')?.values() ?? [])].flatMap(({ out }) => out ?? [])
  const queries = Object.values(book.prop('queries') ?? {}).flatMap(({ target }): CellRange[] => {
    const { sheetId, r, c, rows, cols } = target
    if (sheetId !== sheet.id || !rows || !cols) return []
    return [{ top: r, left: c, bottom: r + rows - 1, right: c + cols - 1 }]
  })
  return [...pivots, ...queries].some(block => inRange(block, ...unkey(k)))
}

/**
 * The writes that fill `next` and empty the rest of `last`. Replaced cells never leave the document, so those that stay
 * the same are left out.
 */
export function differingCells(
  sheet: Sheet,
  next: CellRange | null,
  last: CellRange | undefined,
  recordAt: (r: number, c: number) => CellRecord | null,
): CellWrites {
  const writes: CellWrites = { sheet, keys: [], records: [] }
  const write = (r: number, c: number, record: CellRecord | null) => {
    writes.keys.push(key(r, c))
    writes.records.push(record)
  }
  for (const [r, c] of last ? storedIn(sheet, last) : []) if (!next || !inRange(next, r, c)) write(r, c, null)
  if (!next) return writes
  for (let r = next.top; r <= next.bottom; r++) {
    for (let c = next.left; c <= next.right; c++) {
      const record = clean(recordAt(r, c))
      if (!sameValue(record, sheet.cell(r, c) ?? null)) write(r, c, record)
    }
  }
  return writes
}
