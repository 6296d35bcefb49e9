// Testing: two windows on one workbook. What one writes reaches the other at once.

import * as Y from 'yjs'
import { Workbook } from '../model/workbook'
import { bookOf, type Typed } from './books'

export function twoWindows(rows: readonly (readonly Typed[])[]) {
  const here = bookOf(rows)
  const book = new Workbook(new Y.Doc())
  Y.applyUpdate(book.ydoc, Y.encodeStateAsUpdate(here.book.ydoc))
  const link = (from: Y.Doc, to: Y.Doc) =>
    from.on('update', (update, origin) => origin !== 'line' && Y.applyUpdate(to, update, 'line'))
  link(here.book.ydoc, book.ydoc)
  link(book.ydoc, here.book.ydoc)
  return { here, there: { book, sheet: book.sheets()[0] } }
}
