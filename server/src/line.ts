// Line: one document on one window's socket. Its messages are handled in their order, while other documents' go on.

import { MSG } from '../../src/common/sync/frames'
import type { InTurn } from '../../src/common/sync/messages'
import type { Documents } from './documents'
import type { Peer, Rooms } from './rooms'

/** One window's socket, as its lines know it. */
export interface WindowSocket extends Peer {
  /** Before so many bytes are sent slowly; answers with what is to be called afterwards. Throws when too many are on their way. */
  reserve(bytes: number): () => void
  /** Settled when the bytes have left. */
  sendSlowly(bytes: Uint8Array): Promise<void>
  /** Ends the connection of a window that sent what cannot be handled. */
  refuse(error: unknown): void
  isOpen(): boolean
}

export class Line {
  readonly #docId: string
  readonly #window: WindowSocket
  readonly #rooms: Rooms
  readonly #documents: Documents
  #isJoined = false
  /** An update was not taken: nothing more is confirmed until the next exchange. */
  #isRefused = false
  /** The last message, while it is being handled: the next one waits for it. */
  #busy: Promise<void> | null = null
  /** The change that came too late to be taken: nothing that builds on it is taken before the next exchange. */
  #late: { inTurn: InTurn } | null = null
  /** What the window had heard when it made the next change. Those of earlier versions don't tell. */
  #heard: { n: number; inTurn: InTurn } | null = null
  /** Of a change that comes in pieces: how many are still to come, and what waits to be relayed. */
  #pieces: { left: number; held: Uint8Array[]; inTurn: InTurn } | null = null

  constructor(docId: string, window: WindowSocket, rooms: Rooms, documents: Documents) {
    this.#docId = docId
    this.#window = window
    this.#rooms = rooms
    this.#documents = documents
  }

  /** Whether there is anything to remember. */
  get isInUse(): boolean {
    return this.#isJoined || this.#isRefused || this.#busy !== null
  }

  /** The end of all that has come so far; null when that is done. */
  get settled(): Promise<void> | null {
    return this.#busy
  }

  /**
   * `mayJoin` finds out whether the document is the user's, and tells the window when it is not. `knowsBegun`: the window knows of
   * changes that begin something.
   */
  join(mayJoin: () => Promise<boolean>, knowsBegun: boolean): void {
    this.#inOrder(async () => {
      if (!(await mayJoin())) return
      const joined = await this.#rooms.join(this.#docId, this.#window)
      if (joined !== true) {
        this.#window.send({ t: 'failed', doc: this.#docId, why: joined })
        return
      }
      if (!this.#window.isOpen()) {
        this.#rooms.leave(this.#docId, this.#window) // it closed while the document was being opened
        return
      }
      this.#isJoined = true
      for (const peer of this.#rooms.others(this.#docId, this.#window))
        peer.send({ t: 'peer-joined', doc: this.#docId })
      this.#late = null
      this.#heard = null
      this.#rooms.order(this.#docId)?.enter(this.#window, knowsBegun) // both sides count from here
      this.#window.send({ t: 'joined', doc: this.#docId, begins: true })
    })
  }

  /** After the updates that the window sent before. */
  leave(): void {
    this.#inOrder(() => {
      this.#releasePieces()
      this.#isJoined = false
      this.#rooms.leave(this.#docId, this.#window)
    })
  }

  /** The answer names the document and the request as the window did. */
  confirm(answer: { doc: string; n: number }): void {
    this.#inOrder(() => {
      this.#releasePieces()
      if (this.#late) return // it asks again after the exchange
      const why = this.#isJoined && (this.#rooms.failing(this.#docId) || (this.#isRefused && 'update'))
      this.#window.send(why ? { t: 'failed', doc: this.#docId, why } : { t: 'ack', ...answer })
    })
  }

  flush(): void {
    this.#inOrder(async () => {
      const isWhole = this.#isJoined && !this.#isRefused
      const ok = isWhole && (await this.#documents.flush(this.#docId))
      this.#window.send({ t: 'flushed', doc: this.#docId, ok })
    })
  }

  /** The next updates are pieces of one change. */
  expectPieces(left: number): void {
    this.#inOrder(() => {
      this.#releasePieces()
      if (this.#isJoined && left > 1) this.#pieces = { left, held: [], inTurn: this.#heard?.inTurn ?? null }
    })
  }

  /** The window had taken in `n` updates of the document when it made the next change. */
  hear(n: number, inTurn: InTurn): void {
    this.#inOrder(() => {
      this.#releasePieces()
      this.#heard = { n, inTurn: this.#rooms.order(this.#docId)?.saidBy(this.#window, inTurn) ?? null }
    })
  }

  onFrame(type: number, payload: Uint8Array<ArrayBuffer>): void {
    this.#inOrder(() => {
      if (!this.#isJoined) return
      if (type === MSG.AWARENESS) this.#rooms.relayAwareness(this.#docId, payload, this.#window)
      if (type === MSG.UPDATE) return this.#takeUpdate(payload)
      if (type === MSG.SYNC_STEP1) void this.#answerSync(payload)
    })
  }

  #inOrder(work: () => void | Promise<void>): void {
    const running = this.#busy ? this.#busy.then(work) : work()
    if (!running) return
    const done = running
      .catch(error => this.#window.refuse(error))
      .finally(() => {
        if (this.#busy === done) this.#busy = null
      })
    this.#busy = done
  }

  /** Also when the rest will not come: the others must get all that the server has taken. */
  #releasePieces(): void {
    if (!this.#pieces) return
    const { held, inTurn } = this.#pieces
    this.#pieces = null
    this.#endChange(held, inTurn)
  }

  #endChange(changes: readonly Uint8Array[], inTurn: InTurn): void {
    const order = this.#rooms.order(this.#docId)
    order?.take(this.#window)
    this.#rooms.relay(this.#docId, changes, { sender: this.#window, inTurn })
    order?.release(this.#window)
    if (this.#heard) this.#heard.inTurn = null
  }

  /** Other devices get only what the server's own copy has taken: they could never get rid of a bad update. */
  async #takeUpdate(payload: Uint8Array): Promise<void> {
    const order = this.#rooms.order(this.#docId)
    if (this.#late || !order) return
    await order.inTurn(this.#window, async () => {
      const { n, inTurn } = this.#heard ?? { n: Number.POSITIVE_INFINITY, inTurn: null }
      const isBegun = !!this.#pieces?.held.length
      if (!isBegun && order.isLate(this.#window, n, inTurn)) {
        this.#late = { inTurn }
        this.#pieces = null
        return
      }
      const taken = await this.#documents.update(this.#docId, payload)
      if (!taken) {
        this.#releasePieces()
        order.release(this.#window)
        this.#isRefused = true
        this.#window.send({ t: 'failed', doc: this.#docId, why: 'update' })
        return
      }
      if (this.#pieces) {
        order.hold(this.#window)
        this.#pieces.held.push(...taken.toOthers)
        if (--this.#pieces.left < 1) this.#releasePieces()
      } else this.#endChange(taken.toOthers, inTurn)
      this.#rooms.relay(this.#docId, taken.toAll)
    })
  }

  async #answerSync(stateVector: Uint8Array): Promise<void> {
    this.#releasePieces()
    this.#isRefused = false
    const order = this.#rooms.order(this.#docId)
    if (!order) return
    let release: (() => void) | undefined
    try {
      const answer = async () => {
        const frames = await this.#documents.answerSync(this.#docId, stateVector)
        order.answer(this.#window)
        if (this.#late) order.hold(this.#window, this.#late.inTurn === 'begins')
        this.#late = null
        return frames
      }
      const frames = await order.inTurn(this.#window, answer)
      release = this.#window.reserve(frames.reduce((sum, { length }) => sum + length, 0))
      for (const bytes of frames) {
        if (!this.#isJoined) return
        if (bytes[0] === MSG.UPDATE) order.send(this.#window)
        // One piece after the other, so that the window's other documents are not held up by a large one.
        await this.#window.sendSlowly(bytes)
      }
    } catch (error) {
      this.#window.refuse(error)
    } finally {
      release?.()
    }
  }
}
