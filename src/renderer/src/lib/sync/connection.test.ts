/*
 * A fake socket and a fake clock show how long the connection bears silence: longer while sent
 * bytes are unconfirmed, the plain limit once they are confirmed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { MSG, type ServerMessage } from '../../../../common/sync'
import { Connection } from './connection'

const MIB = 2 ** 20
const DOC = 'a'.repeat(36)

/**
 * Open from the start, with nothing buffered, so the silence timer never finds bytes waiting.
 * Closing reports back at once, as a lost line would.
 */
class Socket {
  static readonly OPEN = 1
  static last: Socket
  readyState = 1
  bufferedAmount = 0
  onopen = () => undefined
  onmessage: (event: { data: string }) => void = () => undefined
  onclose: (event: { code: number; reason: string }) => void = () => undefined
  send = vi.fn()
  close = vi.fn(() => this.onclose({ code: 1006, reason: '' }))
  constructor() {
    Socket.last = this
  }
  say(message: ServerMessage): void {
    this.onmessage({ data: JSON.stringify(message) })
  }
}

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a server that still takes in a large change is not silent, whatever else it says meanwhile', () => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', Socket)
  const events = { onMessage: vi.fn(), onFrame: vi.fn(), onLost: vi.fn(), onUnauthorized: vi.fn() }
  const connection = new Connection('ws://server', 'token', events)
  const socket = Socket.last
  connection.ask({ t: 'ack?', doc: DOC, n: 1 })
  connection.sendFrame(MSG.UPDATE, DOC, new Uint8Array(60 * MIB))
  // This question was asked before the frame went out, so its answer confirms none of the 60 MiB.
  socket.say({ t: 'ack', doc: DOC, n: 1 })
  socket.say({ t: 'docs-changed' })
  connection.ask({ t: 'ack?', doc: DOC, n: 2 })
  // The limit is now 60 s and 2 s for each of 60 MiB, 180 s in all. Had the first answer counted
  // for the frame, the line would have closed after 61 s.
  vi.advanceTimersByTime(170_000)
  expect(socket.close).not.toHaveBeenCalled()
  socket.say({ t: 'ack', doc: DOC, n: 2 })

  connection.ask({ t: 'ack?', doc: DOC, n: 3 })
  // With everything confirmed, 60 s of silence and 1 s of grace close the line at 61 s.
  vi.advanceTimersByTime(65_000)
  expect(events.onLost).toHaveBeenCalledTimes(1)
  connection.close()
})
