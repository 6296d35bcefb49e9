import { expect, test } from 'vitest'
import type { CloseAnswer } from '../bridge'
import type { AppWindow } from './appWindows'
import { Closing } from './closing'
import type { Host } from './host'

test('a page that loaded anew while it asked its user is asked again', async () => {
  const told: string[] = []
  const guest = { socket: {}, tell: (channel: string) => told.push(channel) }
  const desk = { wantsToStay: async () => false, close: async () => undefined }
  const window = { guest, desk } as unknown as AppWindow
  let answer!: (from: object, answer: CloseAnswer) => unknown
  const hear = (_channel: string, handler: typeof answer) => {
    answer = handler
  }
  const closing = new Closing({ door: { hear }, windows: { ofGuest: () => window } } as unknown as Host)

  // The second ask finds the timer still running and tells the page nothing new. 'wait' clears it,
  // so the third tells again, yet the first promise still gets the outcome.
  const outcome = closing.ask(window)
  void closing.ask(window)
  expect(told).toHaveLength(1)
  answer(guest, 'wait')
  void closing.ask(window)
  expect(told).toHaveLength(2)
  answer(guest, 'close')
  expect(await outcome).toBe(true)
})
