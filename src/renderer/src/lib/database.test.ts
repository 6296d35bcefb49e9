/*
 * Plays the events of a transaction and its connection to `finished`, with fake timers for its
 * delay.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { finished } from './database'

afterEach(() => void vi.useRealTimers())

test.each([
  ['is written', ['complete'], 'written'],
  ['is refused', ['abort'], 'refused'],
  ['hears nothing more once the connection is lost', ['close'], 'refused'],
  ['hears a moment after that that it was written', ['close', 'complete'], 'written'],
])('a transaction ends that %s', async (_name, events, expected) => {
  vi.useFakeTimers()
  const db = new EventTarget()
  const transaction = { db } as unknown as IDBTransaction
  const end = finished(transaction).then(
    () => 'written',
    () => 'refused',
  )
  for (const type of events) {
    if (type === 'close') db.dispatchEvent(new Event('close'))
    else transaction[type === 'abort' ? 'onabort' : 'oncomplete']!(new Event(type))
    // Five ms lie within the 500 that `finished` leaves after 'close', so a 'complete' that
    // follows still wins.
    await vi.advanceTimersByTimeAsync(5)
  }
  // Past the 500, so that 'close' alone ends it too.
  await vi.advanceTimersByTimeAsync(1000)
  expect(await end).toBe(expected)
})
