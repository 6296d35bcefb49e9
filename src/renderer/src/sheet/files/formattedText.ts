// Formatted text files: a sheet as columns padded with blanks.

import type { Calc } from '../calc'
import type { Steps } from '../model/slices'
import type { Workbook } from '../model/workbook'
import { bomUtf8 } from './delimitedText'
import { gridOf, ROWS_AT_ONCE, shown } from './plainText'

/**
 * Counts code points, so a character stored as two UTF-16 units is padded as one.
 */
const lengthOf = (text: string) => [...text].length

export function* writePrn(book: Workbook, calc: Calc, sheetId: string): Steps<Uint8Array> {
  const sheet = book.sheet(sheetId)
  if (!sheet) throw new Error('no such sheet')
  const { rows, cols } = gridOf(sheet, calc)
  const texts: string[][] = []
  for (let r = 0; r < rows; r++) {
    if (r % ROWS_AT_ONCE === 0) yield r / rows
    texts.push(Array.from({ length: cols }, (_, c) => shown(calc, sheet, r, c)))
  }
  // Needs the texts of all rows first. An empty column still gets a width of 1.
  const widths = Array.from({ length: cols }, (_, c) =>
    texts.reduce((most, row) => Math.max(most, lengthOf(row[c])), 1),
  )
  const lines = texts.map((row, r) => {
    const fields = row.map((text, c) => {
      // Numbers go to the right edge, judged by the cell's value and not its text: 0.5 shown as
      // "50%" counts as a number.
      const blanks = ' '.repeat(widths[c] - lengthOf(text))
      return typeof calc.value(sheet, r, c) === 'number' ? blanks + text : text + blanks
    })
    return fields.join(' ').trimEnd()
  })
  return bomUtf8(`${lines.join('\r\n')}\r\n`)
}
