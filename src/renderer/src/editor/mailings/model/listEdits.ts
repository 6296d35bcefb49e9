// Work on the rows of a recipient list: searching, sorting and finding duplicates.
import { searchText } from '../../../lib/textSearch'
import { sortByTexts } from '../../text/model/order'
import type { RecipientList, RecipientRow } from './recipients'

const BETWEEN = '\u0001'

const searched = new WeakMap<RecipientRow, string>()

export function matchingRows(rows: RecipientRow[], search: string): RecipientRow[] {
  const wanted = searchText(search.trim())
  if (!wanted) return rows
  return rows.filter(row => {
    if (!searched.has(row)) searched.set(row, searchText(row.values.join(BETWEEN)))
    return searched.get(row)!.includes(wanted)
  })
}

export const sortBy = (rows: readonly RecipientRow[], column: number, desc: boolean): RecipientRow[] =>
  sortByTexts(rows, [{ textOf: ({ values }) => values[column] ?? '', desc }])

/** Unticks every row that repeats an earlier one. */
export function findDuplicates(all: readonly RecipientRow[]): { rows: RecipientRow[]; count: number } {
  const seen = new Set<string>()
  const rows = all.map(row => {
    const text = row.values.map(value => value.trim().toLocaleLowerCase()).join(BETWEEN)
    if (seen.has(text)) return { ...row, included: false }
    seen.add(text)
    return row
  })
  return { rows, count: all.length - seen.size }
}

/** The rows by what each of them alone has in a column; null where two have the same. */
function rowsBy({ columns, rows }: RecipientList, column: string): Map<string, RecipientRow> | null {
  const at = columns.indexOf(column)
  const found = new Map(rows.flatMap(row => (row.values[at]?.trim() ? [[row.values[at].trim(), row]] : [])))
  return found.size === rows.length ? found : null
}

/**
 * A list that was loaded again, without those who were left out of it before. Null where these can't all be told from
 * others: what names them must still stand beside more of their own values than anybody else has, as running numbers may
 * name others now.
 */
export function leftOutAgain(before: RecipientList, now: RecipientList): RecipientList | null {
  if (before.rows.every(({ included }) => included)) return now
  const places = now.columns.map(column => before.columns.indexOf(column))
  const sameIn = (old: RecipientRow, row: RecipientRow) =>
    row.values.reduce((sum, value, at) => (value === old.values[places[at]] ? sum + 1 : sum), 0)
  const isHe = (old: RecipientRow, row: RecipientRow) => {
    const same = sameIn(old, row)
    return (
      now.rows.every(other => other === row || sameIn(old, other) < same) &&
      before.rows.every(other => other === old || sameIn(other, row) < same)
    )
  }
  for (const column of now.columns) {
    const [old, fresh] = [rowsBy(before, column), rowsBy(now, column)]
    if (!old || !fresh) continue
    const isUnchanged = ([name, row]: [string, RecipientRow]) =>
      old.has(name) && sameIn(old.get(name)!, row) === now.columns.length
    const leftOut = [...old].filter(([, { included }]) => !included)
    const areGone = leftOut.some(([name]) => !fresh.has(name))
    if (areGone && ![...fresh].every(isUnchanged)) continue
    if (!leftOut.every(([name, row]) => !fresh.has(name) || isHe(row, fresh.get(name)!))) continue
    const names = new Set(leftOut.map(([name]) => fresh.get(name)))
    return { ...now, rows: now.rows.map(row => (names.has(row) ? { ...row, included: false } : row)) }
  }
  return null
}
