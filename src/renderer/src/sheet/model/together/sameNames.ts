// Names that two people gave at the same moment: two new sheets, or two tables. Formulas and files know each by its own, so one gets
// the next that is free. All devices choose alike.

import type * as Y from 'yjs'
import { overlaps } from '../address'
import { allTables, nextTableName } from '../lists/tables'
import { renameSheetIn } from '../references'
import type { Sheet, Workbook } from '../workbook'
import { MERGE } from './moves'

/** "Sheet4" after "Sheet3", and "Goods (2)" after "Goods". */
function nextName(book: Workbook, name: string): string {
  const [, head, number, tail] = /^(.*?)(\d{1,9})(\)?)$/.exec(name) ?? ['', `${name} (`, '1', ')']
  let n = Number(number) + 1
  while (book.sheetByName(head + n + tail)) n++
  return head + n + tail
}

function rename(book: Workbook, sheet: Sheet): void {
  const { name } = sheet
  const next = nextName(book, name)
  book.setSheet(sheet.id, { name: next })
  // What others say of that name is meant for the sheet that keeps it.
  for (const [k, record] of [...sheet.cells.entries()]) {
    const f = record.f && renameSheetIn(record.f, name, next)
    if (f !== record.f) sheet.cells.set(k, { ...record, f })
  }
}

const byId = <T extends { id: string }>(list: Iterable<T>) => [...list].sort((a, b) => (a.id < b.id ? -1 : 1))

function partSheets(book: Workbook): void {
  const taken = new Set<string>()
  for (const sheet of byId(book.sheets())) {
    if (taken.has(sheet.name.toLowerCase())) rename(book, sheet)
    taken.add(sheet.name.toLowerCase())
  }
}

function partTables(book: Workbook): void {
  const kept: { sheet: Sheet; id: string; name: string }[] = []
  for (const { sheet, id } of byId(allTables(book))) {
    const table = sheet.tables.get(id)!
    const isOver = (other: (typeof kept)[number]) =>
      other.sheet === sheet && overlaps(sheet.tables.get(other.id)!.range, table.range)
    if (kept.some(isOver)) {
      sheet.tables.delete(id)
      continue
    }
    const name = table.name.toLowerCase()
    if (kept.some(other => other.name === name)) sheet.tables.set(id, { ...table, name: nextTableName(book) })
    kept.push({ sheet, id, name: sheet.tables.get(id)!.name.toLowerCase() })
  }
}

/** After a change that came from elsewhere. */
export function partNames(book: Workbook, { changed }: Y.Transaction): void {
  const has = (map: Y.Map<any> | null) => !!map && changed.has(map as Y.AbstractType<any>)
  const sheets = book.sheets()
  const hasNewSheets = has(book.sheetsMap) || sheets.some(({ map }) => has(map))
  const hasNewTables = has(book.sheetsMap) || sheets.some(sheet => has(sheet.peek('tables')))
  if (!hasNewSheets && !hasNewTables) return
  book.ydoc.transact(() => {
    if (hasNewSheets) partSheets(book)
    if (hasNewTables) partTables(book)
  }, MERGE)
}
