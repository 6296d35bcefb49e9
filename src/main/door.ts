// The door: the HTTP server that pages come from, and the messages between each page and the host.

import { randomBytes, randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { extname, join, normalize } from 'node:path'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import {
  type EventName,
  type Events,
  pack,
  type RequestName,
  type Requests,
  type SendName,
  type Sends,
  Stored,
  seal,
  unpack,
  unseal,
} from '../bridge'
import { videoServiceOf } from '../common/videoService'
import { Carrier, type Part } from './carrier'
import { StoredFile } from './files'
import {
  type Apart,
  type Ask,
  BYTES_HOST,
  INLINE_BYTES,
  type OwnRequests,
  SOCKET_PATH,
  type Tell,
} from './messages'

const PAGE_HOST = 'quorvel.localhost'
/**
 * Names no port, although the server listens on one that the system picks. Both the Host and the
 * Origin header are compared with these bare forms, so pages must be opened without a port in
 * their address.
 */
export const PAGE_ORIGIN = `http://${PAGE_HOST}`

/**
 * Looked up by the file's extension as it is written; one that is not listed goes out as
 * application/octet-stream.
 */
const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

// What a page of the program may load; documents bring pictures and players from the web.
const POLICY = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "worker-src 'self' blob:",
  "style-src 'self' 'unsafe-inline'",
  `img-src 'self' data: blob: https: ${videoServiceOf(process.env).thumbnails}`,
  "font-src 'self' data:",
  "connect-src 'self' http: https: ws: wss: data: blob:",
  "media-src 'self' data: blob: mediastream:",
  `frame-src ${videoServiceOf(process.env).player} https://www.youtube.com https://player.vimeo.com`,
  "object-src 'none'",
  "base-uri 'none'",
].join('; ')

/** Windows start on it, and dialogs are built in it. */
const EMPTY_PAGE =
  '<!doctype html><meta charset="utf-8"><link rel="icon" href="data:,"><style>html { background: #eef0f3 }</style>'

/** One page that may talk to the host. It outlives reloads, not its window. */
export class Guest {
  /**
   * The door finds the guest by this, and the page presents it as its WebSocket subprotocol. Hex
   * keeps the 48 characters within what that header allows.
   */
  readonly secret = randomBytes(24).toString('hex')
  /** For the carrier alone: it stands in addresses, and opens nothing else. */
  readonly ticket = randomBytes(24).toString('hex')
  private readonly farewells: (() => void)[] = []
  /**
   * Stands for one connection, not for the guest: connect puts a new controller here each time.
   * Take the signal from `page` when work starts, as one taken before a reconnect is already
   * aborted.
   */
  private life = new AbortController()
  socket: WebSocket | null = null
  gone = false

  constructor(
    /** The page's address; its parameters tell app and document. */
    readonly url: URL,
    private readonly carrier: Carrier,
  ) {
    carrier.admit(this.ticket)
  }

  /** Aborts when the page that is there now reloads, crashes or closes. */
  get page(): AbortSignal {
    return this.life.signal
  }

  /**
   * The earlier page's work is aborted before the new socket takes over. The close handler holds
   * its own `life`, so an old socket that closes late can't abort the page that followed it.
   */
  connect(socket: WebSocket): void {
    this.socket?.close()
    this.life.abort()
    const life = new AbortController()
    this.life = life
    this.socket = socket
    socket.on('close', () => life.abort())
  }

  tell<E extends EventName>(channel: E, ...payload: Parameters<Events[E]>): void {
    this.post({ channel, payload })
  }

  /**
   * Takes one of three ways: plain text when there are no bytes, one sealed frame when they are
   * few and in memory, and otherwise the text alone, with the bytes left at the carrier. A Stored
   * part goes by the carrier however small it is.
   */
  post(message: Tell): void {
    if (this.socket?.readyState !== 1) return // a page that reloads asks again
    const { text, bytes, size } = pack(message)
    if (!bytes.length) this.socket.send(text)
    else if (size <= INLINE_BYTES && !bytes.some(part => part instanceof Stored))
      this.socket.send(seal({ text, bytes, size }))
    else {
      const name = randomUUID()
      // Offered before the name is sent, so the bytes are there when the page comes for them.
      this.carrier.offer(this.ticket, name, bytes.map(asPart))
      this.socket.send(JSON.stringify({ text, bytes: name, size } satisfies Apart))
    }
  }

  onGone(farewell: () => void): void {
    this.farewells.push(farewell)
  }

  /**
   * Farewells run last, in the order they were added, and find the guest already gone, its page
   * aborted and its ticket dismissed. One that throws keeps those after it from running.
   */
  leave(): void {
    this.gone = true
    this.socket?.close()
    this.life.abort()
    this.carrier.dismiss(this.ticket)
    for (const farewell of this.farewells) farewell()
  }
}

/**
 * Only a StoredFile has a descriptor to read from. Any other Stored throws, which reaches the page
 * as an error when it happens while an ask is being answered.
 */
function asPart(bytes: Uint8Array | Stored): Part {
  if (bytes instanceof Uint8Array) return bytes
  if (bytes instanceof StoredFile) return { fd: bytes.fd, length: bytes.length }
  throw new Error('bytes of an unknown kind')
}

/** What a handler may give for what a page gets: a file in place of its bytes. */
type Given<T> = T extends Uint8Array
  ? Uint8Array | StoredFile
  : T extends object
    ? { [K in keyof T]: Given<T[K]> }
    : T

type AllRequests = Requests & OwnRequests

type Handler<F extends (...args: any[]) => any> = (
  guest: Guest,
  ...args: Parameters<F>
) => Given<ReturnType<F>> | Promise<Given<ReturnType<F>>>

/** Serves addresses that begin with its path. */
export type Route = (path: string, request: IncomingMessage, response: ServerResponse) => void | Promise<void>

/**
 * Guests are found by secret, handlers by channel and routes by the start of the path. A page's
 * files come through serve and its messages through upgrade and then take, on the same port.
 */
export class Door {
  private readonly guests = new Map<string, Guest>()
  /**
   * Requests and sends share this map, so a channel has one handler and a later registration
   * replaces the earlier one.
   */
  private readonly handlers = new Map<string, (guest: Guest, ...args: any[]) => unknown>()
  private readonly routes = new Map<string, Route>()
  /**
   * With noServer the handshake waits until upgrade has checked who asks. A message above 64 MiB
   * makes ws close the connection, so larger bytes have to come by the carrier.
   */
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 * 1024 })
  private readonly server = createServer((request, response) => {
    this.serve(request, response).catch(error => {
      console.error('[page]', error)
      // Once headers are out the status can't change any more, so the response is merely ended.
      if (!response.headersSent) response.writeHead(500)
      response.end()
    })
  })

  private readonly carrier = new Carrier(BYTES_HOST, PAGE_ORIGIN)

  /**
   * The folder must be absolute and written as join writes it, without '..' or doubled slashes,
   * because sendFile tests that the joined path begins with it.
   */
  constructor(private readonly folder: string) {
    this.server.on('upgrade', (request, socket, head) => this.upgrade(request, socket, head))
  }

  /** Answers with the port of each host name that pages use. */
  async listen(): Promise<Record<string, number>> {
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject)
      this.server.listen(0, '127.0.0.1', resolve)
    })
    this.server.on('error', error => console.error('[page]', error))
    const { port } = this.server.address() as { port: number }
    return { [PAGE_HOST]: port, [BYTES_HOST]: await this.carrier.port }
  }

  invite(url: URL): Guest {
    const guest = new Guest(url, this.carrier)
    this.guests.set(guest.secret, guest)
    guest.onGone(() => this.guests.delete(guest.secret))
    return guest
  }

  handle<C extends keyof AllRequests>(channel: C, handler: Handler<AllRequests[C]>): void {
    this.handlers.set(channel, handler)
  }

  /** Asks another service, as the guest would. Null while nobody handles the channel. */
  async ask<C extends RequestName>(guest: Guest, channel: C, ...args: Parameters<Requests[C]>) {
    // An unhandled channel and a handler that answers undefined both come out as null, so a caller
    // can't tell them apart. What the handler throws reaches the caller.
    const answer = await this.handlers.get(channel)?.(guest, ...args)
    return (answer ?? null) as Awaited<ReturnType<Requests[C]>> | null
  }

  hear<C extends SendName>(channel: C, handler: Handler<Sends[C]>): void {
    this.handlers.set(channel, handler)
  }

  route(path: string, route: Route): void {
    this.routes.set(path, route)
  }

  // A name that some other site points at this computer is not ours.
  private static isOurs(request: IncomingMessage): boolean {
    return request.headers.host === PAGE_HOST
  }

  private upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
    // Set before anything is written, since an 'error' event without a listener would bring the
    // process down.
    socket.on('error', () => undefined) // whoever knocks may hang up
    const guest = this.guests.get(request.headers['sec-websocket-protocol'] ?? '')
    // The right secret is not enough: the host, the origin and the socket's path have to match
    // too. A missing protocol header finds no guest.
    const fromPage = Door.isOurs(request) && request.headers.origin === PAGE_ORIGIN
    if (!guest || !fromPage || request.url !== SOCKET_PATH) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      return
    }
    this.sockets.handleUpgrade(request, socket, head, client => {
      guest.connect(client)
      client.on('error', error => console.error('[page]', error))
      client.on('message', (data: Buffer, isBinary) => void this.take(guest, data, isBinary))
    })
  }

  /**
   * Runs for each message without waiting for the one before, so a message whose bytes come by the
   * carrier can be overtaken by a later one. Handlers that need an order must keep it themselves.
   */
  private async take(guest: Guest, data: Buffer, isBinary: boolean) {
    let ask: Ask
    try {
      const message: Ask | Apart = isBinary ? unseal(data) : JSON.parse(data.toString())
      if ('bytes' in message) {
        const piece = await this.carrier.take(guest.ticket, message.bytes)
        if (!piece) throw new Error('the bytes did not arrive')
        ask = unpack(message.text, piece)
      } else ask = message
    } catch (error) {
      // Without a readable message there is no id to answer to, so the failure is only logged.
      console.error('[page]', error)
      return
    }
    const { id, channel } = ask
    try {
      const handler = this.handlers.get(channel)
      if (!handler) throw new Error(`no handler for "${channel}"`)
      // JSON turns an undefined argument into null. Turning it back lets default parameters work,
      // but a handler can't receive null as an argument of its own; nulls inside objects stay.
      const answer = await handler(guest, ...ask.args.map(arg => arg ?? undefined))
      // A message without an id is a send: its answer is dropped and its error goes to the log.
      if (id !== undefined) guest.post({ id, answer: answer ?? null })
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error)
      if (id !== undefined) guest.post({ id, error: text })
      else console.error(`[${channel}]`, error)
    }
  }

  private async serve(request: IncomingMessage, response: ServerResponse) {
    if (!Door.isOurs(request)) return void response.writeHead(403).end()
    const { pathname } = new URL(request.url ?? '/', PAGE_ORIGIN)
    // The first registered route that fits wins, so a longer path must be registered before a
    // shorter one that begins it. Routes come before the method check and may therefore take a
    // POST. Returning the promise brings a route's failure to the catch in `server`.
    for (const [path, route] of this.routes)
      if (pathname.startsWith(path)) return route(pathname.slice(path.length), request, response)
    if (request.method !== 'GET' && request.method !== 'HEAD') return void response.writeHead(405).end()
    await this.sendFile(pathname, response)
  }

  private async sendFile(pathname: string, response: ServerResponse) {
    if (/^\/(\w+\/blank|dialog\/)$/.test(pathname)) {
      response.writeHead(200, { 'content-type': TYPES['.html'] }).end(EMPTY_PAGE)
      return
    }
    const page = /^\/(word|sheet|point|pdf)\/$/.test(pathname)
    // Normalizing comes after decoding, so an encoded '..' is resolved too: '/%2e%2e%2fa.js'
    // becomes '/../a.js' and then '/a.js', which stays inside the folder.
    const name = page ? 'index.html' : normalize(decodeURIComponent(pathname))
    const path = join(this.folder, name)
    const info = path.startsWith(this.folder) ? await stat(path).catch(() => null) : null
    if (!info?.isFile()) return void response.writeHead(404).end()
    response.writeHead(200, {
      'content-type': TYPES[extname(path)] ?? 'application/octet-stream',
      'content-length': info.size,
      // The build gives every asset a name of its own.
      'cache-control': pathname.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      ...(page ? { 'content-security-policy': POLICY } : {}),
    })
    // By the time reading fails the status and length are sent, so the connection is cut and the
    // page sees a failed load instead of a short file. For HEAD, Node drops the body.
    createReadStream(path)
      .on('error', () => response.destroy())
      .pipe(response)
  }
}
