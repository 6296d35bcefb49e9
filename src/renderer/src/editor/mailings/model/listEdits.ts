// Work on the rows of a recipient list: searching, sorting and finding duplicates.
import { searchText } from '../../../lib/textSearch'
import { sortByTexts } from '../../text/model/order'
import type { RecipientRow } from './recipients'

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
