// Recipient lists from tables: delimited text, or the rows of a sheet.
import { parseDelimited, parted } from '../../../../../common/delimited'
import { tr } from '../../../i18n'
import { freeName, MAX_RECIPIENTS, newRow, type RecipientList } from './recipients'

const DELIMITERS = [',', ';', '\t', '\u061b', '\u060c']

export const hasText = (row: readonly string[]): boolean => row.some(cell => cell.trim())

/** Without blank rows. */
export function readDelimited(text: string): string[][] {
  const { text: table, separator } = parted(text, DELIMITERS)
  return parseDelimited(table, separator).filter(hasText)
}

/** Amounts, shares and days, in digits of either kind. */
const AMOUNT = /^[\p{Nd}\s.,٫٬/%٪:+-]+$/u

/** Rows that names of columns take at most. */
const MOST_HEADINGS = 3

/**
 * The names of the columns, and how many rows end with them. Above names for every column, a single text is the table's title;
 * weights and dates belong to the columns. Under merged cells names go on in a row that leaves the first column empty.
 */
function headingsOf(rows: readonly string[][], width: number): { names: readonly string[]; end: number } {
  const filled = (row: readonly string[]) => row.filter(cell => cell.trim())
  const hasAmount = (row: readonly string[]) => filled(row).some(cell => AMOUNT.test(cell))
  const isTitle = (row: readonly string[]) => filled(row).length < 2
  const first = rows.findIndex(row => !isTitle(row) && !(filled(row).length < width && hasAmount(row)))
  const plain = { names: rows[0], end: 1 }
  if (width < 3 || first < 0) return plain
  const isBelowTitles = rows.slice(0, first).every(isTitle)
  if (!isBelowTitles && hasAmount(rows[first])) return plain
  let names: readonly string[] = Array(width).fill('')
  for (const [i, row] of rows.slice(first, first + MOST_HEADINGS).entries()) {
    if (i > 0 && (row[0]?.trim() || hasAmount(row))) break
    names = names.map((name, at) => row[at]?.trim() || name)
    if (names.every(Boolean)) return { names, end: first + i + 1 }
  }
  return plain
}

/** The columns up to the first empty one: what stands beside a list has names of its own, and may leave some out. */
function ownColumns(rows: readonly string[][], width: number): [start: number, end: number] {
  const isEmpty = (at: number) => !rows.some(row => row[at]?.trim())
  let start = 0
  while (start < width && isEmpty(start)) start++
  let end = start
  while (end < width && !isEmpty(end)) end++
  return [start, end]
}

export function listFromTable(source: string, rows: readonly string[][]): RecipientList | null {
  if (!rows.length) return null
  const width = rows.reduce((most, row) => Math.max(most, row.length), 0)
  const [left, right] = ownColumns(rows, width)
  const own = headingsOf(
    rows.map(row => row.slice(left, right)),
    right - left,
  )
  const { end } = own
  const names = [...Array(left).fill(''), ...own.names, ...rows[end - 1].slice(right)]
  const columns: string[] = []
  for (let at = 0; at < width; at++)
    columns.push(freeName(names[at]?.trim() || `${tr('عمود')} ${at + 1}`, columns))
  const recipients = rows
    .slice(end, end + MAX_RECIPIENTS)
    .map(row => newRow(columns.map((_, at) => row[at]?.trim() ?? '')))
  return { source, columns, rows: recipients, skip: null }
}
