import { expect, test } from 'vitest'
import { Order } from './order'

test('a change is late when its window has not heard of the last one that moved things, and such a one when it missed anything', () => {
  const order = new Order<string>()
  order.enter('a')
  expect([order.isLate('a', 0, false), order.isLate('a', 0, true)]).toEqual([false, false])
  order.send('a')
  expect([order.isLate('a', 0, false), order.isLate('a', 0, true)]).toEqual([false, true])
  order.send('a', true)
  order.send('a')
  const late = [0, 1, 2, 3].map(heard => [order.isLate('a', heard, false), order.isLate('a', heard, true)])
  expect(late).toEqual([
    [true, true],
    [true, true],
    [false, true],
    [false, false],
  ])
  order.hold('a')
  expect(order.isLate('a', 0, true)).toBe(false)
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
  const waiting = [ask('b', 'b1'), ask('b', 'b2')]
  await ask('a', 'a1')
  expect(done).toEqual(['a1'])
  order.leave('a')
  await Promise.all(waiting)
  expect(done).toEqual(['a1', 'b1', 'b2'])
})
