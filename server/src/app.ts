// App: starts a document server and gives back the handle on it.

import { fileURLToPath } from 'node:url'
import { MessageChannel, type TransferListItem, Worker } from 'node:worker_threads'
import { connect } from './calls'
import type { ServerHandle, ServerOptions } from './handle'
import { type ListenerSide, type ListenerStart, startListener } from './listener'
import { type StoreStart, startStore } from './store'
import type { WorkerName } from './workers'

export type { ServerHandle, ServerOptions } from './handle'

const here = (path: string) => new URL(path, import.meta.url)

/** Opens the database at `path`, or makes it, and starts the server over it. Fails when that cannot be done. */
export async function createApp(path: string, options: ServerOptions = {}): Promise<ServerHandle> {
  const { workersDir = here('./'), publicDir = fileURLToPath(here('../public')) } = options
  const { updatesDir, trustProxy, saveDelayMs, versionIntervalMs } = options
  const between = new MessageChannel() // the store's end, the rooms' end
  const outside = new MessageChannel() // the rooms' end, this end
  const storeStart: StoreStart = { path, options: { saveDelayMs, versionIntervalMs }, port: between.port1 }
  const listenerStart: ListenerStart = {
    path,
    options: { updatesDir, trustProxy, publicDir },
    host: outside.port1,
    store: between.port2,
  }

  const threads: Worker[] = []
  let closing = false
  /** Fails as soon as a thread ends that nobody closed: whoever waits for it must not wait for ever. */
  const broken = new Promise<never>((_resolve, reject) => {
    const thread = (name: WorkerName, workerData: object, transferList: TransferListItem[]) => {
      const worker = new Worker(new URL(`${name}.js`, workersDir!), { workerData, transferList })
      worker.on('error', error => {
        console.error(`[${name}]`, error)
        reject(error)
      })
      worker.on('exit', code => {
        if (closing) return
        reject(new Error(`${name} ended with code ${code}`))
        outside.port2.close()
      })
      threads.push(worker)
    }
    if (workersDir) {
      thread('server-store', storeStart, [storeStart.port])
      thread('server-rooms', listenerStart, [listenerStart.host, listenerStart.store])
    } else {
      startStore(storeStart)
      startListener(listenerStart)
    }
  })
  broken.catch(() => undefined) // told to whoever waits

  const listener = connect<ListenerSide>(outside.port2)
  const orBroken = <T>(answer: Promise<T>): Promise<T> => Promise.race([answer, broken])

  async function end(): Promise<void> {
    closing = true
    for (const port of [outside.port1, outside.port2, between.port1, between.port2]) port.close()
    await Promise.all(threads.map(thread => thread.terminate()))
  }

  try {
    await orBroken(listener.start())
  } catch (error) {
    await end()
    throw error
  }
  return {
    rooms: { flushAll: () => orBroken(listener.flushAll()) },
    localSession: () => orBroken(listener.localSession()),
    listen: (port, host) => orBroken(listener.listen(port, host)),
    async close() {
      try {
        await orBroken(listener.close())
      } finally {
        await end()
      }
    },
  }
}
