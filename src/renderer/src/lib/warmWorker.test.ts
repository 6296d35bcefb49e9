/*
 * Runs WarmWorker against a fake worker that answers from within postMessage: first 0.5 as
 * progress, then the text in upper case, except for "endless".
 */
import { expect, test } from 'vitest'
import { GivenUp, WarmWorker } from './warmWorker'

test('a worker tells how far it is, and ends when whoever asked gives up', async () => {
  const ended: number[] = []
  let started = 0
  const start = () => {
    const number = ++started
    const worker = {
      onmessage: (_event: { data: unknown }) => undefined,
      postMessage(text: string) {
        worker.onmessage({ data: 0.5 })
        if (text !== 'endless') worker.onmessage({ data: text.toUpperCase() })
      },
      terminate: () => void ended.push(number),
    }
    return worker as unknown as Worker
  }
  const warm = new WarmWorker<string, string>(start)
  const told: number[] = []
  const ending = new AbortController()
  const watch = { tell: (done: number) => void told.push(done), signal: ending.signal }
  expect([await warm.ask('a', undefined, [], watch), told]).toEqual(['A', [0.5]])
  const endless = warm.ask('endless', undefined, [], watch)
  const next = warm.ask('b')
  // The timer lets the queued microtasks run first, so "endless" is already posted; a signal
  // aborted before that would reject without ending the worker.
  setTimeout(() => ending.abort())
  await expect(endless).rejects.toBeInstanceOf(GivenUp)
  // Worker 1 served "a" and ended with "endless"; "b" waited in the queue and got worker 2.
  expect([await next, ended, started]).toEqual(['B', [1], 2])
})
