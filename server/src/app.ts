// App: starts a document server and gives back the handle on it. When one of its threads crashes, it starts anew:
// devices connect again, and send what had not been saved.

import type { ServerHandle, ServerOptions } from './handle'
import { type Run, startThreads } from './threads'

export type { ServerHandle, ServerOptions } from './handle'

/** A server that breaks more often than this within a minute stays down. */
const MOST_RESTARTS = 5
const MINUTE_MS = 60_000
const PAUSE_MS = 200

/** Opens the database at `path`, or makes it, and starts the server over it. Fails when that cannot be done. */
export async function createApp(path: string, options: ServerOptions = {}): Promise<ServerHandle> {
  let address: { port: number; host: string } | null = null
  let closing = false
  let restarts: number[] = []

  function watch(run: Run): Run {
    void run.broke.then(() => {
      if (closing) return
      current = startAgain()
      current.catch(error => console.error('[server] not started again:', error))
    })
    return run
  }

  async function startAgain(): Promise<Run> {
    const now = Date.now()
    restarts = [...restarts.filter(time => now - time < MINUTE_MS), now]
    if (restarts.length > MOST_RESTARTS) throw new Error('it keeps breaking')
    await new Promise(resolve => setTimeout(resolve, PAUSE_MS * restarts.length))
    const run = await startThreads(path, options)
    if (address) await run.listen(address.port, address.host)
    console.error('[server] started again')
    return watch(run)
  }

  let current = Promise.resolve(watch(await startThreads(path, options)))

  return {
    rooms: { flushAll: async () => (await current).rooms.flushAll() },
    localSession: async () => (await current).localSession(),
    async listen(port, host) {
      address = { port: await (await current).listen(port, host), host }
      return address.port
    },
    async close() {
      closing = true
      const run = await current.catch(() => null) // it had broken for good
      await run?.close()
    },
  }
}
