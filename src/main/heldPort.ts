// A held port: the host's own thread keeps it, and passes each connection on to the thread that answers. A thread that
// listened itself would free the port when it dies, and the pages would bring their secrets to whoever took it next.
import { once } from 'node:events'
import { type AddressInfo, connect, createServer } from 'node:net'

export const LOOPBACK = '127.0.0.1'

/** `path`: the socket of the thread. Answers with the port: another one where that is taken, as by another user. */
export async function holdPort(port: number, path: string): Promise<number> {
  const server = createServer({ allowHalfOpen: true, noDelay: true }, outer => {
    const inner = connect({ path, allowHalfOpen: true })
    outer.pipe(inner).pipe(outer)
    outer.on('error', () => undefined).on('close', () => inner.destroy())
    // What the thread has said, such as a refusal of a request that is still being sent, goes out first.
    inner.on('error', () => undefined).on('close', () => outer.resume().destroySoon())
  })
  await once(server.listen(port, LOOPBACK), 'listening').catch(() =>
    once(server.listen(0, LOOPBACK), 'listening'),
  )
  server.on('error', error => console.error('[port]', error))
  return (server.address() as AddressInfo).port
}
