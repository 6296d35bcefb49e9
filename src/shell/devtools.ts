// The DevTools protocol over a browser's pipe: commands, answers and events, each message closed by a zero byte.
import type { Readable, Writable } from 'node:stream'

export type Params = Record<string, any>
type Listener = (params: Params, session?: string) => void

interface Pending {
  method: string
  session?: string
  resolve: (result: any) => void
  reject: (error: Error) => void
}

/** Part of a browser that answers commands: the browser itself, or one of its pages. */
export interface Commands {
  send: (method: string, params?: Params) => Promise<any>
}

export class DevTools implements Commands {
  private readonly pending = new Map<number, Pending>()
  private readonly listeners = new Map<string, Listener>()
  private lastId = 0
  private pieces: Buffer[] = []
  private open = true

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (piece: Buffer) => this.read(piece))
    for (const stream of [input, output]) {
      stream.on('error', () => this.close())
      stream.on('close', () => this.close())
    }
  }

  /** One listener for each event; it gets the session that the event came from. */
  on(method: string, listener: Listener): void {
    this.listeners.set(method, listener)
  }

  send(method: string, params: Params = {}, session?: string): Promise<any> {
    if (!this.open) return Promise.reject(new Error(`${method}: the browser is gone`))
    const id = ++this.lastId
    return new Promise((resolve, reject) => {
      this.pending.set(id, { method, session, resolve, reject })
      this.output.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`)
    })
  }

  page(session: string): Commands {
    return { send: (method, params) => this.send(method, params, session) }
  }

  /** A page that is gone answers nothing any more. */
  forget(session: string): void {
    this.refuse(call => call.session === session, 'the page is gone')
  }

  close(): void {
    this.open = false
    this.refuse(() => true, 'the browser is gone')
  }

  private refuse(which: (call: Pending) => boolean, reason: string) {
    for (const [id, call] of this.pending) {
      if (!which(call)) continue
      this.pending.delete(id)
      call.reject(new Error(`${call.method}: ${reason}`))
    }
  }

  private read(piece: Buffer) {
    let start = 0
    for (let end = piece.indexOf(0); end >= 0; end = piece.indexOf(0, start)) {
      this.pieces.push(piece.subarray(start, end))
      const text = Buffer.concat(this.pieces).toString()
      this.pieces = []
      start = end + 1
      this.take(JSON.parse(text))
    }
    if (start < piece.length) this.pieces.push(piece.subarray(start))
  }

  private take(message: any) {
    if (message.id === undefined) {
      this.listeners.get(message.method)?.(message.params, message.sessionId)
      return
    }
    const call = this.pending.get(message.id)
    if (!call) return
    this.pending.delete(message.id)
    if (message.error) call.reject(new Error(`${call.method}: ${message.error.message}`))
    else call.resolve(message.result)
  }
}
