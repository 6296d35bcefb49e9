// Threads: one run of the three threads that a document server is made of. They end together.

import { fileURLToPath } from 'node:url'
import { MessageChannel, MessagePort, Worker } from 'node:worker_threads'
import { BusyMark } from './busyMark'
import { connect } from './calls'
import type { DocumentsStart } from './documents'
import type { ServerHandle, ServerOptions } from './handle'
import type { ListenerSide, ListenerStart } from './listener'
import type { StoreStart } from './store'
import type { WorkerName } from './workers'

const here = (path: string) => new URL(path, import.meta.url)

const WATCH_MS = 500

export interface Run extends ServerHandle {
  /** Settled when a thread has ended that nobody closed, and the others with it. */
  broke: Promise<void>
}

/** Opens the database at `path`, or makes it. Fails when that cannot be done. */
export async function startThreads(path: string, options: ServerOptions): Promise<Run> {
  const { workersDir = here('./'), publicDir = fileURLToPath(here('../public')) } = options
  const { updatesDir, trustProxy, hasAccounts, accountBytes, saveDelayMs, versionIntervalMs } = options
  const { longestWorkMs } = options
  const busy = new BusyMark()
  // Loaded only where they run in this thread: Yjs and SQLite weigh on whoever starts the others.
  const own = workersDir
    ? null
    : await Promise.all([import('./store'), import('./documents'), import('./listener')])
  const outside = new MessageChannel() // this thread and the rooms
  const [roomsStore, roomsDocuments, documentsStore] = [0, 1, 2].map(() => new MessageChannel())
  const channels = [outside, roomsStore, roomsDocuments, documentsStore]
  const store: StoreStart = { path, accountBytes, rooms: roomsStore.port2, documents: documentsStore.port2 }
  const documents: DocumentsStart = {
    path,
    options: { saveDelayMs, versionIntervalMs },
    busy: busy.memory,
    isWatched: !!longestWorkMs,
    rooms: roomsDocuments.port2,
    store: documentsStore.port1,
  }
  const rooms: ListenerStart = {
    path,
    options: { updatesDir, trustProxy, hasAccounts, publicDir },
    host: outside.port2,
    store: roomsStore.port1,
    documents: roomsDocuments.port1,
  }

  const threads: Worker[] = []
  let closing = false
  /** Fails as soon as a thread ends that nobody closed: whoever waits for it must not wait for ever. */
  let reject: (error: Error) => void = () => undefined
  const broken = new Promise<never>((_resolve, onBroken) => {
    reject = onBroken
    const thread = (name: WorkerName, workerData: object) => {
      const transferList = Object.values(workerData).filter(value => value instanceof MessagePort)
      const worker = new Worker(new URL(`${name}.js`, workersDir!), { workerData, transferList })
      worker.on('error', error => {
        console.error(`[${name}]`, error)
        reject(error)
      })
      worker.on('exit', code => {
        if (closing) return
        reject(new Error(`${name} ended with code ${code}`))
        outside.port1.close()
      })
      threads.push(worker)
    }
    if (!own) {
      thread('server-store', store)
      thread('server-documents', documents)
      thread('server-rooms', rooms)
    } else {
      const [{ startStore }, { startDocuments }, { startListener }] = own
      startStore(store)
      startDocuments(documents)
      startListener(rooms)
    }
  })
  broken.catch(() => undefined) // told to whoever waits

  const listener = connect<ListenerSide>(outside.port1)
  const orBroken = <T>(answer: Promise<T>): Promise<T> => Promise.race([answer, broken])

  const watch = longestWorkMs && setInterval(shutOut, WATCH_MS, longestWorkMs).unref()

  async function shutOut(ms: number): Promise<void> {
    const docId = busy.heldBy(ms)
    if (!docId || !watch) return
    clearInterval(watch)
    await listener.refuseDoc(docId).catch(error => console.error('[server]', error))
    reject(new Error(`${docId} held the documents thread`))
  }

  async function end(): Promise<void> {
    closing = true
    if (watch) clearInterval(watch)
    for (const { port1, port2 } of channels) for (const port of [port1, port2]) port.close()
    await Promise.all(threads.map(thread => thread.terminate()))
  }

  try {
    await orBroken(listener.start())
  } catch (error) {
    await end()
    throw error
  }
  return {
    broke: broken.catch(end),
    rooms: { flushAll: () => orBroken(listener.flushAll()) },
    localSession: id => orBroken(listener.localSession(id)),
    listen: (port, host) => orBroken(listener.listen(port, host)),
    listenAt: path => orBroken(listener.listenAt(path)),
    async close() {
      try {
        await orBroken(listener.close())
      } finally {
        await end()
      }
    },
  }
}
