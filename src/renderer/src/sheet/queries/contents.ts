// Contents: the sum of each column that a load wrote, whatever the order of its records, by which a refresh knows what the
// user has changed in them since.

import type { CellRange, CellRecord, QueryDef } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { blockOf } from './block'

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

/** Whether another load would take back what the user wrote, changed or deleted in what the last one brought. */
export function hasOwnChanges(book: Workbook, { target }: QueryDef): boolean {
  const { columns, contents } = target
  const [sheet, block] = [book.sheet(target.sheetId), blockOf(target)]
  if (!sheet || !block || !columns || contents?.length !== columns.length) return false
  const now = contentsOf(sheet, block, columns)
  return columns.some((column, i) => column >= 0 && now[i] !== contents[i])
}
