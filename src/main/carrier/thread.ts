// The carrier's thread: takes large pieces of bytes from pages and gives them, while the host's own thread stays free.
import { close, createReadStream, rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { parentPort, workerData } from 'node:worker_threads'
import type { CarrierStart, FromCarrier, Part, ToCarrier } from './records'

/** More than a page may ever send at once: what all files of one selection may weigh together. */
const MAX_BYTES = 838_860_800 + 1024 * 1024

interface Account {
  /** Offered to the page. */
  outgoing: Map<string, Part[]>
  /** Sent by the page, in pieces. */
  incoming: Map<string, Uint8Array>
}

const { host, origin, socket } = workerData as CarrierStart
const accounts = new Map<string, Account>()
const tell = (message: FromCarrier) => parentPort!.postMessage(message)

const closePart = (part: Part) => {
  if (!(part instanceof Uint8Array)) close(part.fd, error => error && console.error('[carrier]', error))
}

parentPort!.on('message', (message: ToCarrier) => {
  const account = accounts.get(message.ticket)
  if (message.kind === 'admit') accounts.set(message.ticket, { outgoing: new Map(), incoming: new Map() })
  else if (message.kind === 'offer') {
    if (account) account.outgoing.set(message.name, message.parts)
    else message.parts.forEach(closePart)
  } else if (message.kind === 'take') {
    tell({ kind: 'taken', name: message.name, bytes: account?.incoming.get(message.name) ?? null })
    account?.incoming.delete(message.name)
  } else {
    for (const parts of account?.outgoing.values() ?? []) parts.forEach(closePart)
    accounts.delete(message.ticket)
  }
})

/** One piece of a larger whole, at its place in it. */
async function receive(request: IncomingMessage, account: Account, name: string, search: URLSearchParams) {
  const [start, size] = [Number(search.get('at')), Number(search.get('size'))]
  if (!(size <= MAX_BYTES)) return 413
  // Shared, so that the host's thread gets it without a copy.
  const whole = account.incoming.get(name) ?? new Uint8Array(new SharedArrayBuffer(size))
  account.incoming.set(name, whole)
  let at = start
  for await (const part of request) {
    if (at + part.length > whole.length) return 413
    whole.set(part, at)
    at += part.length
  }
  return 204
}

async function give(response: ServerResponse, parts: readonly Part[]) {
  const size = parts.reduce((sum, part) => sum + part.length, 0)
  response.writeHead(200, { 'content-length': size, 'cache-control': 'no-store' })
  for (const part of parts) {
    if (part instanceof Uint8Array) response.write(part)
    else if (part.length) {
      const stream = createReadStream('', {
        fd: part.fd,
        start: 0,
        end: part.length - 1,
        highWaterMark: 1024 * 1024,
      })
      await pipeline(stream, response, { end: false })
    } else closePart(part)
  }
  response.end()
}

async function answer(request: IncomingMessage, response: ServerResponse) {
  const [, ticket = '', name = '', search] = /^\/(\w+)\/([^/?]+)\??(.*)$/.exec(request.url ?? '') ?? []
  const account = accounts.get(ticket)
  if (!account || request.headers.host !== host) return void response.writeHead(403).end()
  response.setHeader('access-control-allow-origin', origin)
  if (request.method === 'POST')
    return void response.writeHead(await receive(request, account, name, new URLSearchParams(search))).end()
  const parts = account.outgoing.get(name)
  account.outgoing.delete(name)
  if (parts) await give(response, parts)
  else response.writeHead(404).end()
}

rmSync(socket, { force: true }) // that of a thread that died
createServer((request, response) => {
  answer(request, response).catch(error => {
    console.error('[carrier]', error)
    response.destroy()
  })
}).listen(socket, () => tell({ kind: 'listening' }))
