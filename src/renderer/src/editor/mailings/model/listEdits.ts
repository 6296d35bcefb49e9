// Work on the rows of a recipient list: searching, sorting and finding duplicates.
import { searchText } from '../../../lib/textSearch'
import { sortByTexts } from '../../text/model/order'
import { effectiveMatch, type FieldMatch } from './addressBlock'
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

/** The address fields that name somebody. */
const NAMES = ['first', 'middle', 'last', 'company']
// Arabic data: the word in the headings of other columns with names.
const NAME = /name|اسم/i

function columnsWithNames({ columns }: RecipientList, stored: FieldMatch): string[] {
  const match = effectiveMatch(columns, stored)
  const known = new Set(NAMES.map(field => match[field]))
  return columns.filter(column => known.has(column) || NAME.test(column))
}

/** What names each recipient, '' where nothing does: without columns for that, all letters of the row. Numbers and codes may run anew. */
const namesIn = ({ columns, rows }: RecipientList, naming: readonly string[]): string[] =>
  rows.map(({ values }) =>
    naming.length
      ? values
          .filter((_, at) => naming.includes(columns[at]))
          .map(value => value.trim())
          .join(' ')
          .trim()
      : values
          .map(value => value.replace(/[^\p{L}\p{M}]/gu, ''))
          .join(' ')
          .trim(),
  )

/** Each row by all that it says, and the second of two alike as such. */
function wholeRows({ rows }: RecipientList): string[] {
  const counts = new Map<string, number>()
  return rows.map(({ values }) => {
    const text = values.join(BETWEEN)
    const number = (counts.get(text) ?? 0) + 1
    counts.set(text, number)
    return [number, text].join(BETWEEN)
  })
}

/**
 * A list that was loaded again, without those who were left out of it before. From a file that has not changed, they are known
 * by their rows, and else by their names, as people move; where no heading tells of names, by all their words. Null where
 * these don't tell them all from others.
 */
export function leftOutAgain(
  before: RecipientList,
  now: RecipientList,
  match: FieldMatch = {},
): RecipientList | null {
  const lists = [before, now]
  const isUnchanged = before.file !== undefined && before.file.sign === now.file?.sign
  const named = lists.map(list => namesIn(list, columnsWithNames(list, match)))
  return (isUnchanged && withoutThose(before, now, lists.map(wholeRows))) || withoutThose(before, now, named)
}

/** `names` are those of the rows of both lists. */
function withoutThose(
  before: RecipientList,
  now: RecipientList,
  [old, fresh]: readonly string[][],
): RecipientList | null {
  const leftOut = new Set(old.filter((_, at) => !before.rows[at].included))
  const [were, are] = [old, fresh].map(names => names.filter(name => leftOut.has(name)))
  if (leftOut.has('') || were.length > leftOut.size || are.length > new Set(are).size) return null
  // Who isn't there may have another name now.
  const known = new Set(old)
  if (are.length < leftOut.size && fresh.some(name => !known.has(name))) return null
  const rows = now.rows.map((row, at) => (leftOut.has(fresh[at]) ? { ...row, included: false } : row))
  return { ...now, rows }
}
