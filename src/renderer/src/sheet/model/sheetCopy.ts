// Sheet copies: a second sheet with the same cells and tables, whose formulas and names mean its own.

import { newId } from './ids'
import { followNewSheet } from './lists/sheetRuns'
import { nextTableName } from './lists/tables'
import { findName, nameKey, nameOfKey, namesOf, setNames } from './names'
import { rewriteFormulas } from './positions'
import { renameSheetIn, renameTableIn } from './references'
import type { Sheet, Workbook } from './workbook'

/** Such as "May (2)", also of a sheet that is a copy itself. */
export function nameForCopy(book: Workbook, name: string): string {
  const first = name.replace(/ \(\d+\)$/, '')
  let n = 2
  while (book.sheetByName(`${first} (${n})`)) n++
  return `${first} (${n})`
}

/** Gives the copy's id. */
export function addSheetCopy(book: Workbook, from: Sheet, name: string, at: number): string {
  return book.transact(() => {
    const id = book.addSheet(name, at, from)
    const copy = book.sheet(id)!
    const tables = copyTables(book, from, copy)
    // Whatever speaks of its own sheet by name speaks of the copy there.
    const own = (formula: string) =>
      tables.reduce((now, table) => renameTableIn(now, ...table), renameSheetIn(formula, from.name, name))
    rewriteFormulas(book, (formula, here) => (here === copy ? own(formula) : formula))
    followNewSheet(book, id)
    // The names that formulas there mean; those for cells elsewhere stay the workbook's alone.
    const names = Object.entries(namesOf(book)).filter(
      ([key, { scope, ref }]) =>
        findName(book, nameOfKey(key), from.id)?.key === key && (scope || own(ref) !== ref),
    )
    const copies = names.map(
      ([key, def]) => [nameKey(nameOfKey(key), id), { ...def, ref: own(def.ref), scope: id }] as const,
    )
    if (copies.length) setNames(book, { ...namesOf(book), ...Object.fromEntries(copies) })
    return id
  })
}

/** A table's name is the workbook's, so each copy takes a new one: the old names with the new ones. */
function copyTables(book: Workbook, from: Sheet, copy: Sheet): [string, string][] {
  return [...(from.peek('tables')?.entries() ?? [])].map(([id, table]) => {
    const name = nextTableName(book)
    const copyId = newId()
    copy.tables.set(copyId, { ...table, range: { ...table.range }, name })
    copy.peek('objects')?.forEach((object, k) => {
      const { filter } = object
      if (filter?.table === id) copy.objects.set(k, { ...object, filter: { ...filter, table: copyId } })
    })
    return [table.name, name]
  })
}
