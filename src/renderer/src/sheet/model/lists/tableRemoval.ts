// Convert to Range: a table goes, its cells stay, and what named it names those cells. So it is with columns that leave it.

import { colName, holds, inRange, key, overlaps } from '../address'
import { withoutTableFill } from '../cellLook'
import { findName } from '../names'
import { rewriteFormulas } from '../positions'
import type { CellPosition, CellRange, TableDef } from '../records'
import { formulaParams, formulaRefs, sheetPrefix } from '../references'
import { storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { dataRows, ownsFilter, structuredRange } from './tables'

export const THIS_ROW = /\[\s*@|\[#this row\]/i

export function removeTable(book: Workbook, sheet: Sheet, id: string): void {
  const table = sheet.peek('tables')?.get(id)
  if (!table) return
  book.transact(() => {
    rewriteFormulas(book, (formula, here, at) => withoutTable(formula, { book, sheet, table }, here, at))
    if (ownsFilter(sheet, table.range)) book.setSheet(sheet.id, { filter: null })
    for (const [r, c, cell] of storedIn(sheet, table.range)) {
      const left = withoutTableFill(sheet, r, c, cell)!
      if (left !== cell) sheet.cells.set(key(r, c), left)
    }
    sheet.tables.delete(id)
  })
}

/**
 * Before a block moves to `target`, perhaps on another sheet: columns that it takes out of their table, with their titles, are
 * named by their cells from then on, and those names go along.
 */
export function freeColumns(
  book: Workbook,
  sheet: Sheet,
  block: CellRange,
  to: Sheet,
  target: CellRange,
): void {
  for (const table of sheet.peek('tables')?.values() ?? []) {
    const { range, header } = table
    const isWhole = block.top <= range.top && block.bottom >= dataRows(table).bottom
    const staysInside = to === sheet && overlaps(target, range)
    if (!header || !isWhole || !overlaps(block, range) || holds(block, range) || staysInside) continue
    rewriteFormulas(
      book,
      (formula, here, at) => withoutTable(formula, { book, sheet, table, columns: block }, here, at),
      (on, r, c) => on === sheet && inRange(block, r, c),
    )
  }
}

interface Removal {
  book: Workbook
  sheet: Sheet
  table: TableDef
  /** Only these leave it. */
  columns?: CellRange
}

function withoutTable(
  formula: string,
  { book, sheet, table, columns }: Removal,
  here: Sheet | null,
  at?: CellPosition,
): string {
  const name = table.name.toLowerCase()
  // Inside the table, its columns are named without it.
  const isInside = here === sheet && !!at && inRange(table.range, at.r, at.c)
  if (!formula.toLowerCase().includes(name) && !(isInside && formula.includes('['))) return formula

  const isShadowed = () =>
    !!findName(book, name, here?.id ?? '') ||
    formulaParams(formula).some(param => param.toLowerCase() === name)
  let result = formula
  for (const { text, start, end, named } of formulaRefs(formula, true).reverse()) {
    if (!named) continue
    const owner = text.split('[', 1)[0].toLowerCase()
    if (owner ? owner !== name : !isInside) continue
    if (!text.includes('[') && isShadowed()) continue
    const cells = structuredRange(book, text, here && at ? { sheet: here, ...at } : undefined)
    if (columns && !(cells && cells.range.left >= columns.left && cells.range.right <= columns.right))
      continue
    const prefix = here === sheet ? '' : sheetPrefix(sheet.name)
    const plain = cells ? prefix + fixedRange(cells.range, THIS_ROW.test(text) ? '' : '$') : '#REF!'
    result = result.slice(0, start) + plain + result.slice(end)
  }
  return result
}

/** Fixed like the reference that it stands for; "this row" moves with a copy, and has no `rowMark`. */
export function fixedRange({ top, left, bottom, right }: CellRange, rowMark: '$' | ''): string {
  const corner = (r: number, c: number) => `$${colName(c)}${rowMark}${r + 1}`
  const [first, last] = [corner(top, left), corner(bottom, right)]
  return first === last ? first : `${first}:${last}`
}
