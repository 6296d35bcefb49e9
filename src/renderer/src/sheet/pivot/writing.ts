// Writing: a PivotTable's output goes into its cells whole, or not at all.

import { roundTo } from '../../../../common/rounding'
import { cellCount } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import { differingCells, OBSTACLES, outputObstacle } from '../model/outputs'
import { sameValue } from '../model/plain'
import {
  type CellRange,
  type CellStyle,
  MAX_COLS,
  MAX_ROWS,
  type PivotDef,
  type PivotValueField,
} from '../model/records'
import { elapsedCode, showsDate, showsTime } from '../model/text/formatCodes'
import { formattedText } from '../model/text/formats'
import { contentOf, toText } from '../model/values'
import type { Sheet, Workbook } from '../model/workbook'
import { moveCharts } from './chart'
import { PERCENT, type PivotCell, PivotLayout, type PivotResult } from './layout'
import { SHOW_LABELS } from './shows'
import { columnFormat, MOST_CELLS, type PivotSource, pivotSource, SourceReader } from './source'
import { pivotOf } from './stored'
import { wordsIn } from './words'

/** Why a PivotTable was not written. */
export const PIVOT_FAILURES = {
  ...OBSTACLES,
  lost: 'لم يعد نطاق المصدر موجودًا. اختر نطاقًا آخر من «قائمة الحقول».',
  fields: 'حقوله ناقصة أو لم تعد في نطاق المصدر. اخترها من «قائمة الحقول».',
  large: 'الناتج أكبر مما يتسع له المصنف. اختر حقولًا فيها قيم مختلفة أقل.',
  locked: 'الورقة محمية.',
}
export type PivotFailure = keyof typeof PIVOT_FAILURES

/** The width in px of a text in a cell of that style. */
export type Ruler = (text: string, style: CellStyle | undefined) => number

export interface PivotOutput extends PivotResult {
  source: PivotSource
  /** With the block that it takes. */
  def: PivotDef & { out: CellRange }
}

const PADDING = 14
const WIDEST = 320
const NO_CELLS: CellRange = { top: 0, left: 0, bottom: -1, right: -1 }

/** Only reads. `here` serves a source that names no sheet. */
export function computePivot(
  book: Workbook,
  calc: Evaluator,
  here: Sheet,
  def: PivotDef,
): PivotOutput | PivotFailure {
  const source = pivotSource(book, here, def.source)
  if (!source) return 'lost'
  const fields = [...def.rows, ...def.cols, ...def.values.map(({ col }) => col)]
  if (!def.values.length || fields.some(col => col >= source.headers.length)) return 'fields'
  const layout = new PivotLayout(new SourceReader(source, calc, wordsIn(def.lang)), def)
  const { r, c } = def.at
  const out = { top: r, left: c, bottom: r + layout.height - 1, right: c + layout.width - 1 }
  if (out.bottom >= MAX_ROWS || out.right >= MAX_COLS) return 'edge'
  if (cellCount(out) > MOST_CELLS || !book.hasRoom(cellCount(out))) return 'large'
  const { stale: _, ...fresh } = def
  return { ...layout.cells(), source, def: { ...fresh, out } }
}

/** Numbers without a format have two decimals at most. */
export function briefText(cell: PivotCell, format?: string): string {
  if (typeof cell !== 'number') return toText(cell)
  return format ? formattedText(cell, format) : String(roundTo(cell, 2))
}

function widenColumns(book: Workbook, sheet: Sheet, { rows, styles, def }: PivotOutput, ruler: Ruler): void {
  for (let i = 0; i < rows[0].length; i++) {
    let widest = 0
    for (let r = 0; r < rows.length; r++) {
      const text = briefText(rows[r][i], styles[r][i]?.fmt)
      if (text) widest = Math.max(widest, ruler(text, styles[r][i]) + PADDING)
    }
    const c = def.at.c + i
    const need = Math.min(WIDEST, Math.ceil(widest))
    // Not `colWidth`, which is 0 for a hidden column.
    if (need > (sheet.cols.get(String(c))?.w ?? sheet.usualWidth)) book.setColWidth(sheet, [c], need)
  }
}

/** Stores the definition with its output. Only that of a new id may cover filled cells. */
export function writePivot(
  book: Workbook,
  sheet: Sheet,
  id: string,
  output: PivotOutput,
  ruler: Ruler,
): PivotFailure | null {
  const { rows, styles, source, def } = output
  const { out } = def
  const before = pivotOf(sheet, id)
  const obstacle = outputObstacle(sheet, out, before ? (before.out ?? NO_CELLS) : undefined, source)
  if (obstacle) return obstacle
  const writes = differingCells(sheet, out, before?.out, (r, c) => ({
    ...contentOf(rows[r - out.top][c - out.left]),
    s: styles[r - out.top][c - out.left],
  }))
  return book.transact(() => {
    if (!book.setCells(writes)) return 'locked'
    if (!sameValue(def, before)) sheet.pivots.set(id, def)
    if (before) moveCharts(book, sheet, before, def)
    widenColumns(book, sheet, output, ruler)
    return null
  })
}

/** Functions whose results are amounts like those of the source, and those that give a day of days. */
const OF_AMOUNTS = new Set(['sum', 'average', 'max', 'min'])
const OF_DAYS = new Set(['average', 'max', 'min'])

/** The format of what a field makes of values that have the format `usual`. */
function resultFormat({ fn, show = 'none' }: PivotValueField, usual: string): string | undefined {
  if (showsDate(usual)) return OF_DAYS.has(fn) && show === 'none' ? usual : undefined
  if (!OF_AMOUNTS.has(fn) || show === 'rank' || SHOW_LABELS[show].isPercent) return undefined
  return showsTime(usual) ? elapsedCode(usual) : usual
}

/** A new field shows its amounts, days and hours as the source does, until the user gives them another format. */
export function inSourceFormat(source: PivotSource, value: PivotValueField): PivotValueField {
  const usual = value.calc ? undefined : columnFormat(source, value.col)
  const { fmt, ...field } = value
  if (fmt && fmt !== usual && (!usual || fmt !== elapsedCode(usual))) return value
  const own = usual && resultFormat(value, usual)
  return own ? { ...field, fmt: own } : field
}

/** The number formats that the user has given the values on the sheet since they were written. */
function withOwnFormats(book: Workbook, sheet: Sheet, id: string, def: PivotDef): PivotDef {
  const before = pivotOf(sheet, id)
  if (!before?.out) return def
  const { out, values: shown } = before
  const source = pivotSource(book, sheet, def.source)
  const values = def.values.map(value => {
    const i = shown.findIndex(each => sameValue(fieldOf(each), fieldOf(value)))
    if (i < 0 && source) return inSourceFormat(source, value)
    if (i < 0 || value.fmt !== shown[i].fmt) return value
    const fmt = sheet.cell(out.top + 1, out.right - shown.length + 1 + i)?.s?.fmt
    const { fmt: _, ...field } = value
    return !fmt || (fmt === PERCENT && SHOW_LABELS[value.show ?? 'none'].isPercent)
      ? field
      : { ...field, fmt }
  })
  return { ...def, values }
}

const fieldOf = ({ col, fn, calc, show }: PivotDef['values'][number]) => ({ col, fn, calc, show })

/** Null when it was written; otherwise the old output stays. `def` may differ from what is stored under the id. */
export function refreshPivot(
  book: Workbook,
  calc: Evaluator,
  sheet: Sheet,
  { id, def }: { id: string; def: PivotDef },
  ruler: Ruler,
): PivotFailure | null {
  const output = computePivot(book, calc, sheet, withOwnFormats(book, sheet, id, def))
  return typeof output === 'string' ? output : writePivot(book, sheet, id, output, ruler)
}

/** With what it wrote. False when the guard keeps a cell, and then nothing changes. */
export function deletePivot(book: Workbook, sheet: Sheet, id: string): boolean {
  const writes = differingCells(sheet, null, pivotOf(sheet, id)?.out, () => null)
  return book.transact(() => {
    if (!book.setCells(writes)) return false
    sheet.pivots.delete(id)
    return true
  })
}
