/*
 * Runs the move entries of a tab's menu by their labels and checks that the sheet steps over a
 * hidden neighbour and stays put at either visible end.
 */
import { expect, test } from 'vitest'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { tabItems } from './tabMenu'

test('a sheet moves past the next one that is seen', () => {
  const { book, sheet } = bookOf([[1]])
  const { ctl } = screenOf(book)
  const hidden = book.addSheet('Hidden')
  book.addSheet('Last')
  book.setSheet(hidden, { hidden: true })
  const names = () => book.sheets().map(({ name }) => name)
  const move = (label: string) => {
    const items = tabItems(ctl, sheet)
    for (const item of items) if (item !== 'separator' && item.label === label) item.run?.()
    return names()
  }
  expect(move('نقل لليسار')).toEqual(['Hidden', 'Last', 'Sheet1'])
  // No visible sheet follows Sheet1 now, so the order stays.
  expect(move('نقل لليسار')).toEqual(['Hidden', 'Last', 'Sheet1'])
  expect(move('نقل لليمين')).toEqual(['Hidden', 'Sheet1', 'Last'])
  // Only the hidden sheet stands before Sheet1.
  expect(move('نقل لليمين')).toEqual(['Hidden', 'Sheet1', 'Last'])
})
