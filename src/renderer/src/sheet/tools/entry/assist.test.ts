import { expect, test } from 'vitest'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { completeEntry } from './assist'

test('a text is completed from its column, and a number is whole', () => {
  const { book } = bookOf([['18 to 40'], ['Normal'], [null]])
  const { ctl, select } = screenOf(book)
  select('A3')
  ctl.editing.start('1', 'enter')
  const completed = ['No', '18', '18 t', '=N'].map(text => completeEntry(ctl, text, text.length))
  expect(completed).toEqual(['Normal', null, '18 to 40', null])
})
