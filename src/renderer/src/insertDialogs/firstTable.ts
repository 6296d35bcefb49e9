// Of a sheet with several tables, the first one with figures.

import { cellNumber } from '../drawing/charts'

type Rows = readonly (readonly string[])[]

const isBlank = (row: readonly string[]) => !row.some(text => text.trim())

/** Behind an empty row, names begin another table: what has figures may go on. */
const isOfNames = (row: readonly string[]) => {
  const [, ...others] = row.filter(text => text.trim())
  return others.length > 0 && others.every(text => cellNumber(text) === null)
}

const hasFigures = ([, ...rows]: Rows) =>
  rows.some(row => row.filter(text => text.trim()).some((text, i) => i && cellNumber(text) !== null))

/** `gaps` are the rows that stand behind empty ones which are left out. */
export function firstOfRows<Row extends readonly string[]>(
  rows: readonly Row[],
  gaps: readonly number[] = [],
): readonly Row[] {
  const begins = rows.flatMap((row, i) => {
    const isApart = i > 0 && (gaps.includes(i) || isBlank(rows[i - 1]))
    return !i || (isApart && isOfNames(row)) ? i : []
  })
  const tables = begins.map((from, i) => rows.slice(from, begins[i + 1]))
  const table = tables.length > 1 && tables.find(hasFigures)
  return table ? table.filter(row => !isBlank(row)) : rows
}

const turned = (rows: Rows): string[][] => (rows[0] ?? []).map((_text, i) => rows.map(row => row[i] ?? ''))

/** Of those beside each other. */
export const firstOfColumns = (rows: Rows): string[][] => turned(firstOfRows(turned(rows)))
