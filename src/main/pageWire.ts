// The page's end of the messages with the host.
import { type EventName, pack, seal, unpack, unseal, type Wire } from '../bridge'
import { nextTask } from '../common/nextTask'
import { type Apart, type Ask, BYTES_HOST, INLINE_BYTES, SOCKET_PATH, type Tell } from './messages'

/** The host puts this in front of the script. */
declare const PAGE: { origin: string; secret: string; ticket: string }

export class PageWire implements Wire {
  private readonly listeners = new Map<string, Set<(...payload: any[]) => void>>()
  private readonly pending = new Map<
    number,
    { resolve: (answer: any) => void; reject: (error: Error) => void }
  >()
  private socket = this.connect()
  private events = Promise.resolve()
  private lastId = 0

  request = (channel: string, args: unknown[]) =>
    new Promise<any>((resolve, reject) => {
      const id = ++this.lastId
      this.pending.set(id, { resolve, reject })
      this.post({ id, channel, args }).catch(error => {
        this.pending.delete(id)
        reject(error)
      })
    })

  send = (channel: string, args: unknown[]) => {
    this.post({ channel, args }).catch(error => console.error('[bridge]', error))
  }

  listen = (channel: EventName, listener: (...payload: any[]) => void) => {
    // A fresh function, so that a listener given twice has two removers.
    const entry = (...payload: any[]) => listener(...payload)
    const all = this.listeners.get(channel) ?? new Set()
    this.listeners.set(channel, all.add(entry))
    return () => void all.delete(entry)
  }

  private connect(): Promise<WebSocket> {
    return new Promise((resolve, reject) => {
      const socket = new WebSocket(`${PAGE.origin.replace('http', 'ws')}${SOCKET_PATH}`, PAGE.secret)
      socket.binaryType = 'arraybuffer'
      socket.onopen = () => resolve(socket)
      socket.onmessage = ({ data }) => void this.take(data)
      socket.onclose = () => {
        const lost = new Error('the connection to the program was lost')
        reject(lost)
        for (const { reject } of this.pending.values()) reject(lost)
        this.pending.clear()
        setTimeout(() => {
          this.socket = this.connect()
          this.socket.catch(() => undefined) // whoever asks next hears of it
        }, 500)
      }
    })
  }

  private async post(ask: Ask) {
    const { text, bytes, size } = pack(ask)
    if (!bytes.length) return (await this.socket).send(text)
    if (size <= INLINE_BYTES) return (await this.socket).send(seal({ text, bytes, size }))
    const name = crypto.randomUUID()
    await this.upload(name, bytes as Uint8Array[], size)
    ;(await this.socket).send(JSON.stringify({ text, bytes: name, size } satisfies Apart))
  }

  /** In pieces, a few at a time: while one is on its way, the browser takes the next. */
  private async upload(name: string, bytes: readonly Uint8Array[], size: number) {
    const pieces = cut(bytes, PIECE_BYTES)
    const sendNext = async (): Promise<void> => {
      const piece = pieces.next().value
      if (!piece) return
      // As a blob it goes to the browser in shared memory: four times as quick as an array.
      const body = await blobOf(piece.parts)
      await this.fetch(`${name}?at=${piece.at}&size=${size}`, { method: 'POST', body })
      return sendNext()
    }
    await Promise.all([sendNext(), sendNext(), sendNext()])
  }

  // Without headers of its own, the browser needs no leave to ask another host.
  private async fetch(path: string, request?: RequestInit) {
    const answer = await fetch(`http://${BYTES_HOST}/${PAGE.ticket}/${path}`, request)
    if (!answer.ok) throw new Error(`the program refused the bytes (${answer.status})`)
    return answer
  }

  private async take(data: string | ArrayBuffer) {
    const message = typeof data === 'string' ? JSON.parse(data) : unseal(new Uint8Array(data))
    const isApart = 'bytes' in message
    const whole: Tell | Promise<Tell> = isApart ? this.fetchApart(message) : message
    const isEvent = 'channel' in (isApart ? JSON.parse(message.text) : message)
    if (!isEvent) return this.deliver(await whole)
    // Events keep their order, also behind one whose bytes are still on the way.
    this.events = this.events.then(async () => this.deliver(await whole)).catch(reportError)
  }

  private async fetchApart({ text, bytes }: Apart): Promise<Tell> {
    try {
      return unpack(text, new Uint8Array(await (await this.fetch(bytes)).arrayBuffer()))
    } catch (error) {
      return { id: JSON.parse(text).id, error: String(error) }
    }
  }

  private deliver(message: Tell) {
    if ('channel' in message) {
      for (const listener of [...(this.listeners.get(message.channel) ?? [])]) listener(...message.payload)
      return
    }
    const call = this.pending.get(message.id)
    this.pending.delete(message.id)
    if (message.error !== undefined) call?.reject(new Error(message.error))
    else call?.resolve(message.answer)
  }
}

const PIECE_BYTES = 4 * 1024 * 1024
const SLICE_BYTES = 512 * 1024 // much shorter ones no longer go by shared memory

/** Making a blob of bytes holds up the page, and joining blobs does not: keys get their turn between the slices. */
async function blobOf(parts: readonly Uint8Array[]): Promise<Blob> {
  const slices: Blob[] = []
  for (const slice of cut(parts, SLICE_BYTES)) {
    await nextTask()
    slices.push(new Blob(slice.parts as BlobPart[]))
  }
  return new Blob(slices)
}

/** Cuts a row of arrays into pieces of about the same length, each with its place in the whole. */
function* cut(bytes: readonly Uint8Array[], most: number) {
  let [at, length, parts] = [0, 0, [] as Uint8Array[]]
  for (const array of bytes)
    for (let start = 0; start < array.length; start += most) {
      const part = array.subarray(start, start + most)
      parts.push(part)
      length += part.length
      if (length < most) continue
      yield { at, parts }
      ;[at, length, parts] = [at + length, 0, []]
    }
  if (length) yield { at, parts }
}
