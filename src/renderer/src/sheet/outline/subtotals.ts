// Subtotals: a row of SUBTOTAL formulas after each run of equal keys in a list, a grand total, and an outline over them.

import { tr } from '../../i18n'
import { cellName, overlaps, unkey } from '../model/address'
import { SUBTOTALS } from '../model/autoSum'
import type { Evaluator } from '../model/evaluator'
import { groupTotals, isGroupTotal } from '../model/lists/groupTotals'
import { structuredRange } from '../model/lists/tables'
import { findName } from '../model/names'
import { shiftLines } from '../model/positions'
import { type CellRange, type CellRecord, MAX_ROWS } from '../model/records'
import { scattered } from '../model/shift'
import { shownText } from '../model/text/cellText'
import { textKey } from '../model/text/sameText'
import { toText } from '../model/values'
import type { Sheet, Workbook } from '../model/workbook'
import { clearOutline, groupLines } from './levels'

/** The values are the function numbers of SUBTOTAL. */
export const SUBTOTAL_FNS = [
  { value: 9, label: 'المجموع', en: 'Sum' },
  { value: 2, label: 'العدد', en: 'Count' },
  { value: 1, label: 'المتوسط' },
  { value: 4, label: 'الحد الأقصى' },
  { value: 5, label: 'الحد الأدنى' },
  { value: 6, label: 'الضرب' },
  { value: 3, label: 'عدد القيم' },
  { value: 7, label: 'الانحراف المعياري' },
  { value: 10, label: 'التباين' },
]

export interface SubtotalOptions {
  /** The column whose changes start a group. */
  at: number
  fn: number
  cols: readonly number[]
  replace: boolean
}

/** Whether a grand total stands under the list, which does not hold it: it ends the outermost group. */
const isGrandTotal = (sheet: Sheet, list: CellRange, r: number): boolean =>
  !!sheet.rows.get(String(r - 1))?.lvl && isGroupTotal(sheet, list, r)

/** Also clears the outline of the sheet's rows. Gives the list's new bottom row. */
export function removeSubtotals(book: Workbook, sheet: Sheet, list: CellRange): number {
  const rows = [...groupTotals(sheet, list).keys()]
  // Where two people added subtotals at once, a last group's total stands under a grand total, too.
  const isGrouped = (r: number) => !!sheet.rows.get(String(r))?.lvl && isGroupTotal(sheet, list, r)
  for (let r = list.bottom + 1; isGrandTotal(sheet, list, r) || isGrouped(r); r++) rows.push(r)
  book.transact(() => {
    shiftLines(book, sheet, scattered('rows', rows, -1))
    clearOutline(book, sheet, 'rows')
  })
  return list.bottom - rows.filter(r => r <= list.bottom).length
}

interface Run {
  label: string
  first: number
  last: number
}

/**
 * Their rows are counted as they will stand, with a row after each run. Totals that are there already are no records: a run
 * ends before them.
 */
function runsOf(sheet: Sheet, calc: Evaluator, list: CellRange, col: number): Run[] {
  const runs: Run[] = []
  const totals = groupTotals(sheet, list)
  let before: string | undefined
  for (let r = list.top + 1; r <= list.bottom; r++) {
    const isRecord = !totals.has(r)
    const text = isRecord ? textKey(toText(calc.value(sheet, r, col))) : undefined
    const first = r + runs.length
    if (isRecord && text === before) runs.at(-1)!.last++
    else if (isRecord) runs.push({ label: shownText(sheet, calc, r, col), first, last: first })
    before = text
  }
  return runs
}

/** Groups the rows of the list down to its last grand total, and in it what each total stands under. */
function outlineTotals(book: Workbook, sheet: Sheet, list: CellRange, last: number): void {
  clearOutline(book, sheet, 'rows')
  groupLines(book, sheet, 'rows', list.top + 1, last - 1, 1)
  for (const [r, totalled] of groupTotals(sheet, list))
    if (r < list.bottom)
      groupLines(book, sheet, 'rows', Math.min(...totalled.map(({ top }) => top)), r - 1, 1)
}

const ARGUMENT_END = /[,;،؛]/
const CALL = new RegExp(`(?<![\\w.])(${Object.keys(SUBTOTALS).join('|')})\\s*\\(([^()]+)\\)`, 'gi')

/**
 * Whatever sums records, as a record's own share of them does, would count the subtotals among them as well: it leaves them
 * out, as the grand total does. Totals under the list go with its filter like that one; all others count what is filtered,
 * as they did before.
 */
function spareSubtotals(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  list: CellRange,
  rows: readonly number[],
): void {
  const holdsSome = ({ sheet: on, range }: { sheet: Sheet; range: CellRange }) =>
    on === sheet && overlaps(range, list) && rows.some(r => r >= range.top && r <= range.bottom)
  for (const here of book.sheets()) {
    for (const [k, cell] of [...here.cells.entries()]) {
      const [r, c] = unkey(k)
      if (!cell.f) continue
      const isTotal = here === sheet && r > list.bottom && c >= list.left && c <= list.right
      const next = cell.f.replace(CALL, (call, name: string, cells: string) => {
        const areas = cells.split(ARGUMENT_END).map(area => {
          const named = structuredRange(book, area, { sheet: here, r, c })
          if (named) return named
          const name = findName(book, area.trim(), here.id)
          return calc.resolve(name ? name.ref.replace(/^=/, '') : area.trim(), here)
        })
        // Both functions take nothing but references.
        const isMeant =
          areas.every(area => 'range' in area) && areas.some(area => 'range' in area && holdsSome(area))
        const code = SUBTOTALS[name.toUpperCase()]
        if (!isMeant) return call
        return isTotal ? `SUBTOTAL(${code},${cells})` : `AGGREGATE(${code},0,${cells})`
      })
      if (next !== cell.f) book.setCell(here, r, c, { ...cell, f: next })
    }
  }
}

/** The total of the last group belongs to its records, as those between them do: tables and filters that end there have it, too. */
function holdLastTotal(book: Workbook, sheet: Sheet, list: CellRange, last: number): void {
  const isMeant = (range: CellRange) => range.bottom === last && overlaps(range, list)
  const grown = (range: CellRange): CellRange => ({ ...range, bottom: last + 1 })
  for (const [id, def] of [...sheet.tables.entries()])
    if (isMeant(def.range)) sheet.tables.set(id, { ...def, range: grown(def.range) })
  const [filter, advFilter] = [sheet.field('filter'), sheet.field('advFilter')]
  if (filter && isMeant(filter.range))
    book.setSheet(sheet.id, { filter: { ...filter, range: grown(filter.range) } })
  if (advFilter && isMeant(advFilter.range))
    book.setSheet(sheet.id, { advFilter: { ...advFilter, range: grown(advFilter.range) } })
}

/** Gives the list down to its grand total; null when the sheet has no room for the rows. */
export function addSubtotals(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  list: CellRange,
  { at, fn, cols, replace }: SubtotalOptions,
): CellRange | null {
  let bottom = replace ? removeSubtotals(book, sheet, list) : list.bottom
  // A list that was selected may hold its grand total.
  while (bottom > list.top && !sheet.rows.get(String(bottom))?.lvl && isGrandTotal(sheet, list, bottom))
    bottom--
  const runs = runsOf(sheet, calc, { ...list, bottom }, at)
  if (!runs.length) return { ...list, bottom }
  const all: Run = { label: tr('الإجمالي الكلي'), first: list.top + 1, last: bottom + runs.length }
  const before: number[] = []
  while (isGrandTotal(sheet, list, bottom + 1 + before.length)) before.push(bottom + 1 + before.length)
  const isSame = (r: number) => cols.every(c => sheet.cell(r, c)?.f?.startsWith(`=SUBTOTAL(${fn},`))
  const written = before.some(isSame) ? runs : [...runs, all]
  const rows = written.map(({ last }) => last + 1)
  const writeTotals = (label: string, { first, last }: Run) => {
    book.setCell(sheet, last + 1, at, { v: label, s: { b: true } })
    for (const c of cols) {
      const fmt = sheet.cell(last, c)?.s?.fmt
      const f = `=SUBTOTAL(${fn},${cellName(first, c)}:${cellName(last, c)})`
      const total: CellRecord = { f, s: { b: true, ...(fmt && { fmt }) } }
      book.setCell(sheet, last + 1, c, total)
    }
  }
  if (all.last + 1 >= MAX_ROWS || !book.transact(() => shiftLines(book, sheet, scattered('rows', rows, 1))))
    return null
  const totalled = { ...list, bottom: all.last + 1 }
  // Apart from the rows that moved, so that columns grow for the totals.
  return book.transact(() => {
    holdLastTotal(book, sheet, list, runs.at(-1)!.last)
    spareSubtotals(book, sheet, calc, totalled, rows)
    for (const run of runs) writeTotals(`${run.label} ${tr('الإجمالي')}`, run)
    if (written.includes(all)) writeTotals(all.label, all)
    outlineTotals(book, sheet, totalled, bottom + written.length + before.length)
    return totalled
  })
}
