// Formatted text files: a sheet as columns padded with blanks.

import type { Calc } from '../calc'
import type { Workbook } from '../model/workbook'
import { bomUtf8 } from './delimitedText'
import { gridOf, shown } from './plainText'

const lengthOf = (text: string) => [...text].length

export function writePrn(book: Workbook, calc: Calc, sheetId: string): Uint8Array {
  const sheet = book.sheet(sheetId)
  if (!sheet) throw new Error('no such sheet')
  const { rows, cols } = gridOf(sheet, calc)
  const texts = Array.from({ length: rows }, (_, r) =>
    Array.from({ length: cols }, (__, c) => shown(calc, sheet, r, c)),
  )
  const widths = Array.from({ length: cols }, (_, c) =>
    texts.reduce((most, row) => Math.max(most, lengthOf(row[c])), 1),
  )
  const lines = texts.map((row, r) => {
    const fields = row.map((text, c) => {
      const blanks = ' '.repeat(widths[c] - lengthOf(text))
      return typeof calc.value(sheet, r, c) === 'number' ? blanks + text : text + blanks
    })
    return fields.join(' ').trimEnd()
  })
  return bomUtf8(`${lines.join('\r\n')}\r\n`)
}
