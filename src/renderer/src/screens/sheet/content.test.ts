// What the frame asks of workbooks.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { bookOf } from '../../sheet/testing/books'
import { screenOf } from '../../sheet/testing/screen'
import { CONTENT, workbookOf } from './content'

// The listener on the second document is added after the first full copy, so that copy isn't
// counted. Zoom and front sheet, written together by `keepLooks`, must arrive as one update that
// is a look. The cell value and the sheet colour then give two that are not.
test("whoever saves a workbook makes nobody else's file older", () => {
  const { book, sheet } = bookOf([[1]])
  const { ctl, cmd } = screenOf(book)
  const other = book.addSheet('Other')
  const there = workbookOf(new Y.Doc()).ydoc
  Y.applyUpdate(there, Y.encodeStateAsUpdate(book.ydoc))
  const looks: boolean[] = []
  there.on('update', (_update, _origin, _doc, change) => looks.push(CONTENT.isLook!(change)))
  book.ydoc.on('update', update => Y.applyUpdate(there, update))
  ctl.showSheet(other)
  cmd.setZoom(1.5)
  ctl.keepLooks()
  expect(looks).toEqual([true])
  book.setCell(sheet, 0, 0, { v: 2 })
  book.setSheet(other, { color: '#ff0000' })
  expect(looks.slice(1)).toEqual([false, false])
})
