// Work on the rows of a recipient list: searching, sorting and finding duplicates.
import { textOrder } from '../../../../../common/textOrder'
import { dateIn, isMonthFirst } from './dates'
import type { RecipientRow } from './recipients'

const compareTexts = textOrder({ numeric: true, sensitivity: 'base' })
const BETWEEN = '\u0001'

const searched = new WeakMap<RecipientRow, string>()

export function matchingRows(rows: RecipientRow[], search: string): RecipientRow[] {
  const wanted = search.trim().toLocaleLowerCase()
  if (!wanted) return rows
  return rows.filter(row => {
    if (!searched.has(row)) searched.set(row, row.values.join(BETWEEN).toLocaleLowerCase())
    return searched.get(row)!.includes(wanted)
  })
}

/** A column of dates by their days. */
export function sortBy(rows: readonly RecipientRow[], column: number, descending: boolean): RecipientRow[] {
  const sign = descending ? -1 : 1
  const texts = rows.map(({ values }) => values[column] ?? '')
  const monthFirst = isMonthFirst(texts)
  const days = new Map(rows.map((row, i) => [row, texts[i].trim() ? dateIn(texts[i], monthFirst) : 0]))
  const areDates = ![...days.values()].some(Number.isNaN)
  return rows.toSorted((a, b) =>
    areDates
      ? sign * (days.get(a)! - days.get(b)!)
      : sign * compareTexts(a.values[column] ?? '', b.values[column] ?? ''),
  )
}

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
