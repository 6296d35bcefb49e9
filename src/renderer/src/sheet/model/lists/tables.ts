// Tables: named blocks of a sheet, how their cells look and which cells a structured reference names.

import { parseStructRef } from '@borgar/fx'
import { inRange, key, rangeName } from '../address'
import type { CellRange, CellStyle, Color, TableDef } from '../records'
import type { Sheet, Workbook } from '../workbook'

interface TableStyle {
  id: string
  label: string
  head: Color
  band: Color
  line: Color
  text?: Color
}

export const TABLE_STYLES: readonly TableStyle[] = [
  { id: 'green', label: 'أخضر متوسط', head: '#107c41', band: '#e2f0e7', line: '#a9d4b8' },
  { id: 'blue', label: 'أزرق متوسط', head: '#2e75b6', band: '#ddebf7', line: '#9dc3e6' },
  { id: 'orange', label: 'برتقالي متوسط', head: '#c55a11', band: '#fbe5d6', line: '#f4b183' },
  { id: 'gray', label: 'رمادي متوسط', head: '#595959', band: '#ededed', line: '#bfbfbf' },
  { id: 'purple', label: 'بنفسجي متوسط', head: '#7030a0', band: '#ece2f5', line: '#c9a7e3' },
  { id: 'gold', label: 'ذهبي متوسط', head: '#bf9000', band: '#fff2cc', line: '#ffd966' },
  {
    id: 'lightGreen',
    label: 'أخضر فاتح',
    head: '#e2f0e7',
    band: '#f3f9f5',
    line: '#107c41',
    text: '#0b5a2f',
  },
  { id: 'lightBlue', label: 'أزرق فاتح', head: '#ddebf7', band: '#f2f7fc', line: '#2e75b6', text: '#1f4e79' },
  { id: 'dark', label: 'داكن', head: '#262626', band: '#d9d9d9', line: '#7f7f7f' },
]

/** What stands for the styles that are not known here, and for none. */
export const OTHER_STYLE = 'lightBlue'

/** Undefined for a table that came without a style, as long as nobody chooses one. */
export const styleOf = ({ style, fileStyle }: TableDef): string | undefined =>
  fileStyle === '' && style === OTHER_STYLE ? undefined : style

const TABLE_NAME = /^[A-Za-z_\u0600-\u06FF][A-Za-z0-9_.\u0600-\u06FF]*$/

export function validTableName(name: string): boolean {
  return TABLE_NAME.test(name)
}

export function* allTables(book: Workbook): Generator<{ sheet: Sheet; id: string; def: TableDef }> {
  for (const sheet of book.sheets()) {
    for (const [id, def] of sheet.peek('tables')?.entries() ?? []) yield { sheet, id, def }
  }
}

export function findTable(book: Workbook, name: string): { sheet: Sheet; id: string; def: TableDef } | null {
  const wanted = name.toLowerCase()
  for (const table of allTables(book)) if (table.def.name.toLowerCase() === wanted) return table
  return null
}

export function nextTableName(book: Workbook): string {
  const taken = new Set([...allTables(book)].map(({ def }) => def.name.toLowerCase()))
  let n = 1
  while (taken.has(`table${n}`)) n++
  return `Table${n}`
}

/** The rows between the titles and the totals. */
export function dataRows({ range, header, totals }: TableDef): CellRange {
  return {
    ...range,
    top: header ? range.top + 1 : range.top,
    bottom: totals ? range.bottom - 1 : range.bottom,
  }
}

/** A sheet has one filter, and it belongs to the table at whose first cell it starts. */
export function ownsFilter(sheet: Sheet, range: CellRange): boolean {
  const filter = sheet.field('filter')
  return !!filter && filter.range.top === range.top && filter.range.left === range.left
}

/** Where a formula stands: what "this row", and a column without a table's name, mean. */
export interface FormulaPlace {
  sheet: Sheet
  r: number
  c: number
}

/** The cells that a structured reference names, or null. */
export function structuredRange(
  book: Workbook,
  text: string,
  at?: FormulaPlace,
): { sheet: Sheet; range: CellRange } | null {
  const trimmed = text.trim()
  const parsed = TABLE_NAME.test(trimmed)
    ? { table: trimmed, columns: [], sections: [] }
    : parseStructRef(trimmed)
  if (!parsed) return null
  const { table: name, columns = [], sections = [] } = parsed
  const own = at?.sheet.tableAt(at.r, at.c)
  const table = name ? findTable(book, name) : own && { sheet: at!.sheet, id: own[0], def: own[1] }
  if (!table) return null
  const { sheet, def } = table
  const rows = sections.length
    ? sections.map(section => sectionRows(def, section.toLowerCase(), at?.sheet === sheet ? at.r : -1))
    : [rowsOf(dataRows(def))]
  const cols = columns.length ? columnsNamed(sheet, def, columns) : [def.range.left, def.range.right]
  if (!cols || rows.includes(null)) return null
  const bounds = rows as [number, number][]
  const range = {
    top: Math.min(...bounds.map(([top]) => top)),
    left: Math.min(...cols),
    bottom: Math.max(...bounds.map(([, bottom]) => bottom)),
    right: Math.max(...cols),
  }
  return range.bottom < range.top ? null : { sheet, range }
}

const rowsOf = ({ top, bottom }: CellRange): [number, number] => [top, bottom]

function sectionRows(def: TableDef, section: string, row: number): [number, number] | null {
  const { top, bottom } = def.range
  switch (section) {
    case 'all':
      return [top, bottom]
    case 'data':
      return rowsOf(dataRows(def))
    case 'headers':
      return [top, top]
    case 'totals':
      return [bottom, bottom]
    case 'this row': {
      const data = dataRows(def)
      return row >= data.top && row <= data.bottom ? [row, row] : null
    }
    default:
      return null
  }
}

/** The first and last of the named columns; of equal titles the last one counts. */
function columnsNamed(sheet: Sheet, { range }: TableDef, names: readonly string[]): number[] | null {
  const titles = new Map<string, number>()
  for (let c = range.left; c <= range.right; c++) {
    const title = sheet.cell(range.top, c)?.v
    if (title !== undefined) titles.set(String(title).trim().toLowerCase(), c)
  }
  const cols = names.map(name => titles.get(name.trim().toLowerCase()))
  return cols.includes(undefined) ? null : (cols as number[])
}

/** What a table gives the cell; `over` is laid over it, such as the cell's own style. Null outside the table. */
export function tableLook(
  def: TableDef,
  r: number,
  c: number,
  over?: Partial<CellStyle>,
): Partial<CellStyle> | null {
  const { range } = def
  if (!inRange(range, r, c)) return null
  const own = styleOf(def)
  if (own === undefined) return {}
  const style = TABLE_STYLES.find(({ id }) => id === own) ?? TABLE_STYLES[0]
  const line = { style: 'thin', color: style.line }
  if (def.header && r === range.top) {
    // The letters are light for the table's own fill, and could not be read on another.
    const color = over?.fill ? undefined : (style.text ?? '#ffffff')
    return { fill: style.head, ...(color && { color }), b: true, bb: line }
  }
  if (def.totals && r === range.bottom) {
    return { b: true, bt: { style: 'double', color: style.head }, fill: '#ffffff' }
  }
  const look: Partial<CellStyle> = { bb: line }
  if (def.banded && (r - dataRows(def).top) % 2 === 0) look.fill = style.band
  if (def.firstCol && c === range.left) look.b = true
  return look
}

/** The range of data rows in one column, as a totals formula reads it. */
export function columnData(def: TableDef, c: number): string {
  const { top, bottom } = dataRows(def)
  return rangeName({ top, bottom, left: c, right: c })
}

/** Points the totals of every table of the sheet at all of its data rows again. */
export function refreshTotals(sheet: Sheet): void {
  sheet.peek('tables')?.forEach(def => {
    if (!def.totals) return
    const r = def.range.bottom
    for (let c = def.range.left; c <= def.range.right; c++) {
      const cell = sheet.cell(r, c)
      const fn = /^=SUBTOTAL\(\s*(\d+)\s*,/i.exec(cell?.f ?? '')
      if (!fn) continue
      const f = `=SUBTOTAL(${fn[1]},${columnData(def, c)})`
      // It follows its records: nobody has typed it.
      if (f !== cell!.f) sheet.cells.set(key(r, c), { ...cell, f })
    }
  })
}
