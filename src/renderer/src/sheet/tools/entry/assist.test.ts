/*
 * Checks what completeEntry offers for half-typed texts, and which ranges referenceHighlights
 * marks on the sheet being visited.
 */
import { expect, test } from 'vitest'
import { rangeName } from '../../model/address'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { completeEntry } from './assist'
import { referenceHighlights } from './highlights'

test('a text is completed from its column, and a number is whole', () => {
  const { book } = bookOf([['18 to 40'], ['Normal'], ['High Street 39'], ['A-39'], [null]])
  const { ctl, select } = screenOf(book)
  select('A5')
  ctl.editing.start('1', 'enter')
  // "18" reads as a number and "=N" as a formula. "High Street 3" would go on with the digit 9,
  // which would split a number, while "A-" ends before its number begins.
  const completed = ['No', '18', '18 t', '=N', 'High', 'High Street 3', 'A-', 'A-3'].map(text =>
    completeEntry(ctl, text, text.length),
  )
  expect(completed).toEqual(['Normal', null, '18 to 40', null, 'High Street 39', null, 'A-39', null])
})

test('cells that a formula reads on several sheets are marked on each of them', () => {
  const { book, sheet } = bookOf()
  const [jan, feb] = ['Jan', 'Feb'].map(name => book.addSheet(name))
  const { ctl } = screenOf(book)
  ctl.editing.start('=SUM(Jan:Jan!B6,Jan:Feb!B5)', 'enter')
  const marked = [sheet.id, jan, feb].map(id => {
    ctl.visitSheet(id)
    return referenceHighlights(ctl).highlights!.map(({ range }) => rangeName(range))
  })
  // Jan:Feb!B5 reaches both sheets, Jan:Jan!B6 only the first.
  expect(marked).toEqual([[], ['B6', 'B5'], ['B5']])
})
