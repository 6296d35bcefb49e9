// Shown texts: what a sheet's cells look like as plain text, for the formats that hold nothing else.

import { isDateFormat, parseValue } from 'numfmt'
import type { Calc } from '../calc'
import { unkey } from '../model/address'
import type { TextFileManner } from '../model/records'
import { isFilled } from '../model/regions'
import { FORMULA_STEP, part, STEP, type Steps } from '../model/slices'
import { usedEndWithSpills } from '../model/spilled'
import { shownFormat, shownText } from '../model/text/cellText'
import { formattedText, SYSTEM_ORDER } from '../model/text/formats'
import { toText } from '../model/values'
import type { Sheet, Workbook } from '../model/workbook'

/** From the first cell to the last row and the last column that hold anything, spilled values too. */
export interface UsedGrid {
  sheet: Sheet
  rows: number
  cols: number
}

export function gridOf(sheet: Sheet, calc: Calc, end = sheet.usedEnd()): UsedGrid {
  const { row, col } = usedEndWithSpills(sheet, calc, end)
  return { sheet, rows: row + 1, cols: col + 1 }
}

/** Without the cells at the end that have only a look: a text file would have empty records for them. */
function filledEnd(sheet: Sheet): { row: number; col: number } {
  let { row, col } = sheet.usedEnd()
  const isRowFilled = (r: number) => {
    for (let c = 0; c <= col; c++) if (isFilled(sheet.cell(r, c))) return true
    return false
  }
  const isColumnFilled = (c: number) => {
    for (let r = 0; r <= row; r++) if (isFilled(sheet.cell(r, c))) return true
    return false
  }
  while (row >= 0 && !isRowFilled(row)) row--
  while (col >= 0 && !isColumnFilled(col)) col--
  return { row, col }
}

export function shown(calc: Calc, sheet: Sheet, r: number, c: number): string {
  return shownText(sheet, calc, r, c)
}

const LINE_END = '\r\n'
export const ROWS_AT_ONCE = 64

/** General shows ten digits. In a file the others would be lost for good: those of a barcode, for one. */
function fieldText(
  calc: Calc,
  sheet: Sheet,
  r: number,
  c: number,
  { decimal = '.', secondsDecimal = decimal }: Partial<TextFileManner> = {},
): string {
  const value = calc.value(sheet, r, c)
  const format = shownFormat(sheet, calc, r, c) || 'General'
  if (typeof value !== 'number') return formattedText(value, format)
  const text = format === 'General' ? toText(value) : formattedText(value, format)
  if (isDateFormat(format)) return text.replace(/(:\d\d:\d\d)\.(?=\d)/, `$1${secondsDecimal}`)
  if (decimal === '.') return text
  return text.replace(/[.,](?=\d)/g, sign => (sign === '.' ? ',' : '.'))
}

const NUMERIC_DATE = /^\d{1,2}([/.-])\d{1,2}\1\d{2,4}(?: |$)/

/** Columns in which a shown date would be read as another day or as a text: there they are written year first. */
function* misreadColumns(
  calc: Calc,
  sheet: Sheet,
  { decimal, order = SYSTEM_ORDER, hasDottedDates }: Partial<TextFileManner> = {},
): Steps<Set<number>> {
  // Where commas are decimal, dates have dots and the day in front.
  const hasDots = hasDottedDates || decimal === ','

  const columns = new Set<number>()
  let [count, done] = [0, 0]
  for (const [k, { v, f }] of sheet.cells.entries()) {
    done++
    count += f ? STEP / FORMULA_STEP : 1
    if (count >= STEP) {
      count = 0
      yield done / sheet.cells._map.size
    }
    const [r, c] = unkey(k)
    const code = !columns.has(c) && (typeof v === 'number' || f) && shownFormat(sheet, calc, r, c)
    if (!code || !/[dy]/i.test(code)) continue
    const value = calc.value(sheet, r, c)
    const text = typeof value === 'number' ? fieldText(calc, sheet, r, c) : ''
    if (!NUMERIC_DATE.test(text) || (hasDots && /^\d+\./.test(text))) continue
    const read = parseValue(text, { locale: order })?.value
    if (typeof read !== 'number' || Math.floor(read) !== Math.floor(value as number)) columns.add(c)
  }
  return columns
}

function yearFirst(value: number, shownText: string): string {
  const [minutes, seconds, sign = '', parts = ''] = /:\d\d(:\d\d(?:([.,])(\d+))?)?/.exec(shownText) ?? []
  const code = seconds ? `:ss${sign && `.${'0'.repeat(parts.length)}`}` : ''
  const text = formattedText(value, minutes ? `yyyy-mm-dd hh:mm${code}` : 'yyyy-mm-dd')
  return text.replace('.', sign)
}

/** Rows of shown texts, with numbers in full; `separator` is one character. */
export function* delimited(book: Workbook, calc: Calc, sheetId: string, separator: string): Steps<string> {
  const sheet = book.sheet(sheetId)
  if (!sheet) throw new Error('no such sheet')
  const { rows, cols } = gridOf(sheet, calc, filledEnd(sheet))
  // A single column has no separator: a reader would take one from its texts.
  const needsQuotes = new RegExp(`["\\r\\n${cols > 1 ? separator : ',;\\t|'}]`)
  const manner = book.prop('textFile')
  const misread = yield* part(misreadColumns(calc, sheet, manner), 0, 0.5)
  const lines: string[] = []
  for (let r = 0; r < rows; r++) {
    if (r % ROWS_AT_ONCE === 0) yield 0.5 + (0.5 * r) / rows
    const fields: string[] = []
    for (let c = 0; c < cols; c++) {
      let text = fieldText(calc, sheet, r, c, manner)
      if (misread.has(c) && NUMERIC_DATE.test(text)) {
        const value = calc.value(sheet, r, c)
        if (typeof value === 'number') text = yearFirst(value, text)
      }
      fields.push(needsQuotes.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
    }
    lines.push(fields.join(separator))
  }
  return lines.join(LINE_END) + LINE_END
}
