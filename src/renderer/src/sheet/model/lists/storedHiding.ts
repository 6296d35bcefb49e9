// Stored hiding: the rows that a sheet's filters hide, kept in the workbook for whoever opens it next. What stands in the
// cells may have changed since the filters decided, so it could not be worked out again.

import type * as Y from 'yjs'
import type { CellRange, FilterHiding } from '../records'
import { type Shift, shiftIndex } from '../shift'
import { MERGE } from '../together/moves'
import type { Sheet, Workbook } from '../workbook'
import { type Conditions, hasConditions, moveRows } from './filterConditions'

/** Tells conditions apart, wherever their columns stand. */
function nameOf({ filter, advanced, criteria }: Conditions): string {
  const ticked = Object.values(filter?.criteria ?? {}).filter(texts => texts?.length)
  const text = JSON.stringify([
    ticked,
    Object.values(filter?.rules ?? {}),
    advanced && [!!advanced.unique, criteria],
  ])
  let hash = 0
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) >>> 0
  return `${text.length}-${hash.toString(36)}`
}

function runsOf(rows: Iterable<number>): number[] {
  const runs: number[] = []
  for (const r of [...rows].sort((a, b) => a - b)) {
    if (runs.at(-1) === r - 1) runs[runs.length - 1] = r
    else runs.push(r, r)
  }
  return runs
}

function rowsIn(runs: readonly number[]): Set<number> {
  const rows = new Set<number>()
  for (let i = 0; i < runs.length; i += 2) for (let r = runs[i]; r <= runs[i + 1]; r++) rows.add(r)
  return rows
}

const rangesOf = ({ filter, advanced }: Conditions): CellRange[] =>
  [hasConditions(filter) && filter, advanced].flatMap(each => (each ? [each.range] : []))

/**
 * Whether this window is to keep what it sees: after a change of its own, and where a merge has dropped what was kept in another
 * order, be it here or elsewhere.
 */
export function asksToKeep(book: Workbook, { local, origin, changed }: Y.Transaction): boolean {
  if (local) return book.undo.isOwn(origin) || (origin === MERGE && changed.size > 0)
  return book
    .sheets()
    .some(({ map }) => changed.get(map as Y.AbstractType<any>)?.has('hiding') && !map.has('hiding'))
}

/** Null without conditions. */
export function hidingOf(conditions: Conditions, rows: Iterable<number>): FilterHiding | null {
  const [range] = rangesOf(conditions)
  return range ? { by: nameOf(conditions), top: range.top, rows: runsOf(rows) } : null
}

/** What these filters hid when the workbook was last written; null when others did, or none. */
export function storedRows(sheet: Sheet, conditions: Conditions): ReadonlySet<number> | null {
  const hiding = sheet.field('hiding')
  const ranges = rangesOf(conditions)
  if (!hiding || !ranges.length || hiding.by !== nameOf(conditions)) return null
  const rows = new Set<number>()
  for (const was of rowsIn(hiding.rows)) {
    const r = was + ranges[0].top - hiding.top
    if (ranges.some(({ top, bottom }) => r > top && r <= bottom)) rows.add(r)
  }
  return rows
}

/** Rows come or go. */
export function shiftHiding(hiding: FilterHiding, shift: Shift): FilterHiding | null {
  const top = shiftIndex(hiding.top, shift)
  const rows = [...rowsIn(hiding.rows)].flatMap(r => shiftIndex(r, shift) ?? [])
  return top === null ? null : { ...hiding, top, rows: runsOf(rows) }
}

/** The rows go along when the records of their list change places. */
export function orderHiding(book: Workbook, sheet: Sheet, move: Parameters<typeof moveRows>[2]): void {
  const hiding = sheet.field('hiding')
  if (!hiding?.rows.length) return
  const conditions = { filter: sheet.field('filter'), advanced: sheet.field('advFilter'), criteria: '' }
  const rows = runsOf(moveRows(rowsIn(hiding.rows), conditions, move))
  book.setSheet(sheet.id, { hiding: { ...hiding, rows } })
}
