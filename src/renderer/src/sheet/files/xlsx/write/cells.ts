// A sheet's rows and columns with their cells.

import { escapeXml } from '../../../../office'
import { colName, inRange } from '../../../model/address'
import { type CellValue, DEFAULT_COL_WIDTH } from '../../../model/records'
import { LOSSES } from '../../losses'
import { tag, tagIfAny } from '../../markup'
import type { CellRows, SheetSnapshot, WrittenCell } from '../../snapshot'
import { areaName, type BookContext, fileText } from './context'
import type { FileTable } from './tables'

export const pxToWidth = (px: number): number => Math.max(0, (px - 5) / 7)
export const pxToPt = (px: number): number => (px * 72) / 96

export function columnsXml({ cols }: SheetSnapshot): string {
  const columns = Object.entries(cols).map(([c, { w, hidden }]) => {
    if (w === undefined && !hidden) return ''
    const n = Number(c) + 1
    return tag('col', { min: n, max: n, width: pxToWidth(w ?? DEFAULT_COL_WIDTH), hidden, customWidth: true })
  })
  return tagIfAny('cols', {}, columns.join(''))
}

export function rowsXml(
  sheet: SheetSnapshot,
  cells: CellRows,
  tables: readonly FileTable[],
  context: BookContext,
): string {
  const filtered = new Set(sheet.filtered)
  for (const r of [...Object.keys(sheet.rows), ...filtered]) cells.rows[Number(r)] ??= []
  const letters = Array.from({ length: cells.width }, (_, c) => colName(c))
  const rows: string[] = []
  cells.rows.forEach((row, r) => {
    const { h, hidden } = sheet.rows[r] ?? {}
    const written: string[] = []
    row.forEach((cell, c) => {
      const table = cell.f ? tables.find(({ def }) => inRange(def.range, r, c)) : undefined
      written.push(cellXml(cell, letters[c] + (r + 1), table, context))
    })
    const attributes = { r: r + 1, ht: h && pxToPt(h), hidden: hidden || filtered.has(r), customHeight: !!h }
    rows.push(tag('row', attributes, written.join('')))
  })
  return tag('sheetData', {}, rows.join(''))
}

function cellXml(
  cell: WrittenCell,
  name: string,
  table: FileTable | undefined,
  context: BookContext,
): string {
  const { value, f, s, spill } = cell
  const head = s ? `<c r="${name}" s="${context.styles.cell(s)}"` : `<c r="${name}"`
  const formula = f && context.formulas.ofCell(cell, table)
  if (formula) {
    const { text, isArray } = formula
    const kind = isArray ? ` t="array" ref="${spill ? areaName(spill) : name}"` : ''
    const [type, result] = resultOf(value)
    return `${head}${type}${isArray ? ' cm="1"' : ''}><f${kind}>${escapeXml(text)}</f>${result}</c>`
  }
  if (f) context.lost.add(LOSSES.formulas)
  if (value === null) return s ? `${head}/>` : ''
  if (typeof value === 'string') return `${head} t="s"><v>${context.strings.of(value)}</v></c>`
  const [type, result] = resultOf(value)
  return `${head}${type}>${result}</c>`
}

function resultOf(value: CellValue): [type: string, element: string] {
  if (value === null) return ['', '']
  if (typeof value === 'number') return ['', `<v>${value}</v>`]
  if (typeof value === 'boolean') return [' t="b"', `<v>${Number(value)}</v>`]
  if (typeof value === 'string') return [' t="str"', `<v>${escapeXml(fileText(value))}</v>`]
  return [' t="e"', `<v>${escapeXml(value.message)}</v>`]
}
