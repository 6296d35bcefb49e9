// Moved lists: where tables and the filter of a sheet stand after their cells have moved.

import { holds, overlaps } from '../address'
import { sameValue } from '../plain'
import type { CellRange, SheetFilter, TableDef } from '../records'
import type { BlockMove } from '../references'
import { type Axis, moveEntries, type Shift, shiftIndex, shiftRange } from '../shift'
import type { Sheet } from '../workbook'

/** Records kept by column number. */
function shiftColumns<V>(record: Record<string, V>, shift: Shift): Record<string, V> {
  if (shift.axis !== 'cols') return record
  const moved: Record<string, V> = {}
  for (const [col, value] of Object.entries(record)) {
    const c = shiftIndex(Number(col), shift)
    if (c !== null) moved[c] = value
  }
  return moved
}

export function shiftFilter(filter: SheetFilter, shift: Shift | null): SheetFilter | null {
  if (!shift) return filter
  const range = shiftRange(filter.range, shift)
  if (!range) return null
  const moved: SheetFilter = { ...filter, range, criteria: shiftColumns(filter.criteria ?? {}, shift) }
  if (filter.rules) moved.rules = shiftColumns(filter.rules, shift)
  return moved
}

export function shiftTable(table: TableDef, shift: Shift | null): TableDef | null {
  if (!shift) return table
  const range = shiftRange(table.range, shift)
  // Without its totals, the last record would be taken for them.
  const hasTotals = shift.axis === 'cols' || shiftIndex(table.range.bottom, shift) !== null
  return range && { ...table, range, totals: table.totals && hasTotals }
}

/** Tables, and the sheet's filter, that lie in a block whole go with its cells when these move on their own. */
export function moveLists(source: Sheet, to: Sheet, { block, rows, cols }: BlockMove): void {
  const moved = ({ top, left, bottom, right }: CellRange): CellRange => ({
    top: top + rows,
    left: left + cols,
    bottom: bottom + rows,
    right: right + cols,
  })
  for (const [id, table] of [...(source.peek('tables')?.entries() ?? [])]) {
    if (!holds(block, table.range)) continue
    if (to !== source) source.tables.delete(id)
    to.tables.set(id, { ...table, range: moved(table.range) })
  }
  const filter = source.field('filter')
  if (!filter || !holds(block, filter.range)) return
  const byColumn = <V>(record: Record<string, V> = {}) =>
    Object.fromEntries(Object.entries(record).map(([col, value]) => [Number(col) + cols, value]))
  const { criteria, rules, range } = filter
  const after = {
    range: moved(range),
    criteria: byColumn(criteria),
    ...(rules && { rules: byColumn(rules) }),
  }
  if (to !== source) source.map.delete('filter')
  if (to === source || !to.field('filter')) to.map.set('filter', after)
}

/** Whether a table, or the filter, lies in the range whole: what was cut brings its list along. */
export const holdsList = (sheet: Sheet, range: CellRange): boolean =>
  [...(sheet.peek('tables')?.values() ?? []), sheet.field('filter')].some(
    list => list && holds(range, list.range),
  )

/** Whether a shift of the block's rows or columns alone is one of all that the range has there. */
const isSpanned = (block: CellRange, range: CellRange, axis: Axis) =>
  axis === 'rows'
    ? block.left <= range.left && block.right >= range.right
    : block.top <= range.top && block.bottom >= range.bottom

/** Whether cells that move on from the block would leave their table, or come into one. */
export function cutsTables(sheet: Sheet, block: CellRange, onward: CellRange, axis: Axis): boolean {
  const tables = [...(sheet.peek('tables')?.values() ?? [])]
  return tables.some(({ range }) => overlaps(range, onward) && !isSpanned(block, range, axis))
}

/** Tables, and the sheet's filter, follow cells that shift on their own. */
export function shiftLists(sheet: Sheet, block: CellRange, shift: Shift): void {
  const isMeant = (range: CellRange) => isSpanned(block, range, shift.axis)
  const tables = sheet.peek('tables')
  if (tables)
    moveEntries(tables, (k, table) => {
      const moved = isMeant(table.range) ? shiftTable(table, shift) : table
      return moved && [k, moved]
    })
  const filter = sheet.field('filter')
  if (!filter || !isMeant(filter.range)) return
  const moved = shiftFilter(filter, shift)
  if (!moved) sheet.map.delete('filter')
  else if (!sameValue(moved, filter)) sheet.map.set('filter', moved)
}
