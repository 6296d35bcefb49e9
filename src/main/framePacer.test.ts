/*
 * Drives a `FramePacer` with fake timers and made-up paint times.
 */
import { expect, test, vi } from 'vitest'
import { FramePacer } from './framePacer'

test('60 pictures a second become 30, in order, and the last one is not lost', () => {
  vi.useFakeTimers()
  const sent: [string, number][] = []
  const pacer = new FramePacer((jpeg, at) => sent.push([String(jpeg), at]))
  for (let i = 0; i < 60; i++) pacer.add(Buffer.from(`${i}`), 1001 + i * 16.6)
  // Older than the latest picture, at 1980.4, so it is dropped.
  pacer.add(Buffer.from('overtaken'), 1500)
  vi.runAllTimers()
  expect(sent).toHaveLength(30)
  expect(sent.at(-1)?.[0]).toBe('59')

  // Falls in slot 59, which is already sent: it takes slot 60, at 2000 ms.
  pacer.add(Buffer.from('late'), 1990)
  vi.runAllTimers()
  expect(sent.at(-1)).toEqual(['late', expect.closeTo(2000, -1)])
  vi.useRealTimers()
})
