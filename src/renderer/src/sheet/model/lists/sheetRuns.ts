// Sheets that go or get another place among the tabs, and what that means for the runs between two of them.

import { namesOf, setNames } from '../names'
import { rewriteFormulas } from '../positions'
import { rewriteRefs } from '../references'
import { hasRuns, runContext } from '../runs'
import type { Sheet, Workbook } from '../workbook'

/** The sheets that a reference such as Jan:Dec!A1 reads; none for any other. */
export function runOfSheets(book: Workbook, context: readonly string[] = []): readonly Sheet[] {
  const ends = context.length === 1 ? context[0].split(':').map(name => book.sheetByName(name)) : []
  if (ends.length !== 2 || ends.includes(null)) return []
  const sheets = book.sheets()
  const [from, to] = ends.map(end => sheets.indexOf(end!)).sort((a, b) => a - b)
  return sheets.slice(from, to + 1)
}

/** For runs that begin or end with the sheet, `next` tells with which sheets they go on, as seen from one; null where they stay. */
function changeEnds(
  book: Workbook,
  sheet: Sheet,
  next: (run: readonly Sheet[], here: Sheet | null) => readonly Sheet[] | null,
): void {
  rewriteFormulas(book, (formula, here) => {
    if (!hasRuns(formula)) return formula
    let isOther = false
    const changed = rewriteRefs(formula, reference => {
      const run = runOfSheets(book, reference.context)
      const isEnd = run.length > 1 && (run[0] === sheet || run.at(-1) === sheet)
      const sheets = isEnd && next(run, here)
      if (!sheets) return reference
      isOther = true
      return { ...reference, context: runContext(sheets.map(({ name }) => name)) }
    })
    return isOther ? changed : formula
  })
}

/** Deletes a sheet, with the names that were its own. Runs that it began or ended go on with the others. */
export function deleteSheet(book: Workbook, sheet: Sheet): void {
  book.transact(() => {
    changeEnds(book, sheet, (run, here) => (here === sheet ? null : run.filter(each => each !== sheet)))
    const names = Object.entries(namesOf(book))
    const left = names.filter(([, { scope }]) => scope !== sheet.id)
    if (left.length < names.length) setNames(book, Object.fromEntries(left))
    book.removeSheet(sheet.id)
  })
}

/**
 * Gives a sheet another place among the tabs. A run that it begins or ends keeps its sheets as long as they stand together. Otherwise
 * it reaches as far as the sheet goes, but for one that went behind its other end or beyond the reader: this has left it.
 */
export function moveSheet(book: Workbook, sheet: Sheet, to: number): void {
  const order = book.sheets().filter(each => each !== sheet)
  order.splice(to, 0, sheet)
  const goOn = (run: readonly Sheet[], here: Sheet | null) => {
    const moved = order.filter(each => run.includes(each))
    const [from, end] = [moved[0], moved.at(-1)!].map(each => order.indexOf(each))
    if (end - from === run.length - 1) return moved
    const isTurned = order.indexOf(run[0]) > order.indexOf(run.at(-1)!)
    const readsItself = !!here && !run.includes(here) && order.slice(from, end).includes(here)
    return isTurned || readsItself ? run.filter(each => each !== sheet) : null
  }
  book.transact(() => {
    changeEnds(book, sheet, goOn)
    book.moveSheet(sheet.id, to)
  })
}
