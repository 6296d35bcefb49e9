// Subtotals: a row of SUBTOTAL formulas after each run of equal keys in a list, a grand total, and an outline over them.

import { tr } from '../../i18n'
import { cellName, overlaps, parseRange, unkey } from '../model/address'
import { SUBTOTALS } from '../model/autoSum'
import type { Evaluator } from '../model/evaluator'
import { structuredRange } from '../model/lists/tables'
import { findName } from '../model/names'
import { shiftLines } from '../model/positions'
import { type CellRange, type CellRecord, MAX_ROWS } from '../model/records'
import { isFilled } from '../model/regions'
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

function totalsCellsAbove(formula: string, r: number, c: number): boolean {
  const call = /^=\s*SUBTOTAL\s*\(\s*\d+\s*[,;،؛]([^()]+)\)\s*$/i.exec(formula)
  const ranges = call?.[1].split(/[,;،؛]/).map(parseRange)
  return !!ranges?.every(range => range?.left === c && range.right === c && range.bottom < r)
}

/** Nothing but a label and totals. SUBTOTAL also numbers the rows of lists, and those are data. */
function isSubtotalRow(sheet: Sheet, { left, right }: CellRange, r: number): boolean {
  let labels = 0
  let totals = 0
  for (let c = left; c <= right; c++) {
    const cell = sheet.cell(r, c)
    if (!cell || !(isFilled(cell) || cell.pic)) continue
    if (cell.f && totalsCellsAbove(cell.f, r, c)) totals++
    else if (cell.f || typeof cell.v !== 'string' || ++labels > 1) return false
  }
  return totals > 0
}

/**
 * Also clears the outline of the sheet's rows. The last total stands under the list, which does not hold it: it ends the
 * outermost group. Gives the list's new bottom row.
 */
export function removeSubtotals(book: Workbook, sheet: Sheet, list: CellRange): number {
  const rows: number[] = []
  const endsGroup = (r: number) => !!sheet.rows.get(String(r - 1))?.lvl && isSubtotalRow(sheet, list, r)
  for (let r = list.top + 1; r <= list.bottom || endsGroup(r); r++)
    if (isSubtotalRow(sheet, list, r)) rows.push(r)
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

/** Their rows are counted as they will stand, with a row after each run. */
function runsOf(sheet: Sheet, calc: Evaluator, top: number, bottom: number, col: number): Run[] {
  const runs: Run[] = []
  let before: string | undefined
  for (let r = top; r <= bottom; r++) {
    const text = textKey(toText(calc.value(sheet, r, col)))
    const first = r + runs.length
    if (text === before) runs.at(-1)!.last++
    else runs.push({ label: shownText(sheet, calc, r, col), first, last: first })
    before = text
  }
  return runs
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

/** Gives the list down to its grand total; null when the sheet has no room for the rows. */
export function addSubtotals(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  list: CellRange,
  { at, fn, cols, replace }: SubtotalOptions,
): CellRange | null {
  const bottom = replace ? removeSubtotals(book, sheet, list) : list.bottom
  const runs = runsOf(sheet, calc, list.top + 1, bottom, at)
  if (!runs.length) return { ...list, bottom }
  const all: Run = { label: tr('الإجمالي الكلي'), first: list.top + 1, last: bottom + runs.length }
  const rows = [...runs, all].map(({ last }) => last + 1)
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
  // Apart from the rows that moved, so that columns grow for the totals.
  return book.transact(() => {
    spareSubtotals(book, sheet, calc, { ...list, bottom: all.last + 1 }, rows)
    for (const run of runs) writeTotals(`${run.label} ${tr('الإجمالي')}`, run)
    writeTotals(all.label, all)
    clearOutline(book, sheet, 'rows')
    for (const { first, last } of [all, ...runs]) groupLines(book, sheet, 'rows', first, last, 1)
    return { ...list, bottom: all.last + 1 }
  })
}
