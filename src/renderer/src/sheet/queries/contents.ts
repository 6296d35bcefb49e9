// Contents: the sum of each column and record that a load wrote, whatever their order, by which a refresh knows what the user
// has changed in them since, and which records he has added.

import { dataRows } from '../model/lists/tables'
import type { CellRange, CellRecord, QueryDef } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { blockOf, tableOf } from './block'

const number = new Float64Array(1)
const halves = new Uint32Array(number.buffer)
const [START, FACTOR] = [0x811c9dc5, 0x01000193]

/** Formulas count alike: they change with their places. Empty cells count nothing. */
function hashOf({ v, f }: CellRecord): number {
  if (typeof v === 'number' && !f) {
    number[0] = v
    return Math.imul(Math.imul(START ^ halves[0], FACTOR) ^ halves[1], FACTOR) >>> 0
  }
  const text = f ? '=' : String(v ?? '')
  let hash = text ? START : 0
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), FACTOR)
  return hash >>> 0
}

/** `columns` are counted from the first of the block; one that was deleted, at -1, has none. */
export function contentsOf(sheet: Sheet, block: CellRange, columns: readonly number[]): number[] {
  return columns.map(column => {
    let sum = 0
    for (let r = block.top; column >= 0 && r <= block.bottom; r++) {
      const cell = sheet.cell(r, block.left + column)
      if (cell) sum = (sum + hashOf(cell)) >>> 0
    }
    return sum
  })
}

/** Longer lists would make the document grow with every load. */
const MOST_RECORDS = 5000

function recordAt(sheet: Sheet, r: number, left: number, columns: readonly number[]): number {
  return columns.reduce((sum, column) => {
    const cell = column < 0 ? undefined : sheet.cell(r, left + column)
    return Math.imul(sum ^ (cell ? hashOf(cell) : 0), FACTOR) >>> 0
  }, START)
}

/** Without the titles. None of a longer list. */
export function recordsOf(
  sheet: Sheet,
  { top, left, bottom }: CellRange,
  columns: readonly number[],
): number[] {
  const count = bottom - top
  return Array.from({ length: count > MOST_RECORDS ? 0 : count }, (_, i) =>
    recordAt(sheet, top + 1 + i, left, columns),
  )
}

/**
 * The rows that the user has added to the table of a query, wherever a sort has put them. Null when that cannot be told, as
 * where he has changed others.
 */
export function addedRows(sheet: Sheet, { target }: Pick<QueryDef, 'target'>): number[] | null {
  const { columns, records } = target
  const block = blockOf(target)
  const table = block && tableOf({ sheet, block })?.[1]
  if (!table || !columns || !records?.length) return null
  const left = new Map<number, number>()
  for (const sum of records) left.set(sum, (left.get(sum) ?? 0) + 1)
  const added: number[] = []
  const last = Math.max(block.bottom, dataRows(table).bottom)
  for (let r = block.top + 1; r <= last; r++) {
    const sum = recordAt(sheet, r, block.left, columns)
    const count = left.get(sum)
    if (count) left.set(sum, count - 1)
    else added.push(r)
  }
  return added.length === last - block.top - records.length ? added : null
}

/** Whether another load would take back what the user wrote, changed or deleted in what the last one brought. */
export function hasOwnChanges(book: Workbook, query: QueryDef): boolean {
  const { target } = query
  const { columns, contents } = target
  const [sheet, block] = [book.sheet(target.sheetId), blockOf(target)]
  if (!sheet || !block || !columns || contents?.length !== columns.length) return false
  const now = contentsOf(sheet, block, columns)
  return columns.some((column, i) => column >= 0 && now[i] !== contents[i]) && !addedRows(sheet, query)
}
