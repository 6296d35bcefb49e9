// The window's line to the document server: it is made anew when it is lost, signs in, and notices when it is dead.

import {
  AUTH_TIMEOUT,
  CLOSE_AUTH,
  type ClientMessage,
  type FrameType,
  frame,
  type ServerMessage,
} from '../../../../common/sync'

const FIRST_BACKOFF_MS = 1000
const MAX_BACKOFF_MS = 15_000
/** A question that gets no answer for so long, with nothing left to send, was asked on a dead line. */
const SILENCE_MS = 60_000
/** So much more for each byte that the server has to take in first: 60 MB, as a sort of a million cells makes, two minutes. */
const SILENCE_MS_PER_BYTE = 2000 / 2 ** 20
/** A page that was busy itself hears of the time before it hears what has come in meanwhile. */
const HEARING_MS = 1000

export interface ConnectionEvents {
  onMessage: (message: ServerMessage) => void
  onFrame: (message: Uint8Array<ArrayBuffer>) => void
  /** Told before the next attempt, and also after an attempt that failed. */
  onLost: () => void
  /** The server refuses the session: there is no further attempt. */
  onUnauthorized: () => void
}

export class Connection {
  readonly #address: string
  readonly #token: string
  readonly #events: ConnectionEvents
  #socket: WebSocket | null = null
  #isReady = false
  #stopped = false
  #backoff = FIRST_BACKOFF_MS
  #reconnectTimer: ReturnType<typeof setTimeout> | undefined
  #silenceTimer: ReturnType<typeof setTimeout> | undefined
  /** Bytes sent on this line, and those that the server has taken in, as its confirmations tell. */
  #sent = 0
  #taken = 0
  /** Confirmations asked for, with what had been sent by then. */
  #asked: { doc: string; n: number; sent: number }[] = []

  constructor(address: string, token: string, events: ConnectionEvents) {
    this.#address = address
    this.#token = token
    this.#events = events
    globalThis.addEventListener?.('online', this.#reconnectNow)
    this.#connect()
  }

  /** The server has taken the session. */
  get isReady(): boolean {
    return this.#isReady
  }

  /** Bytes that wait in the socket. */
  get waiting(): number {
    return this.#socket?.bufferedAmount ?? 0
  }

  /** What was sent before still goes out. */
  close(): void {
    this.#stopped = true
    globalThis.removeEventListener?.('online', this.#reconnectNow)
    clearTimeout(this.#reconnectTimer)
    this.#socket?.close()
  }

  send(message: ClientMessage): void {
    if (this.#socket?.readyState !== WebSocket.OPEN) return
    if (message.t === 'ack?') this.#asked.push({ doc: message.doc, n: message.n, sent: this.#sent })
    this.#socket.send(JSON.stringify(message))
  }

  sendFrame(type: FrameType, docId: string, payload: Uint8Array): void {
    if (this.#socket?.readyState !== WebSocket.OPEN) return
    this.#sent += payload.length
    this.#socket.send(frame(type, docId, payload))
  }

  /** Sends a question. A computer that slept, or changed its network, is not told that its connection is gone. */
  ask(question: ClientMessage): void {
    this.send(question)
    this.#expectAnswer(this.#socket)
  }

  #expectAnswer(socket: WebSocket | null): void {
    clearTimeout(this.#silenceTimer)
    this.#silenceTimer = setTimeout(
      () => {
        if (socket?.bufferedAmount) this.#expectAnswer(socket)
        else this.#silenceTimer = setTimeout(() => socket?.close(), HEARING_MS)
      },
      SILENCE_MS + (this.#sent - this.#taken) * SILENCE_MS_PER_BYTE,
    )
  }

  #reconnectNow = (): void => {
    if (this.#stopped || this.#socket) return
    clearTimeout(this.#reconnectTimer)
    this.#backoff = FIRST_BACKOFF_MS
    this.#connect()
  }

  #connect(): void {
    if (!this.#token) return // nobody is signed in: documents stay as without a connection
    const socket = new WebSocket(this.#address)
    socket.binaryType = 'arraybuffer'
    this.#socket = socket
    socket.onopen = () => this.send({ t: 'auth', token: this.#token })
    socket.onmessage = event => {
      if (this.#stopped) return
      clearTimeout(this.#silenceTimer)
      if (typeof event.data === 'string') this.#onText(event.data)
      else this.#events.onFrame(new Uint8Array(event.data as ArrayBuffer))
    }
    socket.onclose = event => this.#onClose(event)
  }

  #onText(text: string): void {
    const message: ServerMessage = JSON.parse(text)
    if (message.t === 'ready') {
      this.#isReady = true
      this.#backoff = FIRST_BACKOFF_MS
    }
    if (message.t === 'ack') this.#noteTaken(message.doc, message.n)
    this.#events.onMessage(message)
  }

  /** Each document's questions are answered in their order; some never are. */
  #noteTaken(doc: string, n: number): void {
    const isAnswered = (each: { doc: string; n: number }) => each.doc === doc && each.n <= n
    this.#taken = Math.max(this.#taken, this.#asked.findLast(isAnswered)?.sent ?? 0)
    this.#asked = this.#asked.filter(each => !isAnswered(each))
  }

  #onClose({ code, reason }: CloseEvent): void {
    clearTimeout(this.#silenceTimer)
    this.#socket = null
    this.#sent = this.#taken = 0
    this.#asked = []
    this.#isReady = false
    this.#events.onLost()
    if (this.#stopped) return
    if (code === CLOSE_AUTH && reason !== AUTH_TIMEOUT) {
      this.#events.onUnauthorized()
      return
    }
    this.#reconnectTimer = setTimeout(() => this.#connect(), this.#backoff)
    this.#backoff = Math.min(this.#backoff * 2, MAX_BACKOFF_MS)
  }
}
