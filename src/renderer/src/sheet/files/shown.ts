// Shown texts: what a sheet's cells look like as plain text, for the formats that hold nothing else.

import type { Calc } from '../calc'
import { formattedText } from '../model/formats'
import { shownFormat, shownText } from '../model/shown'
import { usedEndWithSpills } from '../model/spilled'
import { toText } from '../model/values'
import type { Sheet, Workbook } from '../model/workbook'

/** From the first cell to the last row and the last column that hold anything, spilled values too. */
export interface UsedGrid {
  sheet: Sheet
  rows: number
  cols: number
}

export function gridOf(sheet: Sheet, calc: Calc): UsedGrid {
  const { row, col } = usedEndWithSpills(sheet, calc)
  return { sheet, rows: row + 1, cols: col + 1 }
}

export function shown(calc: Calc, sheet: Sheet, r: number, c: number): string {
  return shownText(sheet, calc, r, c)
}

const LINE_END = '\r\n'

/** General shows ten digits. In a file the others would be lost for good: those of a barcode, for one. */
function fieldText(calc: Calc, sheet: Sheet, r: number, c: number): string {
  const value = calc.value(sheet, r, c)
  const format = shownFormat(sheet, calc, r, c) || 'General'
  return typeof value === 'number' && format === 'General' ? toText(value) : formattedText(value, format)
}

/** Rows of shown texts, with numbers in full; `separator` is one character. */
export function delimited(book: Workbook, calc: Calc, sheetId: string, separator: string): string {
  const sheet = book.sheet(sheetId)
  if (!sheet) throw new Error('no such sheet')
  const { rows, cols } = gridOf(sheet, calc)
  const needsQuotes = new RegExp(`["\\r\\n${separator}]`)
  const lines: string[] = []
  for (let r = 0; r < rows; r++) {
    const fields: string[] = []
    for (let c = 0; c < cols; c++) {
      const text = fieldText(calc, sheet, r, c)
      fields.push(needsQuotes.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
    }
    lines.push(fields.join(separator))
  }
  return lines.join(LINE_END) + LINE_END
}
