// Totals of groups: rows among the records of a list that sum up those in view. They are no records: a filter shows each one as
// long as it shows a record of its group. A SUM counts hidden ones as well, and is filtered like any row.

import type * as Y from 'yjs'
import { parseRange, unkey } from '../address'
import { indexed } from '../indexes'
import type { CellKey, CellRange, CellRecord } from '../records'
import { storedIn } from '../regions'
import type { Sheet } from '../workbook'

const CALL = /^=\s*SUBTOTAL\s*\(\s*\d+\s*[,;،؛]([^()]+)\)\s*$/i

/** What a cell totals of its own column above it; null for any other cell. */
function totalledAbove(formula: string | undefined, r: number, c: number): CellRange[] | null {
  const [, named] = CALL.exec(formula ?? '') ?? []
  const ranges = named?.split(/[,;،؛]/).map(parseRange)
  const isAbove = (range: CellRange | null): range is CellRange =>
    range?.left === c && range.right === c && range.bottom < r
  return ranges?.every(isAbove) ? ranges : null
}

/** Which cells total others, by row. */
const totalIndex = indexed((cells: Y.Map<CellRecord>) => {
  const rows = new Map<number, Map<number, readonly CellRange[]>>()
  const index = {
    rows,
    /** Raised whenever a cell of these rows changes. */
    version: 0,
    update(k: CellKey): void {
      const f = cells.get(k)?.f
      // Large changes are mostly plain values, of sheets without totals.
      if (!f && !rows.size) return
      const [r, c] = unkey(k)
      const row = rows.get(r)
      const ranges = totalledAbove(f, r, c)
      if (row || ranges) index.version++
      if (ranges) rows.set(r, (row ?? new Map()).set(c, ranges))
      else if (row?.delete(c) && !row.size) rows.delete(r)
    },
  }
  cells.forEach((cell, k) => {
    if (cell?.f) index.update(k)
  })
  return index
})

type Rows = ReturnType<typeof totalIndex>['rows']

/** What the row totals; null where any number is typed in it: removing totals must delete no record. */
function totalOf(sheet: Sheet, rows: Rows, list: CellRange, r: number): CellRange[] | null {
  const totals = [...(rows.get(r) ?? [])].flatMap(([c, own]) =>
    c >= list.left && c <= list.right ? own : [],
  )
  const isTyped = () =>
    storedIn(sheet, { ...list, top: r, bottom: r }).some(([, , { f, v }]) => !f && typeof v === 'number')
  return totals.length && !isTyped() ? totals : null
}

/** Whether the row is a total of records above it, also one right under the list. */
export const isGroupTotal = (sheet: Sheet, list: CellRange, r: number): boolean =>
  !!totalOf(sheet, totalIndex(sheet.cells).rows, list, r)

const isWithin = (ranges: readonly CellRange[], { top }: CellRange) => ranges.every(range => range.top >= top)

type Totals = ReadonlyMap<number, readonly CellRange[]>

const known = new WeakMap<CellRange, { index: object; version: number; totals: Totals }>()

/** The totals of a list, by their rows in order, with what each one totals. */
export function groupTotals(sheet: Sheet, list: CellRange): Totals {
  const index = totalIndex(sheet.cells)
  const { version } = index
  const before = known.get(list)
  if (before?.index === index && before.version === version) return before.totals
  const totals = new Map<number, readonly CellRange[]>()
  for (const r of [...index.rows.keys()].sort((a, b) => a - b)) {
    const ranges = r > list.top && r <= list.bottom && totalOf(sheet, index.rows, list, r)
    if (ranges && isWithin(ranges, list)) totals.set(r, ranges)
  }
  known.set(list, { index, version, totals })
  return totals
}

type Hidden = ReadonlySet<number>

const answers = new WeakMap<Hidden, { totals: readonly Totals[]; rows: Hidden }>()

/** The records that filters hide, with the totals of groups that have no other ones: the same set until they change. */
export function withTotals(sheet: Sheet, records: Hidden): Hidden {
  if (!records.size) return records
  const filters = [sheet.field('filter'), sheet.field('advFilter')]
  const totals = filters.flatMap(filter => (filter ? [groupTotals(sheet, filter.range)] : []))
  if (totals.every(({ size }) => !size)) return records
  const before = answers.get(records)
  if (before?.totals.every((each, i) => each === totals[i])) return before.rows
  const rows = new Set(records)
  for (const each of totals) {
    const isShown = (r: number) => !each.has(r) && !records.has(r)
    for (const [r, ranges] of each) {
      const isSeen = ranges.some(({ top, bottom }) => {
        for (let row = top; row <= bottom; row++) if (isShown(row)) return true
        return false
      })
      if (isSeen) rows.delete(r)
      else rows.add(r)
    }
  }
  answers.set(records, { totals, rows })
  return rows
}
