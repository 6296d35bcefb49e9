// Tables in a file: which of a sheet's can be one there, their titles, and their parts.

import { expressionOf } from '../../../calc/formula'
import { cellName, overlaps } from '../../../model/address'
import { dataRows, tableLook } from '../../../model/lists/tables'
import type { TableDef } from '../../../model/records'
import { titleKey } from '../../../model/references'
import { toText } from '../../../model/values'
import { LOSSES } from '../../losses'
import { tag, textTag } from '../../markup'
import type { CellRows, SheetSnapshot } from '../../snapshot'
import { styleName } from '../tableLooks'
import { OWN_STYLE, titleLook } from '../tables'
import { areaName, type BookContext, fileText, SPREADSHEET } from './context'
import type { FormulaWriter } from './formulas'

export interface FileTable {
  def: TableDef
  /** Counted from 1 through the workbook. */
  id: number
  titles: string[]
}

/** For tables that the file does not hold: lays each one's look under the styles of its cells. Where tables overlap, the first one shows. */
export function bakeTables(tables: readonly TableDef[], cells: CellRows): void {
  const baked = new Set<object>()
  for (const def of tables) {
    cells.each(def.range, (cell, r, c) => {
      if (!baked.has(cell)) cell.s = { ...tableLook(def, r, c, cell.s), ...cell.s }
      if (tables.length > 1) baked.add(cell)
    })
  }
}

/** Adds to `all` the tables that a file can hold, and gives them; their title cells become what the file says. */
export function planTables(
  sheet: SheetSnapshot,
  cells: CellRows,
  all: FileTable[],
  lost: Set<string>,
  valuesOnly: string[],
  last = 0,
): FileTable[] {
  const own: FileTable[] = []
  for (const each of sheet.tables) {
    const def = withRow(each, cells)
    const { top, bottom } = dataRows(def)
    const taken = [...own.map(table => table.def.range), ...sheet.merges]
    const hasTwin = all.some(table => table.def.name.toLowerCase() === def.name.toLowerCase())
    if (top > bottom || hasTwin || taken.some(range => overlaps(range, def.range))) {
      lost.add(LOSSES.tables)
      continue
    }
    const table = { def, id: last + all.length + 1, titles: titlesOf(def, cells) }
    own.push(table)
    all.push(table)
    if (!def.header) continue
    table.titles.forEach((value, i) => {
      const cell = cells.at(def.range.top, def.range.left + i)
      if (cell.f) valuesOnly.push(`${sheet.name}!${cellName(def.range.top, def.range.left + i)}`)
      const isNumber = typeof cell.value === 'number' && toText(cell.value) === value
      const s = isNumber ? titleLook(Number(value), cell.s) : cell.s
      Object.assign(cell, { value, s, f: undefined, spill: undefined })
    })
  }
  return own
}

/** In a file there is a row under the titles, if only an empty one. */
function withRow(def: TableDef, cells: CellRows): TableDef {
  const { range, totals } = def
  const { top, bottom } = dataRows(def)
  if (top <= bottom || totals) return def
  const below = cells.rows[top]?.slice(range.left, range.right + 1) ?? []
  return below.some(cell => cell && (cell.f || cell.value !== null))
    ? def
    : { ...def, range: { ...range, bottom: top } }
}

/** Of equal titles formulas mean the last, so the earlier ones get a number. */
function titlesOf({ range }: TableDef, cells: CellRows): string[] {
  const texts = Array.from({ length: range.right - range.left + 1 }, (_, i) =>
    toText(cells.at(range.top, range.left + i).value),
  )
  const last = new Map(texts.map((text, i) => [titleKey(text), i]))
  const taken = new Set(last.keys())
  return texts.map((text, i) => {
    if (text.trim() && last.get(titleKey(text)) === i) return text
    const stem = text.trim() || 'Column'
    let n = text.trim() ? 2 : i + 1
    while (taken.has(titleKey(stem + n))) n++
    taken.add(titleKey(stem + n))
    return stem + n
  })
}

/** The formula that a column has in all its rows, as its first one says it: new rows get it in other programs. */
function columnFormula(table: FileTable, column: number, cells: CellRows, formulas: FormulaWriter): string {
  const { top, bottom } = dataRows(table.def)
  const c = table.def.range.left + column
  const at = (r: number) => cells.rows[r]?.[c]
  const formula = at(top)?.f
  const common = formula && !at(top)?.spill && expressionOf(formula, top, c)
  if (!common) return ''
  for (let r = top + 1; r <= bottom; r++) {
    const { f } = at(r) ?? {}
    if (!f || expressionOf(f, r, c) !== common) return ''
  }
  const written = formulas.ofCell(at(top)!, top, c, [table])
  return written && !written.isArray ? textTag('calculatedColumnFormula', written.text) : ''
}

export function tableXml(
  table: FileTable,
  cells: CellRows,
  filter: string,
  { styles, formulas }: Pick<BookContext, 'styles' | 'formulas'>,
): string {
  const { def, id, titles } = table
  const { name, range, header, totals, banded, firstCol, style } = def
  const given = styleName(def)
  const columns = titles.map((title, i) => {
    const total = totals ? cells.at(range.bottom, range.left + i) : undefined
    const attributes = {
      id: i + 1,
      name: fileText(title).replaceAll('\n', '_x000a_'),
      totalsRowLabel: typeof total?.value === 'string' && !total.f && fileText(total.value),
    }
    return tag('tableColumn', attributes, columnFormula(table, i, cells, formulas))
  })
  const look = tag('tableStyleInfo', {
    name: given.startsWith(OWN_STYLE) ? styles.table(style) : given || undefined,
    showFirstColumn: Number(!!firstCol),
    showRowStripes: Number(!!banded),
  })
  const rows = { headerRowCount: !header && 0, totalsRowCount: !!totals }
  return tag(
    'table',
    { xmlns: SPREADSHEET, id, name, displayName: name, ref: areaName(range), ...rows },
    filter + tag('tableColumns', { count: columns.length }, columns.join('')) + look,
  )
}
