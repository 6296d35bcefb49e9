// Circular formulas of a file that was calculated by iteration: their cells keep the values that it stores.

import * as Y from 'yjs'
import { circularCells } from '../../auditing'
import { Calc } from '../../calc'
import { key } from '../../model/address'
import { loadBookData } from '../../model/bookData'
import type { BookSheetData } from '../../model/records'
import { Workbook } from '../../model/workbook'

/** As they are read, formulas have their stored results beside them. */
export function keepCircles(sheets: readonly BookSheetData[]): void {
  const book = new Workbook(new Y.Doc())
  loadBookData(book, { sheets: [...sheets] })
  const calc = new Calc(book)
  const live = book.sheets()
  for (const { sheet, r, c } of circularCells(calc)) {
    const cells = sheets[live.indexOf(sheet)].cells!
    const { f: _f, ...result } = cells[key(r, c)]
    cells[key(r, c)] = result
  }
  calc.close()
}
