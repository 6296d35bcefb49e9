// Result sheets: the new sheets on which tools put what they made.

import { english } from '../../i18n'
import type { Sheet, Workbook } from './workbook'

export const LONGEST_NAME = 31

/** A title as a sheet's name: without the signs that no name may hold, and short enough to take `ending`. */
export function sheetNameOf(title: string, ending = ''): string {
  const legal = title.replace(/[:\\/?*[\]]/g, '').trim()
  return legal.slice(0, LONGEST_NAME - ending.length).trim() + ending
}

/** Takes the first free name of `nameOf(1)`, `nameOf(2)` and so on, and runs in the interface's direction. */
export function addResultSheet(
  book: Workbook,
  side: 'before' | 'after',
  neighbour: Sheet,
  nameOf: (n: number) => string,
): Sheet {
  let n = 1
  while (book.sheetByName(nameOf(n))) n++
  const at = book.sheets().findIndex(sheet => sheet.id === neighbour.id) + (side === 'after' ? 1 : 0)
  return book.transact(() => {
    const id = book.addSheet(nameOf(n), at)
    if (!english) book.setSheet(id, { rtl: true })
    return book.sheet(id)!
  })
}
