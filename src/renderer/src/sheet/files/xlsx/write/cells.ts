// A sheet's rows and columns with their cells.

import { escapeXml, signedAddress } from '../../../../office'
import { cellName } from '../../../model/address'
import { sameValue } from '../../../model/plain'
import {
  type CellStyle,
  type CellValue,
  type ColProps,
  DEFAULT_COL_WIDTH,
  LONGEST_TEXT,
  MAX_COLS,
} from '../../../model/records'
import { LOSSES } from '../../losses'
import { type Attributes, tag, tagIfAny } from '../../markup'
import type { CellRows, SheetSnapshot, WrittenCell } from '../../snapshot'
import { unfilled } from '../formulas'
import { PAST_END } from '../sheet'
import { areaName, type BookContext, fileText } from './context'
import { placeDataTables } from './dataTables'
import type { FileTable } from './tables'

/**
 * 75 px come out as 10. Anything up to 5 px gives 0, since a width below zero would make no sense.
 */
export const pxToWidth = (px: number): number => Math.max(0, (px - 5) / 7)
/**
 * A row of 20 px is 15 points high.
 */
export const pxToPt = (px: number): number => (px * 72) / 96

/**
 * An empty style counts as none here, so a column or row gets no look for it. `cellXml` differs:
 * there even an empty style gets a number.
 */
const lookOf = (style: CellStyle | undefined, { styles }: BookContext) =>
  style && Object.keys(style).length ? styles.cell(style) : undefined

/** Columns side by side that are alike stand in one element. */
export function columnsXml(
  { cols, style, colW = DEFAULT_COL_WIDTH }: SheetSnapshot,
  context: BookContext,
): string {
  const columns: { min: number; max: number; attributes: Attributes }[] = []
  // What a column does not say itself comes from the sheet: a column that is only hidden still
  // carries the sheet's width and style.
  const add = (min: number, max: number, { w = colW, auto, hidden, lvl, s = style }: ColProps) => {
    const attributes = {
      ...{ width: pxToWidth(w), style: lookOf(s, context) },
      ...{ hidden, bestFit: auto, customWidth: true, outlineLevel: lvl },
    }
    const last = columns.at(-1)
    // Reading keeps sizes only so far past the first column of an element.
    const isNear = hidden || (last && max - last.min < PAST_END)
    // Only a column that directly follows the last element and equals it in all attributes may
    // extend it. Hidden ones join at any distance, since they have no size to lose.
    if (last?.max === min - 1 && isNear && sameValue(last.attributes, attributes)) last.max = max
    else columns.push({ min, max, attributes })
  }
  // The first column that has no element yet, counted from 1. `addRest` fills the gap up to the
  // next column of its own, but only where the sheet has a style that the gap must show.
  let next = 1
  const addRest = (max: number) => style && next <= max && add(next, max, {})
  // Keys that are whole numbers come in ascending order, which `next` relies on. With a sheet
  // style and only index 3 set, columns 1 to 3 are filled, then 4 is added and `next` is 5.
  for (const [c, props] of Object.entries(cols)) {
    const n = Number(c) + 1
    // A column that says nothing but `auto` is passed over without moving `next`, so it falls into
    // the following gap.
    if (props.w === undefined && !props.hidden && !props.s && !props.lvl) continue
    addRest(n - 1)
    add(n, n, props)
    next = n + 1
  }
  addRest(MAX_COLS)
  const list = columns.map(({ min, max, attributes }) => tag('col', { min, max, ...attributes }))
  return tagIfAny('cols', {}, list.join(''))
}

export function rowsXml(
  sheet: SheetSnapshot,
  cells: CellRows,
  tables: readonly FileTable[],
  context: BookContext,
): string {
  placeDataTables(sheet, cells)
  const filtered = new Set(sheet.filtered)
  // Rows that have only a height, a style or a filter hiding them need an empty list, because
  // `forEach` passes over the holes of the array. This changes the caller's `cells`.
  for (const r of [...Object.keys(sheet.rows), ...filtered]) cells.rows[Number(r)] ??= []
  // Cells without a look of their own have that of their column in LibreOffice, unless they say that they are plain.
  const hasLooks =
    !!sheet.style || [sheet.cols, sheet.rows].some(lines => Object.values(lines).some(({ s }) => s))
  // The empty style is truthy, so `cellXml` writes its number and the cell does not take on the
  // look of its column.
  const plain = hasLooks ? { s: {} } : undefined
  const rows: string[] = []
  cells.rows.forEach((row, r) => {
    context.onRow?.()
    const { h, auto, hidden, s, lvl } = sheet.rows[r] ?? {}
    const look = lookOf(s, context)
    const written: string[] = []
    row.forEach((own, c) => {
      const cell = own.s ? own : { ...own, ...plain }
      const xml = cellXml(cell, r, c, tables, context)
      // A formula that cannot be held is noted by its address, and the cell is written a second
      // time without it, as its bare value. That second call has no `f` and so cannot return null.
      if (xml === null) context.valuesOnly.push(`${sheet.name}!${cellName(r, c)}`)
      written.push(xml ?? cellXml({ ...cell, f: undefined }, r, c, tables, context)!)
    })
    // Rows hidden by a filter are written as hidden too. A height that was found automatically is
    // written, but not marked as set by hand.
    const attributes = {
      r: r + 1,
      s: look,
      customFormat: !!look,
      ht: h && pxToPt(h),
      hidden: hidden || filtered.has(r),
      customHeight: !!h && !auto,
      outlineLevel: lvl,
    }
    rows.push(tag('row', attributes, written.join('')))
  })
  return tag('sheetData', {}, rows.join(''))
}

/** Null for a formula that the file cannot hold. */
export function cellXml(
  cell: WrittenCell,
  r: number,
  c: number,
  tables: readonly FileTable[],
  context: BookContext,
): string | null {
  // The cases go by rank: a formula, ready formula XML, a picture, nothing, a text, then the other
  // values. The first that fits decides.
  const { value, f, s, spill, formulaXml } = cell
  const name = cellName(r, c)
  const head = s ? `<c r="${name}" s="${context.styles.cell(s)}"` : `<c r="${name}"`
  // When `unfilled` gives an older form of the formula, that one is written as an array over the
  // spill area, without the `cm` mark that other arrays get.
  const old = f && spill && unfilled(f, spill)
  const formula = f && context.formulas.ofCell(old ? { ...cell, f: old } : cell, r, c, tables)
  if (formula) {
    const { text, isArray } = formula
    const kind = isArray ? ` t="array" ref="${spill ? areaName(spill) : name}"` : ''
    const [type, result] = resultOf(value)
    return `${head}${type}${isArray && !old ? ' cm="1"' : ''}><f${kind}>${escapeXml(text)}</f>${result}</c>`
  }
  // There was a formula, but the writer had no text for it. The caller has to handle this before
  // any value is written.
  if (f) return null
  if (formulaXml) {
    const [type, result] = resultOf(value)
    return `${head}${type}>${formulaXml}${result}</c>`
  }
  // Only a file with pictures in its cells has numbers for them. Without one, the cell goes on to
  // be written by its value.
  const picture = cell.pic && context.cellPictures?.get(signedAddress(cell.pic))
  if (picture) return `${head} t="e" vm="${picture}"><v>#VALUE!</v></c>`
  // An empty cell is worth an element only for its look.
  if (value === null) return s ? `${head}/>` : ''
  if (typeof value === 'string') {
    // The text is cut to the longest allowed length. `lost` is a set, so many such cells still
    // give one entry.
    if (value.length > LONGEST_TEXT) context.lost.add(LOSSES.longTexts)
    return `${head} t="s"><v>${context.strings.of(value.slice(0, LONGEST_TEXT))}</v></c>`
  }
  const [type, result] = resultOf(value)
  return `${head}${type}>${result}</c>`
}

/**
 * The type starts with a space because it is put straight behind the cell's other attributes. True
 * gives ` t="b"` and 1. Texts get here only as results of formulas, since `cellXml` sends plain
 * ones to the shared strings.
 */
function resultOf(value: CellValue): [type: string, element: string] {
  if (value === null) return ['', '']
  if (typeof value === 'number') return ['', `<v>${value}</v>`]
  if (typeof value === 'boolean') return [' t="b"', `<v>${Number(value)}</v>`]
  if (typeof value === 'string') return [' t="str"', `<v>${escapeXml(fileText(value))}</v>`]
  return [' t="e"', `<v>${escapeXml(value.message)}</v>`]
}
