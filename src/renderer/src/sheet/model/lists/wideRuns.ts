// Runs of sheets where one range is taken, as in LARGE(Jan:Dec!C2:C500,1): where rows move on one sheet, it goes on for all.

import { key } from '../address'
import { cellIndex } from '../cellIndex'
import type { CellRange } from '../records'
import { type FormulaReference, partRefs } from '../references'
import { filledIn } from '../regions'
import { hasRuns, runOfSheets } from '../runs'
import { type Shift, shiftIn, shiftIndex, shiftSpan } from '../shift'
import type { Sheet, Workbook } from '../workbook'

type Rows = Pick<CellRange, 'top' | 'bottom'>

const without = (rows: Rows, others: Rows): Rows[] =>
  [
    { top: rows.top, bottom: Math.min(rows.bottom, others.top - 1) },
    { top: Math.max(rows.top, others.bottom + 1), bottom: rows.bottom },
  ].filter(({ top, bottom }) => top <= bottom)

/** Passes what can't part through `change`, which gives null where it stays. */
const rewriteWhole = (
  formula: string,
  change: (reference: FormulaReference) => FormulaReference | null,
): string => {
  const alone = (reference: FormulaReference, isAlone: boolean) => {
    const next = isAlone ? change(reference) : null
    return next && [next]
  }
  return partRefs(formula, alone, () => null)
}

/**
 * Inserts or deletes rows of one sheet. What is read over a run with it goes on having all that it had, and nothing else, where one
 * range can say so: on the other sheets, no row has moved.
 */
export function keepingRuns(book: Workbook, sheet: Sheet, shift: Shift, change: () => boolean): boolean {
  if (shift.axis === 'cols' || book.sheets().length < 2) return change()
  const readers: { on: Sheet; r: number; c: number; read: (Rows | null)[] }[] = []
  for (const on of book.sheets()) {
    cellIndex(on.cells).forEach(({ f }, r, c) => {
      const read = f && hasRuns(f) ? runsIn(book, sheet, f) : []
      const row = on === sheet ? shiftIndex(r, shiftIn(shift, c, c)) : r
      if (row !== null && read.some(Boolean)) readers.push({ on, r: row, c, read })
    })
  }
  return book.transact(() => {
    if (!change()) return false
    for (const { on, r, c, read } of readers) {
      const cell = on.cell(r, c)
      if (!cell?.f || runsIn(book, sheet, cell.f).length !== read.length) continue
      const f = withRows(book, sheet, shift, cell.f, read)
      if (f !== cell.f) on.cells.set(key(r, c), { ...cell, f })
    }
    return true
  })
}

/** For each reference that can't part the rows that it reads of a run with this sheet; null for any other. */
function runsIn(book: Workbook, sheet: Sheet, formula: string): (Rows | null)[] {
  const found: (Rows | null)[] = []
  rewriteWhole(formula, ({ range: { top, bottom }, context }) => {
    const hasRows = typeof top === 'number' && typeof bottom === 'number'
    found.push(hasRows && runOfSheets(book, context).includes(sheet) ? { top, bottom } : null)
    return null
  })
  return found
}

function withRows(
  book: Workbook,
  sheet: Sheet,
  shift: Shift,
  formula: string,
  read: readonly (Rows | null)[],
): string {
  let i = 0
  return rewriteWhole(formula, reference => {
    const were = read[i++]
    const moved = were && shiftSpan(were.top, were.bottom, shift)
    if (!moved) return null
    const { range, context } = reference
    const here: Rows = { top: moved[0], bottom: moved[1] }
    const both: Rows = { top: Math.min(here.top, were.top), bottom: Math.max(here.bottom, were.bottom) }
    const isEmpty = (on: Sheet, rows: Rows) =>
      !filledIn(on, { ...rows, left: range.left ?? 0, right: range.right ?? range.left ?? 0 }).length
    const isSame = (rows: Rows) =>
      runOfSheets(book, context).every(on => {
        const own = on === sheet ? here : were
        return [...without(rows, own), ...without(own, rows)].every(part => isEmpty(on, part))
      })
    const rows = [both, here, were].find(isSame)
    return rows ? { ...reference, range: { ...range, ...rows } } : null
  })
}
