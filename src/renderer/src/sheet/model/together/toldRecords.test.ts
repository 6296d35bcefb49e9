/*
 * Tells records from 30 windows in turn, then checks which are still known and that the document
 * stays small.
 */
import { afterEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { bookOf } from '../../testing/books'
import { type Pair, tellRecords, toldRecordTest } from './toldRecords'

afterEach(() => void vi.useRealTimers())

test('a workbook remembers the latest words of the latest windows', () => {
  vi.useFakeTimers()
  const { book, sheet } = bookOf([])
  const { ydoc } = book
  const pair = (client: number, clock: number): Pair => [
    { client, clock },
    { client: 1, clock },
  ]
  for (let client = 100; client < 130; client++) {
    // Windows are ranked by the time of their latest words, so each needs its own.
    vi.advanceTimersByTime(1000)
    ydoc.clientID = client
    // Clock 500 outlasts the 200 lower ones told next, as the words are sorted by clock before the
    // last 50 are kept.
    tellRecords(ydoc, [pair(client, 500)])
    // A column that this window had filled long ago is emptied.
    tellRecords(
      ydoc,
      Array.from({ length: 200 }, (_, clock) => pair(client, clock)),
    )
  }
  const isTold = toldRecordTest(ydoc, sheet)
  const known = Array.from({ length: 30 }, (_, i) => {
    const [word, beside] = pair(100 + i, 500)
    return isTold(word, [beside])
  })
  // Of 30 windows the latest 20 stay: clients 100 to 109 are forgotten.
  expect(known).toEqual(known.map((_, i) => i >= 10))
  expect(Y.encodeStateAsUpdate(ydoc).length).toBeLessThan(40_000)
})
