// Sheet copies: a second sheet with the same cells and tables, whose formulas and names mean its own.

import { newId } from './ids'
import { nextTableName } from './lists/tables'
import { nameKey, nameOfKey, namesOf, setNames } from './names'
import { chartOnSheet, rewriteFormulas } from './positions'
import { renameSheetIn, renameTableIn } from './references'
import type { Sheet, Workbook } from './workbook'

/** Gives the copy's id. */
export function addSheetCopy(book: Workbook, from: Sheet, name: string, at: number): string {
  return book.transact(() => {
    const id = book.addSheet(name, at, from)
    const copy = book.sheet(id)!
    copyTables(book, from, copy)
    // Charts of opened files name their own sheet.
    copy.peek('objects')?.forEach((object, key) => {
      if (object.chart)
        copy.objects.set(key, { ...object, chart: chartOnSheet(object.chart, from.name, name) })
    })
    const names = Object.entries(namesOf(book)).filter(([, { scope }]) => scope === from.id)
    const copies = names.map(([key, def]) => {
      const ref = renameSheetIn(def.ref, from.name, name)
      return [nameKey(nameOfKey(key), id), { ...def, ref, scope: id }] as const
    })
    if (copies.length) setNames(book, { ...namesOf(book), ...Object.fromEntries(copies) })
    return id
  })
}

/** A table's name is the workbook's, so each copy takes a new one, and the copied formulas speak of that. */
function copyTables(book: Workbook, from: Sheet, copy: Sheet): void {
  for (const table of from.peek('tables')?.values() ?? []) {
    const name = nextTableName(book)
    copy.tables.set(newId(), { ...table, range: { ...table.range }, name })
    rewriteFormulas(book, (formula, here) =>
      here === copy ? renameTableIn(formula, table.name, name) : formula,
    )
  }
}
