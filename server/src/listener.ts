// Rooms thread: the one listener, for the API and the sync sockets. It relays; it never handles a whole document.

import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { MessagePort } from 'node:worker_threads'
import { ANY_ORIGIN, sendJson } from './answers'
import { createApi } from './api'
import { createAuth } from './auth'
import { connect } from './calls'
import { openReader, type ServerDb } from './db'
import type { DocumentsSide } from './documents'
import { createDownloads } from './downloads'
import type { ServerOptions } from './handle'
import { HttpError } from './httpError'
import { createSending } from './load'
import { createRooms, type RoomsSide } from './rooms'
import { createSockets } from './sockets'
import type { StoreSide } from './store'
import { inTurns, storeInTurns } from './turns'

export interface ListenerStart {
  path: string
  /**
   * `publicDir` is required here, so its default has to be settled before the thread starts.
   */
  options: Pick<ServerOptions, 'updatesDir' | 'trustProxy' | 'hasAccounts'> & { publicDir: string }
  host: MessagePort
  store: MessagePort
  documents: MessagePort
}

/** What the host asks of this thread. */
export type ListenerSide = ReturnType<typeof createListener>

/**
 * Builds the parts that need no database; `start` adds the rest. It must be done before `listen`
 * or `listenAt`, because until then the server has no request handler and a request would hang.
 */
function createListener({ path, options, ...ports }: Omit<ListenerStart, 'host'>) {
  // The documents need the rooms and the rooms need the documents. The arrow looks `rooms` up only
  // when it is called, by which time it is set.
  const roomsSide: RoomsSide = { saveFailing: (docId, failing) => rooms.saveFailing(docId, failing) }
  let reader: ServerDb | undefined
  // Gives an empty owner for an unknown document, and also before `start` and after `stop`, when
  // there is no reader.
  const owners = (docId: string) => reader?.q.doc.get(docId)?.owner_id ?? ''
  const store = storeInTurns(connect<StoreSide>(ports.store), owners)
  const documents = inTurns(connect<DocumentsSide>(ports.documents, roomsSide), owners)
  const rooms = createRooms(documents)
  let stop: (() => void) | undefined

  async function start(): Promise<void> {
    // The database file is opened for reading only after the store has reported that it is ready.
    await store.ready()
    const opened = openReader(path)
    reader = opened
    const { userForToken, knownDevice } = createAuth(opened)
    const { updatesDir, publicDir, trustProxy = false, hasAccounts = true } = options
    const sending = createSending()
    const sockets = createSockets({ server, reader: opened, userForToken, rooms, store, documents, sending })
    const api = createApi({
      reader: opened,
      userForToken,
      knownDevice,
      store,
      documents,
      sockets,
      sending,
      trustProxy,
      hasAccounts,
    })
    const downloads = updatesDir ? createDownloads(updatesDir, publicDir) : null

    async function route(request: IncomingMessage, response: ServerResponse): Promise<void> {
      // The query is cut off and empty parts are dropped, so `/` gives an empty list. Parts stay
      // encoded: a `%2F` does not split one in two.
      const segments = request.url!.split('?')[0].split('/').filter(Boolean)
      if (request.method === 'OPTIONS') {
        response.writeHead(204)
        response.end()
      } else if (segments.length === 1 && segments[0] === 'health') {
        sendJson(response, 200, { ok: true, app: 'quorvel' })
      } else if (await downloads?.answer(request, response, segments)) {
        return
      } else if (segments[0] === 'api') {
        await api(request, response, segments.slice(1))
      } else {
        throw new HttpError(404, 'not_found')
      }
    }

    server.on('request', async (request, response) => {
      // Set before routing, so that refusals and errors carry these headers too; a later
      // `writeHead` adds to them.
      for (const [name, value] of Object.entries(ANY_ORIGIN)) response.setHeader(name, value)
      try {
        await route(request, response)
      } catch (error) {
        // A refusal is an ordinary answer and is not logged; anything else is, and the client
        // learns only `server_error`.
        if (!(error instanceof HttpError)) console.error('[http]', error)
        if (response.headersSent)
          response.destroy() // the answer had begun: it ends short
        else if (error instanceof HttpError) sendJson(response, error.status, { error: error.code })
        else sendJson(response, 500, { error: 'server_error' })
      }
    })
    // Sockets close before the database. `reader` is cleared first, so that `owners` does not
    // query a closed one.
    stop = () => {
      sockets.close()
      reader = undefined
      opened.close()
    }
  }

  const server = createServer()

  return {
    start,
    localSession: (id?: string) => store.localSession(id),
    flushAll: () => documents.flushAll(),
    refuseDoc: (docId: string) => store.refuseDoc(docId),

    async listen(port: number, host: string): Promise<number> {
      // `once` also rejects on an `error` event, which is how a port in use reaches the caller.
      await once(server.listen(port, host), 'listening')
      // For port 0 this is the one that the system chose.
      return (server.address() as AddressInfo).port
    },

    async listenAt(path: string): Promise<void> {
      rmSync(path, { force: true }) // that of a thread that crashed
      await once(server.listen(path), 'listening')
    },

    async close(): Promise<void> {
      await documents.flushAll().catch(() => undefined) // tried once more below, and told then
      stop?.()
      // The callback waits for open connections to end. Closing comes first so that no new ones
      // are accepted, then the remaining ones are cut; otherwise an idle keep-alive connection
      // could hold this up.
      const closed = new Promise<void>(resolve => server.close(() => resolve()))
      server.closeAllConnections()
      await closed
      // The store closes last, and also when closing the documents fails; that failure still
      // reaches the caller.
      await documents.close().finally(() => store.closeStore())
    },
  }
}

/**
 * The host's port is split off here: it carries the calls to the listener, which does not need it
 * itself.
 */
export function startListener({ host, ...start }: ListenerStart): void {
  connect(host, createListener(start))
}
