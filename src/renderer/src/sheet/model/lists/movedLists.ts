// Moved lists: where the tables of a sheet, its filter, comments and the like stand after cells have moved on their own.

import type * as Y from 'yjs'
import { holds, inRange, key, overlaps, unkey } from '../address'
import { validationCopy, withValidation } from '../anchoredRules'
import { sameValue } from '../plain'
import type { CellRange, SheetFilter, TableDef } from '../records'
import type { BlockMove } from '../references'
import { type Axis, moveEntries, type Shift, shiftIn, shiftIndex, shiftKey, shiftRange } from '../shift'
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
  const hasTotals =
    shift.axis === 'cols' ||
    shiftIndex(table.range.bottom, shiftIn(shift, table.range.left, table.range.right)) !== null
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
  moveAttached(source, to, { block, rows, cols })
  moveRules(source, to, block, moved)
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

const ATTACHED = ['sparks', 'comments'] as const

type Attached = Y.Map<unknown> | null

/** Sparklines and comments go with the cells of a block, and those of the cells that it covers give way. */
export function moveAttached(
  source: Sheet,
  to: Sheet,
  { block, rows, cols }: Pick<BlockMove, 'block' | 'rows' | 'cols'>,
): void {
  const isCovered = (k: string) => {
    const [r, c] = unkey(k)
    return inRange(block, r - rows, c - cols)
  }
  for (const name of ATTACHED) {
    const [from, onto] = [source.peek(name) as Attached, to.peek(name) as Attached]
    const taken: [string, unknown][] = []
    const take = (k: string, record: unknown): [string, unknown] | null => {
      const [r, c] = unkey(k)
      if (!inRange(block, r, c)) return to === source && isCovered(k) ? null : [k, record]
      if (to === source) return [key(r + rows, c + cols), record]
      taken.push([key(r + rows, c + cols), record])
      return null
    }
    if (from?.size) moveEntries(from, take)
    if (to === source) continue
    if (onto?.size) moveEntries(onto, (k, record) => (isCovered(k) ? null : [k, record]))
    for (const [k, record] of taken) (to[name] as Y.Map<unknown>).set(k, record)
  }
}

/** What may be typed in the cells, such as the entries of a list, goes with them. */
function moveRules(source: Sheet, to: Sheet, block: CellRange, moved: (range: CellRange) => CellRange): void {
  const before = to.field('validations') ?? []
  let rules = before
  for (const rule of source.field('validations') ?? []) {
    if (!overlaps(rule.range, block)) continue
    const { top, left, bottom, right } = rule.range
    const part = moved({
      top: Math.max(top, block.top),
      left: Math.max(left, block.left),
      bottom: Math.min(bottom, block.bottom),
      right: Math.min(right, block.right),
    })
    rules = withValidation(rules, validationCopy(rule, part, source, to))
  }
  if (!sameValue(rules, before)) to.map.set('validations', rules)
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

/** Tables, the sheet's filter, comments and sparklines follow cells that shift on their own. */
export function shiftLists(sheet: Sheet, block: CellRange, onward: CellRange, shift: Shift): void {
  for (const name of ATTACHED) {
    const map = sheet.peek(name) as Attached
    const shifted = (k: string) => (inRange(onward, ...unkey(k)) ? shiftKey(k, shift) : k)
    if (map?.size)
      moveEntries(map, (k, record) => {
        const to = shifted(k)
        return to === null ? null : [to, record]
      })
  }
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
