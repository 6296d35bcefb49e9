// Steps: rows are filtered, sorted, freed of duplicates and cut to the chosen columns, in that order.

import { cellOrder } from '../../../../common/textOrder'
import { tr } from '../../i18n/words'
import { colName } from '../model/address'
import type { QueryDef, QuerySteps } from '../model/records'
import { titleKey } from '../model/references'
import { latinNumber } from '../model/text/entry'
import { type DateOrder, type DateOrders, readDate } from '../model/text/typedDates'
import { mannersOf } from '../model/text/typedFields'
import { readNumber } from '../model/text/typedNumbers'
import type { TextRows } from './readers'

export type QueryFilter = NonNullable<QuerySteps['filters']>[number]

/** With its year: a pair of numbers is rather a size or a score. */
const DAY = /^\d{1,4}([/.-])\d{1,2}\1\d{1,4}(?: |$)/

/**
 * Days are numbers too, as in the cells that are loaded. NaN for a text that is none; the empty text is 0. What somebody has
 * typed may have a decimal comma, as in a cell; the source's have become points.
 */
function numberOf(text: string, dates?: DateOrders, isTyped = false): number {
  const plain = latinNumber(text).trim()
  if (!plain) return 0
  const read =
    readNumber(plain, isTyped ? undefined : '.') ?? (DAY.test(plain) ? readDate(plain, dates) : null)
  return read?.value ?? Number.NaN
}

/** NaN for a word beside a number that is asked for: "n.d." is neither more nor less than 5. */
function order(a: string, b: string, dates?: DateOrders): number {
  const [own, wanted] = [numberOf(a, dates), numberOf(b, dates, true)]
  const isAmount = b.trim() && !Number.isNaN(wanted)
  return isAmount || !Number.isNaN(own - wanted) ? own - wanted : Number(a > b) - Number(a < b)
}

interface FilterOp {
  label: string
  en: string
  /** `dates`: how those of the column are written. */
  keeps: (text: string, value: string, dates?: DateOrders) => boolean
}

export const FILTER_OPS: Readonly<Record<QueryFilter['op'], FilterOp>> = {
  eq: { label: 'يساوي', en: 'Equal to', keeps: (a, b) => a.toLowerCase() === b.toLowerCase() },
  ne: { label: 'لا يساوي', en: 'Not equal to', keeps: (a, b) => a.toLowerCase() !== b.toLowerCase() },
  contains: {
    label: 'يحتوي على',
    en: 'Contains',
    keeps: (a, b) => a.toLowerCase().includes(b.toLowerCase()),
  },
  gt: { label: 'أكبر من', en: 'Greater than', keeps: (a, b, dates) => order(a, b, dates) > 0 },
  lt: { label: 'أصغر من', en: 'Less than', keeps: (a, b, dates) => order(a, b, dates) < 0 },
  notempty: { label: 'غير فارغ', en: 'Is not blank', keeps: text => !!text.trim() },
}

function filtered(rows: TextRows, { col, op, value }: QueryFilter, dates?: DateOrders): TextRows {
  if (!Object.hasOwn(FILTER_OPS, op)) return []
  return rows.filter(row => FILTER_OPS[op].keeps(row[col] ?? '', value, dates))
}

function sorted(
  rows: TextRows,
  { col, desc }: NonNullable<QuerySteps['sort']>,
  dates?: DateOrders,
): TextRows {
  const compare = cellOrder()
  const keyed = rows.map(row => ({ row, text: row[col] ?? '', number: numberOf(row[col] ?? '', dates) }))
  keyed.sort((a, b) => {
    const difference = a.number - b.number
    return (Number.isNaN(difference) ? compare(a.text, b.text) : difference) * (desc ? -1 : 1)
  })
  return keyed.map(({ row }) => row)
}

function distinct(rows: TextRows): TextRows {
  const seen = new Set<string>()
  return rows.filter(row => seen.size < seen.add(JSON.stringify(row)).size)
}

export function titlesOf(rows: TextRows, header: boolean): string[] {
  const width = rows.reduce((most, row) => Math.max(most, row.length), 0)
  const titleOf = (c: number) => (header ? (rows[0][c] ?? '') : `${tr('العمود')}${c + 1}`)
  return Array.from({ length: width }, (_, c) => titleOf(c))
}

/** Columns that are called the same are told apart by their order. */
function namesOf(titles: readonly string[]): string[] {
  const counts = new Map<string, number>()
  return titles.map(title => {
    const name = titleKey(title)
    const count = (counts.get(name) ?? 0) + 1
    counts.set(name, count)
    return `${count} ${name}`
  })
}

/**
 * Steps number the columns as the source had them when they were chosen, with these `headings`: here they are as it has them
 * now. What needs a column that it has no more is left out, and named in `gone`.
 */
export function followHeadings(
  { header, headings, steps }: Pick<QueryDef, 'header' | 'headings' | 'steps'>,
  titles: readonly string[],
): { steps: QuerySteps; gone: string[] } {
  if (!header || !headings) return { steps, gone: [] }
  const [before, now] = [namesOf(headings), namesOf(titles)]
  const gone = new Set<string>()
  const follow = (col: number) => {
    // A column that it had not even then is empty.
    const to = col < before.length ? now.indexOf(before[col]) : titles.length
    if (to < 0) gone.add(headings[col] || colName(col))
    return to
  }
  const { filters, sort, cols } = steps
  const isThere = ({ col }: { col: number }) => col >= 0
  const sorted = sort && { ...sort, col: follow(sort.col) }
  const followed: QuerySteps = {
    ...steps,
    ...(filters && { filters: filters.map(each => ({ ...each, col: follow(each.col) })).filter(isThere) }),
    ...(sort && { sort: sorted && isThere(sorted) ? sorted : undefined }),
    ...(cols && { cols: cols.map(follow).filter(col => col >= 0) }),
  }
  return { steps: followed, gone: [...gone] }
}

/** The titles, then the rows that are left; all of one length. `order` is that of dates which leave it open. */
export function applySteps(rows: TextRows, header: boolean, steps: QuerySteps, order?: DateOrder): TextRows {
  const titles = titlesOf(rows, header)
  const { filters = [], sort } = steps
  const isOrdered = sort || filters.some(({ op }) => op === 'gt' || op === 'lt')
  const manners = isOrdered ? mannersOf(rows, undefined, order) : []
  let body = header ? rows.slice(1) : rows
  for (const filter of filters) body = filtered(body, filter, manners[filter.col])
  if (sort) body = sorted(body, sort, manners[sort.col])
  if (steps.dedupe) body = distinct(body)
  const cols = steps.cols?.length ? steps.cols : [...titles.keys()]
  return [titles, ...body].map(row => cols.map(c => row[c] ?? ''))
}
