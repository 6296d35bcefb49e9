import { expect, test } from 'vitest'
import { put } from '../../testing/books'
import { twoWindows } from '../../testing/twoWindows'

test('what an undo or redo leads to belongs to it', () => {
  const { book, sheet } = twoWindows([['a']]).here
  const { undo } = book
  const state = () => [sheet.cell(0, 0)?.v, sheet.colWidth(0), undo.canUndo(), undo.canRedo()]
  const widen = (w: number) => undo.completing(() => book.growCol(sheet, 0, w))
  const usual = sheet.colWidth(0)
  undo.clear()
  put(book, sheet, [['b']])
  undo.undo()
  widen(200)
  expect(state()).toEqual(['a', 200, false, true])
  undo.redo()
  expect(state()).toEqual(['b', usual, true, false])
  widen(300)
  undo.undo()
  expect(state()).toEqual(['a', 200, false, true])
  put(book, sheet, [['c']])
  expect(state()).toEqual(['c', 200, true, false])
})
