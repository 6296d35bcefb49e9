// Recipient lists from tables: delimited text, or the rows of a sheet.
import { freeName, MAX_RECIPIENTS, newRow, type RecipientList } from './recipients'

const DELIMITERS = [',', ';', '\t', '\u061b', '\u060c']

export const hasText = (row: readonly string[]): boolean => row.some(cell => cell.trim())

function delimiterOf(text: string): string {
  const [line] = text.split('\n', 1)
  const count = (delimiter: string) => line.split(delimiter).length
  return DELIMITERS.reduce((best, other) => (count(other) > count(best) ? other : best))
}

/** Blank rows are dropped. A quote that never closes holds the rest of the text. */
export function parseDelimited(text: string): string[][] {
  const delimiter = delimiterOf(text)
  const rows: string[][] = [[]]
  let cell = ''
  let isQuoted = false
  const endCell = () => {
    rows.at(-1)!.push(cell)
    cell = ''
  }
  for (let at = 0; at < text.length; at++) {
    const char = text[at]
    if (isQuoted) {
      if (char !== '"') cell += char
      else if (text[at + 1] === '"') cell += text[at++]
      else isQuoted = false
    } else if (char === '"' && !cell) isQuoted = true
    else if (char === delimiter) endCell()
    else if (char === '\n' || char === '\r') {
      endCell()
      rows.push([])
    } else cell += char
  }
  endCell()
  return rows.filter(hasText)
}

/** The first row names the columns. */
export function listFromTable(source: string, table: readonly string[][]): RecipientList | null {
  if (!table.length) return null
  const width = table.reduce((most, row) => Math.max(most, row.length), 0)
  const columns: string[] = []
  for (let at = 0; at < width; at++) columns.push(freeName(table[0][at]?.trim() || `عمود ${at + 1}`, columns))
  const rows = table
    .slice(1, MAX_RECIPIENTS + 1)
    .map(row => newRow(columns.map((_, at) => row[at]?.trim() ?? '')))
  return { source, columns, rows, skip: null }
}
