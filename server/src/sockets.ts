// Sockets: the server's end of the sync protocol. One socket carries every document that a window has open.

import type { IncomingMessage, Server } from 'node:http'
import type { Socket } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import { UUID_RE } from '../../src/common/apps'
import type { AccountUser } from '../../src/common/session'
// Not through the folder's index, which would load Yjs into this thread.
import { MAX_FRAME_BYTES, MSG, readFrame } from '../../src/common/sync/frames'
import {
  AUTH_TIMEOUT,
  CLOSE_AUTH,
  CLOSE_BAD_MESSAGE,
  type ClientMessage,
} from '../../src/common/sync/messages'
import type { ServerDb } from './db'
import type { Documents } from './documents'
import type { Peer, Rooms } from './rooms'
import type { Store } from './store'

const AUTH_TIMEOUT_MS = 10_000
const HEARTBEAT_MS = 30_000
/** Any web page can connect: what it may make this thread hold before it has signed in. */
const STRANGER_BYTES = 256 * 1024

interface Device extends Peer {
  socket: WebSocket
  line: Socket
  user: AccountUser | null
  token: unknown // that it signed in with
  joined: Set<string>
  /** Documents of which an update was not taken: nothing more is confirmed until the next exchange. */
  refused: Set<string>
  /** For a document whose last message is still being handled: what the next one waits for. */
  busy: Map<string, Promise<void>>
  /** For a document whose change comes in pieces: how many are still to come, and what waits to be relayed. */
  pieces: Map<string, { left: number; held: Uint8Array[] }>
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
}

export function createSockets({
  server,
  reader,
  userForToken,
  rooms,
  store,
  documents,
}: SocketNeeds): Sockets {
  const endpoint = new WebSocketServer({ server, path: '/sync', maxPayload: MAX_FRAME_BYTES })
  endpoint.on('error', () => undefined) // the listener's own errors, which `listen` reports
  const everyone = new Set<Device>()
  const accounts = new Map<string, Set<Device>>()

  function notifyList(userId: string, except?: Peer): void {
    for (const device of accounts.get(userId) ?? []) if (device !== except) device.send({ t: 'docs-changed' })
  }

  function refuse(device: Device, error: unknown): void {
    console.error('[ws]', error instanceof Error ? error.message : error)
    device.socket.close(CLOSE_BAD_MESSAGE, 'bad_message')
  }

  /** Handles the messages about one document in their order, while those about others go on. */
  function inOrder(device: Device, docId: string, work: () => void | Promise<void>): void {
    const before = device.busy.get(docId)
    const running = before ? before.then(work) : work()
    if (!running) return
    const done = running
      .catch(error => refuse(device, error))
      .finally(() => {
        if (device.busy.get(docId) === done) device.busy.delete(docId)
      })
    device.busy.set(docId, done)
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

  async function join(device: Device, user: AccountUser, docId: string, title: unknown): Promise<void> {
    const existing = reader.q.doc.get(docId)
    const claim = existing
      ? existing.owner_id === user.id && { doc: existing, created: false }
      : await store.claimDoc(user, docId, title)
    if (!claim) {
      device.send({ t: 'denied', doc: docId })
      return
    }
    if (claim.created) notifyList(user.id, device)
    if (claim.doc.deleted_at !== null) {
      device.send({ t: 'deleted', doc: docId })
      return
    }
    if (!(await rooms.join(docId, device))) {
      device.send({ t: 'failed', doc: docId })
      return
    }
    if (!everyone.has(device)) {
      rooms.leave(docId, device) // it closed while the document was being opened
      return
    }
    device.joined.add(docId)
    for (const peer of rooms.others(docId, device)) peer.send({ t: 'peer-joined', doc: docId })
    device.send({ t: 'joined', doc: docId })
  }

  /** Also when the rest will not come: the others must get all that the server has taken. */
  function releasePieces(device: Device, docId: string): void {
    rooms.relayPieces(docId, device.pieces.get(docId)?.held ?? [], device)
    device.pieces.delete(docId)
  }

  /** After the updates that the device sent before. */
  function leave(device: Device, docId: string): void {
    inOrder(device, docId, () => {
      releasePieces(device, docId)
      device.joined.delete(docId)
      rooms.leave(docId, device)
    })
  }

  function onText(device: Device, text: string): void {
    const message: Partial<ClientMessage> & { doc?: unknown } = JSON.parse(text) ?? {}
    if (message.t === 'auth') {
      signIn(device, message.token)
      return
    }
    const { user } = device
    if (!user) {
      device.socket.close(CLOSE_AUTH, 'unauthorized')
      return
    }
    const docId = String(message.doc ?? '').toLowerCase()
    if (message.t === 'ack?') {
      const answer = { doc: message.doc as string, n: message.n as number }
      inOrder(device, docId, () => {
        releasePieces(device, docId)
        const failing = device.joined.has(docId) && (rooms.isFailing(docId) || device.refused.has(docId))
        device.send(failing ? { t: 'failed', doc: docId } : { t: 'ack', ...answer })
      })
      return
    }
    if (!UUID_RE.test(docId)) return
    if (message.t === 'join') {
      const { title } = message
      inOrder(device, docId, () => join(device, user, docId, title))
    } else if (message.t === 'flush') {
      inOrder(device, docId, async () => {
        const isWhole = device.joined.has(docId) && !device.refused.has(docId)
        device.send({ t: 'flushed', doc: docId, ok: isWhole && (await documents.flush(docId)) })
      })
    } else if (message.t === 'pieces') {
      const left = Number(message.n)
      inOrder(device, docId, () => {
        releasePieces(device, docId)
        if (device.joined.has(docId) && left > 1) device.pieces.set(docId, { left, held: [] })
      })
    } else if (message.t === 'leave') {
      leave(device, docId)
    }
  }

  function onFrame(device: Device, message: Uint8Array<ArrayBuffer>): void {
    const received = device.user && readFrame(message)
    if (!received) return
    const { type, docId } = received
    // A copy of its own (a Buffer's `slice` would not be one): the message is a piece of memory that it shares with
    // those of other users. The decoder trusts the lengths in the bytes, and a thread would be sent all of it.
    const payload = new Uint8Array(received.payload)
    inOrder(device, docId, () => {
      if (!device.joined.has(docId)) return
      if (type === MSG.AWARENESS) rooms.relay(MSG.AWARENESS, docId, payload, device)
      if (type === MSG.UPDATE) return takeUpdate(device, docId, payload)
      if (type === MSG.SYNC_STEP1) void answerSync(device, docId, payload)
    })
  }

  /** Other devices get only what the server's own copy has taken: they could never get rid of a bad update. */
  async function takeUpdate(device: Device, docId: string, payload: Uint8Array): Promise<void> {
    const taken = await documents.update(docId, payload)
    if (!taken) {
      releasePieces(device, docId)
      device.refused.add(docId)
      device.send({ t: 'failed', doc: docId })
      return
    }
    const pieces = device.pieces.get(docId)
    if (pieces) {
      pieces.held.push(...taken.toOthers)
      if (--pieces.left < 1) releasePieces(device, docId)
    } else for (const change of taken.toOthers) rooms.relay(MSG.UPDATE, docId, change, device)
    for (const change of taken.toAll) rooms.relay(MSG.UPDATE, docId, change)
  }

  async function answerSync(device: Device, docId: string, stateVector: Uint8Array): Promise<void> {
    releasePieces(device, docId)
    device.refused.delete(docId)
    try {
      for (const bytes of await documents.answerSync(docId, stateVector)) {
        if (!device.joined.has(docId)) return
        // One piece after the other, so that the window's other documents are not held up by a large one.
        await new Promise<void>(resolve => device.socket.send(bytes, () => resolve()))
      }
    } catch (error) {
      refuse(device, error)
    }
  }

  function onClose(device: Device): void {
    everyone.delete(device)
    forget(device)
    for (const docId of device.joined) leave(device, docId)
  }

  endpoint.on('connection', (socket: WebSocket, request: IncomingMessage) => {
    const write = (data: string | Uint8Array) => {
      if (socket.readyState === socket.OPEN) socket.send(data)
    }
    const device: Device = {
      socket,
      line: request.socket,
      user: null,
      token: null,
      joined: new Set(),
      refused: new Set(),
      busy: new Map(),
      pieces: new Map(),
      alive: true,
      received: 0,
      send: message => write(JSON.stringify(message)),
      sendBytes: write,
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
        if (isBinary) onFrame(device, bytes)
        else onText(device, bytes.toString())
      } catch (error) {
        refuse(device, error)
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
      const { bytesRead } = device.line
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
