// What a user has written lately, and his device has not written for him.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { LatelyWritten } from './latelyWritten'

// Stretches are aged by Date.now, so a fake clock lets five minutes pass at once.
beforeAll(() => void vi.useFakeTimers())
afterAll(() => void vi.useRealTimers())

test('what a device keeps for others between two words of its user is not his, and his own is for five minutes', () => {
  const ydoc = new Y.Doc()
  const written = new LatelyWritten()
  ydoc.on('afterTransaction', change => written.note(change))
  const write = (words: string, isOwn: boolean) =>
    ydoc.transact(change => {
      if (!isOwn) change.meta.set('addToHistory', false)
      ydoc.getText().insert(0, words)
    })
  write('one', true)
  write('kept', false)
  write('two', true)
  const own = () => Array.from({ length: 10 }, (_, clock) => (written.has(clock) ? 'x' : '-')).join('')
  // Clocks count in order of writing, though each word goes in at 0: "one" has 0 to 2, "kept" 3 to
  // 6, "two" 7 to 9.
  expect(own()).toBe('xxx----xxx')
  // Exactly five minutes is already too old.
  vi.advanceTimersByTime(5 * 60_000)
  expect(own()).toBe('----------')
})
