/*
 * Sets up a picking by hand, without a dialog, and reads each typed text back through
 * `pickedReference`, so both directions must agree on the home sheet; null stands for a text that
 * `selectTyped` turned down.
 */
import { expect, test } from 'vitest'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { pickedReference, picking, selectTyped } from './picking'

test.each([
  ['b2:c3', false, 'B2:C3'],
  ['=$B$2', false, 'B2'],
  ['Other!A1', false, 'Other!A1'],
  ['RATES', false, 'D1:D4'],
  ['A1:A3,C1:C3', true, 'A1:A3,C1:C3'],
  ['no cells', false, null],
  ['', false, null],
])('"%s" typed while cells are picked selects them', (text, several, reference) => {
  const { book, sheet } = bookOf([['a']])
  book.addSheet('Other')
  book.setProp('names', { RATES: { ref: '=Sheet1!$D$1:$D$4' } })
  const { ctl } = screenOf(book)
  picking.set(ctl, { done: () => undefined, home: sheet.id, several })
  expect(selectTyped(ctl, text) ? pickedReference(ctl) : null).toBe(reference)
})
