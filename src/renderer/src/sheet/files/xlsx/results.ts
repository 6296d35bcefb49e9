// Results: the cells of a file with the values that its formulas give.

import * as Y from 'yjs'
import { Calc } from '../../calc'
import { unkey } from '../../model/address'
import { loadBookData } from '../../model/bookData'
import type { BookData } from '../../model/records'
import { contentOf } from '../../model/values'
import { Workbook } from '../../model/workbook'

/** Fills in results that the file does not store, as of tills and scripts that write formulas alone. */
export function addResults(values: BookData, withFormulas: BookData): void {
  const book = new Workbook(new Y.Doc())
  loadBookData(book, withFormulas, 'seed')
  const calc = new Calc(book)
  for (const [i, sheet] of book.sheets().entries()) {
    const cells = (values.sheets[i].cells ??= {})
    for (const [k, { f, s }] of sheet.cells.entries()) {
      const isStored = !f || cells[k]?.v !== undefined || cells[k]?.f
      const value = isStored ? null : calc.value(sheet, ...unkey(k))
      if (value !== null) cells[k] = { ...contentOf(value), ...(s && { s }) }
    }
  }
  calc.close()
}
