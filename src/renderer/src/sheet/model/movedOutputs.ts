// Moved outputs: what a sheet works out in a block of cells goes along when these move on their own, cut and pasted or pushed
// on by others: PivotTables, data tables and loaded queries, and the changing cells of scenarios.

import { cellName, holds, inRange, parseRange, quoted, splitReference } from './address'
import { sameValue } from './plain'
import { scenarioCells } from './positions'
import type { CellRange, CellRecord, DataTableDef, PivotDef, QueryDef, SheetScenario } from './records'
import type { BlockMove } from './references'
import { changeProp } from './undo/propSteps'
import type { Sheet, Workbook } from './workbook'

/** Where a block of cells stands now; null for one that did not move, or not as a whole. */
type PlaceOf = (range: CellRange) => CellRange | null

export const placeAfterMove =
  ({ block, rows, cols }: Pick<BlockMove, 'block' | 'rows' | 'cols'>): PlaceOf =>
  range =>
    holds(block, range)
      ? {
          top: range.top + rows,
          left: range.left + cols,
          bottom: range.bottom + rows,
          right: range.right + cols,
        }
      : null

/** After everything that names the cells has followed them. */
export function moveOutputs(book: Workbook, source: Sheet, to: Sheet, placeOf: PlaceOf): void {
  movePivots(source, to, placeOf)
  moveDataTables(book, source, to, placeOf)
  moveScenarios(book, source, to, placeOf)
  moveQueries(book, source, to, placeOf)
}

function movePivots(source: Sheet, to: Sheet, placeOf: PlaceOf): void {
  for (const [id, pivot] of [...(source.peek('pivots')?.entries() ?? [])]) {
    const out = pivot.out && placeOf(pivot.out)
    if (!out) continue
    const moved: PivotDef = { ...pivot, out, at: { r: out.top, c: out.left } }
    if (to !== source) {
      source.pivots.delete(id)
      if (splitReference(pivot.source).sheet === null) moved.source = quoted(source.name) + pivot.source
    }
    to.pivots.set(id, moved)
  }
}

const inputsOf = ({ rowInput, colInput }: DataTableDef) => [rowInput, colInput].filter(input => !!input)

/** A data table finds its input cells on its own sheet only. */
const comesAlong = (source: Sheet, to: Sheet, { block }: BlockMove, table: DataTableDef): boolean =>
  holds(block, table.range) &&
  (to === source ||
    inputsOf(table).every(input => {
      const cell = parseRange(input!)
      return !!cell && holds(block, cell)
    }))

/**
 * Whether a cell shows a result of a data table that stays behind, of which nothing but the result can be taken elsewhere.
 * Without moves, the cells are copied.
 */
export function leavesDataTable(
  source: Sheet,
  to: Sheet,
  moves: readonly BlockMove[],
  { f }: CellRecord,
  r: number,
  c: number,
): boolean {
  if (!f?.startsWith('=TABLE(')) return false
  const table = source.field('dataTables')?.find(({ range }) => inRange(range, r, c))
  return !table || !moves.some(move => comesAlong(source, to, move, table))
}

function moveDataTables(book: Workbook, source: Sheet, to: Sheet, placeOf: PlaceOf): void {
  const stored = source.field('dataTables') ?? []
  const moved: DataTableDef[] = []
  const stayed = stored.flatMap(table => {
    const range = placeOf(table.range)
    if (!range) return [table]
    if (to === source) return [{ ...table, range }]
    const own = (input?: string) => (input ? splitReference(input) : null)
    const [row, col] = [own(table.rowInput), own(table.colInput)]
    const areThere = [row, col].every(input => !input || input.sheet?.toLowerCase() === to.name.toLowerCase())
    if (areThere)
      moved.push({ range, ...(row && { rowInput: row.range }), ...(col && { colInput: col.range }) })
    return []
  })
  if (!sameValue(stayed, stored)) book.setSheet(source.id, { dataTables: stayed.length ? stayed : null })
  if (moved.length) book.setSheet(to.id, { dataTables: [...(to.field('dataTables') ?? []), ...moved] })
}

function moveScenarios(book: Workbook, source: Sheet, to: Sheet, placeOf: PlaceOf): void {
  const stored = source.field('scenarios') ?? []
  const gone: SheetScenario[] = []
  const stayed = stored.flatMap(scenario => {
    const cells = scenarioCells(scenario.cells)
    const places = cells.map(([r, c]) => placeOf({ top: r, left: c, bottom: r, right: c }))
    // It names the cells of one sheet.
    if (!places.some(Boolean) || (to !== source && !places.every(Boolean))) return [scenario]
    const names = places.map((place, i) => (place ? cellName(place.top, place.left) : cellName(...cells[i])))
    const moved = { ...scenario, cells: names.join(',') }
    if (to === source) return [moved]
    gone.push(moved)
    return []
  })
  if (!sameValue(stayed, stored)) book.setSheet(source.id, { scenarios: stayed.length ? stayed : null })
  if (gone.length) book.setSheet(to.id, { scenarios: [...(to.field('scenarios') ?? []), ...gone] })
}

function moveQueries(book: Workbook, source: Sheet, to: Sheet, placeOf: PlaceOf): void {
  const queries = book.prop('queries') ?? {}
  const placed = ({ target }: QueryDef): QueryDef['target'] => {
    const { sheetId, r, c, rows, cols } = target
    if (sheetId !== source.id || !rows || !cols) return target
    const place = placeOf({ top: r, left: c, bottom: r + rows - 1, right: c + cols - 1 })
    return place ? { ...target, sheetId: to.id, r: place.top, c: place.left } : target
  }
  const moved = Object.fromEntries(
    Object.entries(queries).map(([id, query]) => [id, { ...query, target: placed(query) }]),
  )
  if (!sameValue(moved, queries)) changeProp(book, 'queries', queries, moved)
}
