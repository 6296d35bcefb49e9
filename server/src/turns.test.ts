/*
 * Runs work of two accounts through Turns with real timers, to check the order of the work and
 * that a failure reaches its caller without stopping what follows.
 */
import { expect, test } from 'vitest'
import { Turns } from './turns'

const pause = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms))

test('an account with much work lets others in between, and loses none of it', async () => {
  const turns = new Turns()
  const done: string[] = []
  const work = (account: string, name: string, ms: number) =>
    turns.take(account, async () => {
      await pause(ms)
      done.push(name)
    })
  const heavy = Promise.all([1, 2, 3].map(i => work('a', `heavy ${i}`, 150)))
  for (const name of ['open', 'exchange', 'type']) await work('b', name, 1)
  await heavy
  // Heavy 1 takes about 150 ms, so account a then rests as long, and b's three short works fit
  // into that rest.
  expect(done).toEqual(['heavy 1', 'open', 'exchange', 'type', 'heavy 2', 'heavy 3'])
})

test('an account that is alone is not kept waiting, and a failure is told to whoever asked', async () => {
  const turns = new Turns()
  const start = performance.now()
  const failing = turns.take('a', () => pause(200).then(() => Promise.reject(new Error('broken'))))
  await expect(failing).rejects.toThrow('broken')
  await turns.take('a', () => pause(1))
  // A rest after 200 ms of work would last until 400 ms at least.
  expect(performance.now() - start).toBeLessThan(390)
})
