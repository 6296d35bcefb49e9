// Sockets: the server's end of the sync protocol. One socket carries every document that a window has open.

import type { IncomingMessage, Server } from 'node:http'
import type { Socket } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import { UUID_RE } from '../../src/common/apps'
import type { AccountUser } from '../../src/common/session'
// Not through the folder's index, which would load Yjs into this thread.
import { MAX_FRAME_BYTES, readFrame } from '../../src/common/sync/frames'
import {
  AUTH_TIMEOUT,
  CLOSE_AUTH,
  CLOSE_BAD_MESSAGE,
  type ClientMessage,
} from '../../src/common/sync/messages'
import type { ServerDb } from './db'
import type { Documents } from './documents'
import { HttpError } from './httpError'
import { Line, type WindowSocket } from './line'
import { Load } from './load'
import type { Peer, Rooms } from './rooms'
import type { Store } from './store'

const AUTH_TIMEOUT_MS = 10_000
const HEARTBEAT_MS = 30_000
/** Any web page can connect: what it may make this thread hold before it has signed in. */
const STRANGER_BYTES = 256 * 1024
/** Texts are short messages; this thread reads them at once, while all others wait. */
const LONGEST_TEXT = 256 * 1024
/** A window that takes nothing, while others type, is cut off with so much unsent. It comes back, and asks for what it lacks. */
const MOST_UNSENT = 256 * 1024 * 1024
/** Nothing more is read of an account that has sent so much which is still to be done. */
const MOST_UNDONE = 128 * 1024 * 1024
/** Of a short message. */
const LEAST_UNDONE = 64 * 1024

const LEAST_LINES = 100

interface Device extends WindowSocket {
  socket: WebSocket
  tcp: Socket
  user: AccountUser | null
  token: unknown // that it signed in with
  lines: Map<string, Line>
  mostLines: number // before those that have nothing to remember go
  alive: boolean
  received: number // bytes that had come in at the last heartbeat
}

export interface Sockets {
  /** Tells the account's open windows that its list of documents changed. */
  notifyList(userId: string, except?: Peer): void
  /** Closes the sockets that signed in with this token. */
  signOut(token: string): void
  close(): void
}

export interface SocketNeeds {
  server: Server
  reader: ServerDb
  userForToken: (token: unknown) => AccountUser | null
  rooms: Rooms
  store: Store
  documents: Documents
  sending: Load
}

export function createSockets({
  server,
  reader,
  userForToken,
  rooms,
  store,
  documents,
  sending,
}: SocketNeeds): Sockets {
  const endpoint = new WebSocketServer({ server, path: '/sync', maxPayload: MAX_FRAME_BYTES })
  endpoint.on('error', () => undefined) // the listener's own errors, which `listen` reports
  const everyone = new Set<Device>()
  const accounts = new Map<string, Set<Device>>()

  function notifyList(userId: string, except?: Peer): void {
    for (const device of accounts.get(userId) ?? []) if (device !== except) device.send({ t: 'docs-changed' })
  }

  /** The device's line for this document. Those that have nothing to remember go when there are many. */
  function lineOf(device: Device, docId: string): Line {
    const { lines } = device
    let line = lines.get(docId)
    if (line) return line
    if (lines.size >= device.mostLines) {
      for (const [id, other] of lines) if (!other.isInUse) lines.delete(id)
      device.mostLines = Math.max(LEAST_LINES, 2 * lines.size)
    }
    lines.set(docId, (line = new Line(docId, device, rooms, documents)))
    return line
  }

  function signIn(device: Device, token: unknown): void {
    const user = userForToken(token)
    if (!user) {
      device.socket.close(CLOSE_AUTH, 'unauthorized')
      return
    }
    if (device.user) forget(device)
    device.user = user
    device.token = token
    const devices = accounts.get(user.id)
    if (devices) devices.add(device)
    else accounts.set(user.id, new Set([device]))
    device.send({ t: 'ready', user })
  }

  function forget(device: Device): void {
    const devices = device.user && accounts.get(device.user.id)
    if (!devices) return
    devices.delete(device)
    if (!devices.size) accounts.delete(device.user!.id)
  }

  /** Whether the document is the user's and may be opened. A new one becomes theirs. The device hears why not. */
  async function mayJoin(device: Device, user: AccountUser, docId: string, title: unknown): Promise<boolean> {
    const existing = reader.q.doc.get(docId)
    let claim: Awaited<ReturnType<Store['claimDoc']>> | false
    try {
      claim = existing
        ? existing.owner_id === user.id && { doc: existing, created: false }
        : await store.claimDoc(user, docId, title)
    } catch (error) {
      if (!(error instanceof HttpError && error.code === 'full')) throw error
      device.send({ t: 'failed', doc: docId, why: 'full' })
      return false
    }
    if (!claim) {
      device.send({ t: 'denied', doc: docId })
      return false
    }
    if (claim.created) notifyList(user.id, device)
    if (claim.doc.deleted_at === null) return true
    device.send({ t: 'deleted', doc: docId })
    return false
  }

  const undone = new Load(MOST_UNDONE)

  /** Reads on only when the account has not too much that is still to be done. */
  function wait(device: Device, bytes: number, done: Promise<void> | null | undefined): void {
    const account = device.user?.id
    if (!done || account === undefined) return
    const release = undone.add(account, Math.max(bytes, LEAST_UNDONE))
    if (undone.isFull(account)) device.socket.pause()
    void done.finally(() => {
      release()
      if (undone.isFull(account)) return
      // This one may have signed in to another account since.
      for (const { socket } of [device, ...(accounts.get(account) ?? [])])
        if (socket.isPaused) socket.resume()
    })
  }

  /** Answers with the line that has to do with it. */
  function onText(device: Device, text: string): Line | undefined {
    const message: Partial<ClientMessage> & { doc?: unknown } = JSON.parse(text) ?? {}
    if (message.t === 'auth') {
      signIn(device, message.token)
      return undefined
    }
    const { user } = device
    if (!user) {
      device.socket.close(CLOSE_AUTH, 'unauthorized')
      return undefined
    }
    const docId = String(message.doc ?? '').toLowerCase()
    if (message.t === 'ack?') {
      const line = lineOf(device, docId)
      line.confirm({ doc: message.doc as string, n: message.n as number })
      return line
    }
    if (!UUID_RE.test(docId)) return undefined
    const line = lineOf(device, docId)
    if (message.t === 'join') {
      const { title, begins } = message
      line.join(() => mayJoin(device, user, docId, title), begins === true)
    } else if (message.t === 'flush') line.flush()
    else if (message.t === 'pieces') line.expectPieces(Number(message.n))
    else if (message.t === 'heard')
      line.hear(
        Number(message.n),
        message.isMove === true ? 'moves' : message.begins === true ? 'begins' : null,
      )
    else if (message.t === 'leave') line.leave()
    return line
  }

  function onFrame(device: Device, message: Uint8Array<ArrayBuffer>): Line | undefined {
    const received = device.user && readFrame(message)
    if (!received) return undefined
    // A copy of its own (a Buffer's `slice` would not be one): the message is a piece of memory that it shares with
    // those of other users. The decoder trusts the lengths in the bytes, and a thread would be sent all of it.
    const line = lineOf(device, received.docId)
    line.onFrame(received.type, new Uint8Array(received.payload))
    return line
  }

  function onClose(device: Device): void {
    everyone.delete(device)
    forget(device)
    for (const line of device.lines.values()) line.leave()
  }

  endpoint.on('connection', (socket: WebSocket, request: IncomingMessage) => {
    const write = (data: string | Uint8Array) => {
      if (socket.readyState !== socket.OPEN) return
      if (socket.bufferedAmount > MOST_UNSENT) socket.terminate()
      else socket.send(data)
    }
    const device: Device = {
      socket,
      tcp: request.socket,
      user: null,
      token: null,
      lines: new Map(),
      mostLines: LEAST_LINES,
      alive: true,
      received: 0,
      send: message => write(JSON.stringify(message)),
      sendBytes: write,
      reserve(bytes) {
        const account = device.user?.id ?? ''
        if (sending.isFull(account)) throw new Error('too much is on its way to this account')
        return sending.add(account, bytes)
      },
      sendSlowly: bytes => new Promise<void>(resolve => socket.send(bytes, () => resolve())),
      refuse(error) {
        console.error('[ws]', error instanceof Error ? error.message : error)
        socket.close(CLOSE_BAD_MESSAGE, 'bad_message')
      },
      isOpen: () => everyone.has(device),
    }
    everyone.add(device)
    const authTimer = setTimeout(() => {
      if (!device.user) socket.close(CLOSE_AUTH, AUTH_TIMEOUT)
    }, AUTH_TIMEOUT_MS)
    request.socket.on('data', () => {
      if (!device.user && request.socket.bytesRead > STRANGER_BYTES) socket.terminate()
    })
    socket.on('pong', () => {
      device.alive = true
    })
    socket.on('message', (data, isBinary) => {
      if (socket.readyState !== socket.OPEN) return // refused: what was still on the way does not count
      const bytes = data as Buffer<ArrayBuffer> // fragments come joined
      try {
        if (!isBinary && bytes.length > LONGEST_TEXT) throw new Error('a text message is too long')
        const line = isBinary ? onFrame(device, bytes) : onText(device, bytes.toString())
        wait(device, bytes.length, line?.settled)
      } catch (error) {
        device.refuse(error)
      }
    })
    socket.on('error', () => undefined) // its close follows
    socket.on('close', () => {
      clearTimeout(authTimer)
      onClose(device)
    })
  })

  const heartbeat = setInterval(() => {
    for (const device of everyone) {
      // On a slow line the pong stands behind a large update: bytes that come in are a sign of life too.
      const { bytesRead } = device.tcp
      if (device.socket.isPaused) continue // it may have answered long ago
      if (!device.alive && bytesRead === device.received) device.socket.terminate()
      else {
        device.alive = false
        device.received = bytesRead
        device.socket.ping()
      }
    }
  }, HEARTBEAT_MS)
  heartbeat.unref()

  return {
    notifyList,
    signOut(token) {
      for (const device of everyone)
        if (device.token === token) device.socket.close(CLOSE_AUTH, 'unauthorized')
    },
    close() {
      clearInterval(heartbeat)
      for (const device of everyone) device.socket.terminate()
      endpoint.close()
    },
  }
}
