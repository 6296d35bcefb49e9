// Runs of sheets: Jan:Dec!C2:C500 reads the same rows of each, while each has rows of its own that come and go.

import { key } from '../address'
import { cellIndex } from '../cellIndex'
import { rewriteFormulas } from '../positions'
import type { CellRange } from '../records'
import { rewriteRefs } from '../references'
import { filledIn } from '../regions'
import { type Shift, shiftSpan } from '../shift'
import type { Sheet, Workbook } from '../workbook'

/** The sheets that a reference such as Jan:Dec!A1 reads; none for any other. */
export function runOfSheets(book: Workbook, context: readonly string[] = []): readonly Sheet[] {
  const ends = context.length === 1 ? context[0].split(':').map(name => book.sheetByName(name)) : []
  if (ends.length !== 2 || ends.includes(null)) return []
  const sheets = book.sheets()
  const [from, to] = ends.map(end => sheets.indexOf(end!)).sort((a, b) => a - b)
  return sheets.slice(from, to + 1)
}

/** Deletes a sheet. A run that began or ended with it goes on with the next one of its sheets. */
export function deleteSheet(book: Workbook, sheet: Sheet): void {
  const withoutIt = (formula: string) => {
    let isOther = false
    const next = rewriteRefs(formula, reference => {
      const run = runOfSheets(book, reference.context)
      if (run.length < 2 || (run[0] !== sheet && run.at(-1) !== sheet)) return reference
      isOther = true
      const left = run.filter(each => each !== sheet).map(({ name }) => name)
      return { ...reference, context: [left.length > 1 ? `${left[0]}:${left.at(-1)}` : left[0]] }
    })
    return isOther ? next : formula
  }
  book.transact(() => {
    rewriteFormulas(book, (formula, here) =>
      here === sheet || !formula.includes('!') || !formula.includes(':') ? formula : withoutIt(formula),
    )
    book.removeSheet(sheet.id)
  })
}

type Rows = Pick<CellRange, 'top' | 'bottom'>

const without = (rows: Rows, others: Rows): Rows[] =>
  [
    { top: rows.top, bottom: Math.min(rows.bottom, others.top - 1) },
    { top: Math.max(rows.top, others.bottom + 1), bottom: rows.bottom },
  ].filter(({ top, bottom }) => top <= bottom)

/**
 * Inserts or deletes rows of one sheet. What other sheets sum up over a run with it goes on having all that it had, and nothing
 * else, where one range can say so: on the other sheets, no row has moved.
 */
export function keepingRuns(book: Workbook, sheet: Sheet, shift: Shift, change: () => boolean): boolean {
  if (shift.axis === 'cols' || book.sheets().length < 2) return change()
  const readers: { on: Sheet; r: number; c: number; read: (Rows | null)[] }[] = []
  for (const on of book.sheets()) {
    if (on === sheet) continue
    cellIndex(on.cells).forEach(({ f }, r, c) => {
      const read = f?.includes('!') && f.includes(':') ? runsIn(book, sheet, f) : []
      if (read.some(Boolean)) readers.push({ on, r, c, read })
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

/** For each reference of the formula the rows that it reads of a run with this sheet; null for any other. */
function runsIn(book: Workbook, sheet: Sheet, formula: string): (Rows | null)[] {
  const found: (Rows | null)[] = []
  rewriteRefs(formula, reference => {
    const { top, bottom } = reference.range
    const hasRows = typeof top === 'number' && typeof bottom === 'number'
    found.push(hasRows && runOfSheets(book, reference.context).includes(sheet) ? { top, bottom } : null)
    return reference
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
  return rewriteRefs(formula, reference => {
    const were = read[i++]
    const moved = were && shiftSpan(were.top, were.bottom, shift)
    if (!moved) return reference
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
    return rows ? { ...reference, range: { ...range, ...rows } } : reference
  })
}
