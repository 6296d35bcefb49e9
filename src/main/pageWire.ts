// The page's end of the messages with the host.
import { type EventName, pack, seal, unpack, unseal, type Wire } from '../bridge'
import {
  type Apart,
  type Ask,
  BYTES_PATH,
  INLINE_BYTES,
  SECRET_HEADER,
  SOCKET_PATH,
  type Tell,
} from './messages'

/** The host puts this in front of the script. */
declare const PAGE: { origin: string; secret: string }

export class PageWire implements Wire {
  private readonly listeners = new Map<string, Set<(...payload: any[]) => void>>()
  private readonly pending = new Map<
    number,
    { resolve: (answer: any) => void; reject: (error: Error) => void }
  >()
  private socket = this.connect()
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
    const packed = pack(ask)
    if (packed.size === 0) return (await this.socket).send(packed.text)
    if (packed.size <= INLINE_BYTES) return (await this.socket).send(seal(packed))
    const bytes = crypto.randomUUID()
    // As a blob they go to the browser in shared memory: four times as quick as the array itself.
    await this.fetch(bytes, { method: 'POST', body: new Blob(packed.bytes as BlobPart[]) })
    const apart: Apart = { text: packed.text, bytes, size: packed.size }
    ;(await this.socket).send(JSON.stringify(apart))
  }

  private async fetch(bytes: string, request: RequestInit = {}) {
    const answer = await fetch(`${PAGE.origin}${BYTES_PATH}${bytes}`, {
      ...request,
      headers: { [SECRET_HEADER]: PAGE.secret },
    })
    if (!answer.ok) throw new Error(`the program refused the bytes (${answer.status})`)
    return new Uint8Array(await answer.arrayBuffer())
  }

  private async take(data: string | ArrayBuffer) {
    let message = typeof data === 'string' ? JSON.parse(data) : unseal(new Uint8Array(data))
    if ('bytes' in message) {
      const { text, bytes } = message as Apart
      try {
        message = unpack(text, await this.fetch(bytes))
      } catch (error) {
        message = { id: JSON.parse(text).id, error: String(error) }
      }
    }
    this.deliver(message)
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
