// Recipient lists from tables: delimited text, or the rows of a sheet.
import { parseDelimited, separatorOf } from '../../../../../common/delimited'
import { freeName, MAX_RECIPIENTS, newRow, type RecipientList } from './recipients'

const DELIMITERS = [',', ';', '\t', '\u061b', '\u060c']

export const hasText = (row: readonly string[]): boolean => row.some(cell => cell.trim())

/** Without blank rows. */
export const readDelimited = (text: string): string[][] =>
  parseDelimited(text, separatorOf(text, DELIMITERS)).filter(hasText)

/** A single text over a row that fills every column is the table's title. */
function withoutTitle(rows: readonly string[][], width: number): readonly string[][] {
  const filled = (row: readonly string[] = []) => row.filter(cell => cell.trim()).length
  const heads = rows.findIndex(row => filled(row) !== 1)
  return width > 2 && heads > 0 && filled(rows[heads]) === width ? rows.slice(heads) : rows
}

/** The first row below a title names the columns. */
export function listFromTable(source: string, rows: readonly string[][]): RecipientList | null {
  if (!rows.length) return null
  const width = rows.reduce((most, row) => Math.max(most, row.length), 0)
  const table = withoutTitle(rows, width)
  const columns: string[] = []
  for (let at = 0; at < width; at++) columns.push(freeName(table[0][at]?.trim() || `عمود ${at + 1}`, columns))
  const recipients = table
    .slice(1, MAX_RECIPIENTS + 1)
    .map(row => newRow(columns.map((_, at) => row[at]?.trim() ?? '')))
  return { source, columns, rows: recipients, skip: null }
}
