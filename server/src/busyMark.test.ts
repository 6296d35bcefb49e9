/*
 * Holds the thread with a real loop and asks a second mark on the same memory, as another thread
 * would, which document is at work.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { BusyMark } from './busyMark'

afterEach(() => vi.useRealTimers())

function waitFor(ms: number): void {
  const end = performance.now() + ms
  while (performance.now() < end);
}

test('a short document is told once it takes too long, a large one later, and a clock that is set tells nothing', () => {
  const mark = new BusyMark()
  const other = new BusyMark(mark.memory)
  const heldAfter = (explained: number, work: () => void) =>
    mark.during('d', explained, () => {
      work()
      return other.heldBy(50)
    })
  expect(heldAfter(1, () => waitFor(80))).toBe('d')
  expect(heldAfter(100_000, () => waitFor(80))).toBeNull()
  vi.useFakeTimers({ toFake: ['Date'] })
  // The date jumps by an hour, but process.hrtime does not follow it.
  expect(heldAfter(1, () => vi.setSystemTime(Date.now() + 3_600_000))).toBeNull()
  expect(other.heldBy(0)).toBeNull()
})
