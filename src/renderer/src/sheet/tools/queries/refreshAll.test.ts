// What opening a workbook refreshes, and what it says of the rest.

import { expect, test, vi } from 'vitest'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { refreshOnOpen } from './refreshAll'

// Runs refreshOnOpen on a fake clock over a small book with one web query marked for refreshing on
// opening, then compares everything collected in told.
test('a web table whose address was never loaded here is not fetched on opening, and said to be old', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', { getItem: () => null })
  const { book, sheet } = bookOf([['Rate'], [3.75]])
  const target = { sheetId: sheet.id, r: 0, c: 0 }
  const source = { url: 'https://example.com/rates' }
  book.props.set('queries', { q: { name: 'Rates', kind: 'web', source, target, refreshOnOpen: true } })
  const { ctl, told } = screenOf(book)
  refreshOnOpen(ctl)
  // Opening waits 800 ms before it looks at the queries, so 2000 ms carries the clock past that
  // timer; the async form also lets promises settle on the way.
  await vi.advanceTimersByTimeAsync(2000)
  expect(told).toEqual([expect.stringMatching(/^لم تُحدَّث البيانات.*Rates/)])
})
