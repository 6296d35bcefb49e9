// Line: a connection to a server that a test can slow down and cut.

import { connect, createServer, type Socket } from 'node:net'

/**
 * Relays connections from a free local port to the port that `portOf` gives at that moment, holds
 * the bytes back for `delayMs` in both directions, and lets a test drop the open connections with
 * `cut` while new ones are still accepted.
 */
export interface Line {
  url: string
  delayMs: number
  cut(): void
  close(): void
}

export async function makeLine(portOf: () => number): Promise<Line> {
  const sockets = new Set<Socket>()
  const line: Line = {
    url: '',
    delayMs: 0,
    cut: () => {
      for (const socket of sockets) socket.destroy()
    },
    close: () => {
      line.cut()
      listener.close()
    },
  }

  /** Bytes keep their order, each of them late. */
  function pass(from: Socket, to: Socket) {
    let last: Promise<unknown> = Promise.resolve()
    from.on('data', bytes => {
      // The clock starts on arrival, so delays do not add up: chunks that come 10 ms apart leave
      // about 10 ms apart.
      const due = new Promise(resolve => setTimeout(resolve, line.delayMs))
      last = last.then(() => due).then(() => to.writable && to.write(bytes))
    })
    from.on('close', () => {
      sockets.delete(from)
      to.destroy()
    })
    // Without a listener, a socket error would be thrown in the test process.
    from.on('error', () => from.destroy())
    sockets.add(from)
  }

  const listener = createServer(near => {
    const far = connect(portOf(), '127.0.0.1')
    pass(near, far)
    pass(far, near)
  })
  await new Promise<void>(resolve => listener.listen(0, '127.0.0.1', resolve))
  const address = listener.address()
  line.url = `http://127.0.0.1:${typeof address === 'object' && address ? address.port : 0}`
  return line
}
