/*
 * Checks what the host hears when it wants to close the window. `beforeEach` loads the guard
 * module afresh, since it keeps the current guard in a variable that would pass from test to test,
 * and stubs a bridge: `ask` plays the host's request, and `answers` collects the replies in order.
 */
import { beforeEach, expect, test, vi } from 'vitest'

let ask: () => Promise<void>
let answers: string[]
let guard: typeof import('./closeGuard')

beforeEach(async () => {
  answers = []
  vi.resetModules()
  vi.stubGlobal('quorvel', {
    closing: {
      onRequest: (listener: typeof ask) => {
        ask = listener
        return () => undefined
      },
      answer: (answer: string) => answers.push(answer),
    },
  })
  guard = await import('./closeGuard')
  guard.watchWindowClose()
})

test('a window without a document closes at once', async () => {
  await ask()
  expect(answers).toEqual(['close'])
})

test('the host waits for the choice, and a second press asks nothing more', async () => {
  let choose!: (leave: boolean) => void
  const question = vi.fn(() => new Promise<boolean>(resolve => (choose = resolve)))
  guard.setCloseGuard(question)
  const first = ask()
  void ask()
  // Nothing is awaited yet: the listener says 'wait' before its first `await`, and the second
  // press finds `asking` set and shares that promise.
  expect([answers, question.mock.calls.length]).toEqual([['wait', 'wait'], 1])
  choose(false)
  await first
  expect(answers.at(-1)).toBe('cancel')
})

test('a question that breaks keeps the window', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  guard.setCloseGuard(() => Promise.reject(new Error('lost')))
  await ask()
  expect(answers).toEqual(['wait', 'cancel'])
})

test('an older screen that goes leaves the newer question in place', async () => {
  const remove = guard.setCloseGuard(async () => false)
  guard.setCloseGuard(async () => true)
  remove()
  await ask()
  expect(answers).toEqual(['wait', 'close'])
})

test('a screen that goes while it asks leaves the next one its own question', async () => {
  // Never settles, so the first press must not be awaited. The next guard starts without `asking`
  // and is asked afresh.
  const remove = guard.setCloseGuard(() => new Promise(() => undefined))
  void ask()
  remove()
  guard.setCloseGuard(async () => true)
  await ask()
  expect([await guard.mayLeave(), answers.at(-1)]).toEqual([true, 'close'])
})
