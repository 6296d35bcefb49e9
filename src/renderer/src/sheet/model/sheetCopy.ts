// Sheet copies: a second sheet with the same cells, whose formulas and names mean its own.

import { nameKey, nameOfKey, namesOf, setNames } from './names'
import { renameSheetIn } from './references'
import { nameOwnCells } from './tableRemoval'
import type { Sheet, Workbook } from './workbook'

/** Gives the copy's id. */
export function addSheetCopy(book: Workbook, from: Sheet, name: string, at: number): string {
  return book.transact(() => {
    const id = book.addSheet(name, at, from)
    nameOwnCells(book, from, book.sheet(id)!)
    const names = Object.entries(namesOf(book)).filter(([, { scope }]) => scope === from.id)
    const copies = names.map(([key, def]) => {
      const ref = renameSheetIn(def.ref, from.name, name)
      return [nameKey(nameOfKey(key), id), { ...def, ref, scope: id }] as const
    })
    if (copies.length) setNames(book, { ...namesOf(book), ...Object.fromEntries(copies) })
    return id
  })
}
