// Sheets that come, go or get another place among the tabs, and what that means for the runs between two of them.

import { namesOf, setNames } from '../names'
import { rewriteFormulas } from '../positions'
import { changeTabs, hasRuns } from '../runs'
import type { Sheet, Workbook } from '../workbook'

/** Has all formulas follow a tab that comes, goes or changes places. */
function followTabs(book: Workbook, sheet: Sheet, before: readonly Sheet[], after: readonly Sheet[]): void {
  const [old, now] = [before, after].map(sheets => sheets.map(({ name }) => name))
  const change = { sheet: sheet.name, before: old, after: now }
  rewriteFormulas(book, (formula, here) => {
    const isGone = here === sheet && !after.includes(sheet)
    return isGone || !hasRuns(formula) ? formula : changeTabs(formula, change, here?.name ?? null)
  })
}

/** A sheet that has come between others belongs to the runs there. */
export function followNewSheet(book: Workbook, id: string): void {
  const [sheet, sheets] = [book.sheet(id)!, book.sheets()]
  followTabs(
    book,
    sheet,
    sheets.filter(each => each !== sheet),
    sheets,
  )
}

/** Deletes a sheet, with the names that were its own. Runs that it belonged to go on with the others. */
export function deleteSheet(book: Workbook, sheet: Sheet): void {
  book.transact(() => {
    const sheets = book.sheets()
    followTabs(
      book,
      sheet,
      sheets,
      sheets.filter(each => each !== sheet),
    )
    const names = Object.entries(namesOf(book))
    const left = names.filter(([, { scope }]) => scope !== sheet.id)
    if (left.length < names.length) setNames(book, Object.fromEntries(left))
    book.removeSheet(sheet.id)
  })
}

/** Gives a sheet another place among the tabs. */
export function moveSheet(book: Workbook, sheet: Sheet, to: number): void {
  const order = book.sheets().filter(each => each !== sheet)
  order.splice(to, 0, sheet)
  book.transact(() => {
    followTabs(book, sheet, book.sheets(), order)
    book.moveSheet(sheet.id, to)
  })
}
