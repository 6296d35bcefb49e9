/*
 * Checks the two halves of `Order`: the counts that tell whether a change came too late, and the
 * queue in which one window can hold the turn. The windows are plain strings, and the work only
 * notes that it ran. What ran, and when, therefore shows who had the turn. The last test follows
 * what is said of a change from its sender to its receiver.
 */
import { expect, test, vi } from 'vitest'
import { Order } from './order'

test('a change is late when its window has not heard of the last one that moved things, one that begins something also when it missed such another, and one that moves things when it missed anything', () => {
  const order = new Order<string>()
  order.enter('a')
  const lateAfter = (heard: number) =>
    ([null, 'begins', 'moves'] as const).map(inTurn => order.isLate('a', heard, inTurn))
  expect(lateAfter(0)).toEqual([false, false, false])
  order.send('a')
  expect(lateAfter(0)).toEqual([false, false, true])
  order.send('a', 'moves')
  order.send('a', 'begins')
  order.send('a')
  // Four updates were sent: the second moved things, the third began something. A plain change
  // thus needs 2 heard, one that begins something 3, and one that moves things all 4.
  expect([1, 2, 3, 4].map(lateAfter)).toEqual([
    [true, true, true],
    [false, true, true],
    [false, false, true],
    [false, false, false],
  ])
  // The holder is never late, even having heard nothing.
  order.hold('a')
  expect(order.isLate('a', 0, 'moves')).toBe(false)
})

test('who holds the turn goes before all that waits, until he lets go or leaves', async () => {
  const order = new Order<string>()
  order.enter('a')
  order.enter('b')
  const done: string[] = []
  const ask = (window: string, name: string) =>
    order.inTurn(window, async () => {
      done.push(name)
    })
  order.hold('a')
  // Not awaited here: neither can run before the turn is free.
  const waiting = [ask('b', 'b1'), ask('b', 'b2')]
  await ask('a', 'a1')
  expect(done).toEqual(['a1'])
  order.leave('a')
  await Promise.all(waiting)
  expect(done).toEqual(['a1', 'b1', 'b2'])
})

test('who began something too late has the turn for a moment, and for longer once that was not enough', async () => {
  // Must come before the first `hold`, which sets its timer at once.
  vi.useFakeTimers()
  const order = new Order<string>()
  order.enter('slow')
  const isFreeAfter = async (ms: number) => {
    let isFree = false
    const asked = order.inTurn('other', async () => {
      isFree = true
    })
    await vi.advanceTimersByTimeAsync(ms)
    // Noted before the release, which would let the work run in any case.
    const answer = isFree
    order.release('slow')
    await asked
    return answer
  }
  order.hold('slow', true)
  expect(await isFreeAfter(3000)).toBe(true)
  order.hold('slow', true)
  // The first turn ran out after 3000 ms and marked the window as slow, so this one lasts 20,000
  // ms.
  expect(await isFreeAfter(10_000)).toBe(false)
  // A change that is taken clears that mark, and the short time applies again.
  order.take('slow')
  order.hold('slow', true)
  expect(await isFreeAfter(3000)).toBe(true)
  vi.useRealTimers()
})

test('windows of earlier versions, which know nothing of what begins something, are told that it moves things, and may begin something with any change', () => {
  const order = new Order<string>()
  order.enter('new')
  for (const name of ['old', 'older']) order.enter(name, false)
  const told = (sender: string, receiver: string) =>
    ([null, 'begins', 'moves'] as const).map(said =>
      order.toldTo(receiver, order.saidBy(sender, said), sender),
    )
  expect(told('new', 'new')).toEqual([null, 'begins', 'moves'])
  expect(told('new', 'old')).toEqual([null, 'moves', 'moves'])
  // An old window cannot say that it begins something, so its plain change is passed on as one
  // that may.
  expect(told('old', 'new')).toEqual(['begins', 'begins', 'moves'])
  expect(told('old', 'older')).toEqual([null, null, 'moves'])
})
