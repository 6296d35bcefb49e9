// App: starts a document server and gives back the handle on it. When one of its threads crashes, it starts anew:
// devices connect again, and send what had not been saved.

import type { ServerHandle, ServerOptions } from './handle'
import { type Run, startThreads } from './threads'

export type { ServerHandle, ServerOptions } from './handle'

const MINUTE_MS = 60_000
/** The pause before a new start grows by this with every crash of the last minute. */
const PAUSE_MS = 200

/** Opens the database at `path`, or makes it, and starts the server over it. Fails when that cannot be done. */
export async function createApp(path: string, options: ServerOptions = {}): Promise<ServerHandle> {
  let listenAgain: (run: Run) => Promise<unknown> = async () => undefined
  let closing = false
  let restarts: number[] = []

  function watch(run: Run): Run {
    void run.broke.then(() => {
      if (closing) return
      current = startAgain()
      current.catch(() => undefined) // it fails only when the server is closed meanwhile
    })
    return run
  }

  async function startAgain(): Promise<Run> {
    while (!closing) {
      const now = Date.now()
      restarts = [...restarts.filter(time => now - time < MINUTE_MS), now]
      await new Promise(resolve => setTimeout(resolve, PAUSE_MS * restarts.length))
      let run: Run | undefined
      try {
        run = await startThreads(path, options)
        await listenAgain(run)
        console.error('[server] started again')
        return watch(run)
      } catch (error) {
        console.error('[server] not started again:', error)
        await run?.close().catch(() => undefined) // it has no documents yet
      }
    }
    throw new Error('the server is closed')
  }

  let current = Promise.resolve(watch(await startThreads(path, options)))

  return {
    rooms: { flushAll: async () => (await current).rooms.flushAll() },
    localSession: async id => (await current).localSession(id),
    async listen(port, host) {
      const given = await (await current).listen(port, host)
      listenAgain = run => run.listen(given, host)
      return given
    },
    async listenAt(path) {
      await (await current).listenAt(path)
      listenAgain = run => run.listenAt(path)
    },
    async close() {
      closing = true
      const run = await current.catch(() => null) // it was starting anew
      await run?.close()
    },
  }
}
