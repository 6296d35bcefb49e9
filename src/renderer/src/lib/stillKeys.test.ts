/*
 * Keys are dispatched on a bare event target that stands in for the window, and a fake clock shows
 * to the millisecond when the wait ends. Each test ends its watcher, which takes its listener off
 * again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { StillKeys } from './stillKeys'

const press = (key: string, held: Partial<KeyboardEvent> = {}, isAltGraph = false) =>
  window.dispatchEvent(
    Object.assign(new Event('keydown'), { key, getModifierState: () => isAltGraph, ...held }),
  )

beforeEach(() => {
  vi.useFakeTimers()
  // Must come before a watcher is made: its constructor looks up the window and adds the listener
  // there.
  vi.stubGlobal('window', new EventTarget())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// The number is the wait in milliseconds. The third level reports Ctrl and Alt as held, yet counts
// as typing because AltGraph is on.
test.each<[string, () => void, number]>([
  ['no key', () => undefined, 0],
  ['the letter before', () => press('a'), 1000],
  ['a letter of the third level', () => press('@', { ctrlKey: true, altKey: true }, true), 1000],
  ['the command that began the work', () => press('s', { ctrlKey: true }), 0],
  ['F12', () => press('F12'), 0],
])('a question waits for a pause after typing: after %s', async (_name, pressed, expected) => {
  const keys = new StillKeys()
  pressed()
  const asked = vi.fn()
  void keys.wait().then(asked)
  // For 1000 this stops at 999, still unasked; for 0 it merely lets the promise settle.
  await vi.advanceTimersByTimeAsync(Math.max(0, expected - 1))
  expect(asked).toHaveBeenCalledTimes(expected ? 0 : 1)
  await vi.advanceTimersByTimeAsync(1)
  expect(asked).toHaveBeenCalledTimes(1)
  keys.end()
})

test('whoever goes on typing is not asked meanwhile', async () => {
  const keys = new StillKeys()
  const asked = vi.fn()
  press('a')
  void keys.wait().then(asked)
  // The timer set at first fires at 1000, finds the key of 900 and waits 900 more. The last key
  // comes at 4500, so the question is due at 5500.
  for (let i = 0; i < 5; i++) {
    await vi.advanceTimersByTimeAsync(900)
    press('b')
  }
  await vi.advanceTimersByTimeAsync(999)
  expect(asked).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(asked).toHaveBeenCalled()
  keys.end()
})
