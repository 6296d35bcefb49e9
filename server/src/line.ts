// Line: one document on one window's socket. Its messages are handled in their order, while other documents' go on.

import { MSG } from '../../src/common/sync/frames'
import type { Documents } from './documents'
import type { Peer, Rooms } from './rooms'

/** One window's socket, as its lines know it. */
export interface WindowSocket extends Peer {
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
  /** Of a change that comes in pieces: how many are still to come, and what waits to be relayed. */
  #pieces: { left: number; held: Uint8Array[] } | null = null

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

  /** `mayJoin` finds out whether the document is the user's, and tells the window when it is not. */
  join(mayJoin: () => Promise<boolean>): void {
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
      this.#window.send({ t: 'joined', doc: this.#docId })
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
      if (this.#isJoined && left > 1) this.#pieces = { left, held: [] }
    })
  }

  onFrame(type: number, payload: Uint8Array<ArrayBuffer>): void {
    this.#inOrder(() => {
      if (!this.#isJoined) return
      if (type === MSG.AWARENESS) this.#rooms.relay(MSG.AWARENESS, this.#docId, payload, this.#window)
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
    this.#rooms.relayPieces(this.#docId, this.#pieces?.held ?? [], this.#window)
    this.#pieces = null
  }

  /** Other devices get only what the server's own copy has taken: they could never get rid of a bad update. */
  async #takeUpdate(payload: Uint8Array): Promise<void> {
    const taken = await this.#documents.update(this.#docId, payload)
    if (!taken) {
      this.#releasePieces()
      this.#isRefused = true
      this.#window.send({ t: 'failed', doc: this.#docId, why: 'update' })
      return
    }
    if (this.#pieces) {
      this.#pieces.held.push(...taken.toOthers)
      if (--this.#pieces.left < 1) this.#releasePieces()
    } else
      for (const change of taken.toOthers) this.#rooms.relay(MSG.UPDATE, this.#docId, change, this.#window)
    for (const change of taken.toAll) this.#rooms.relay(MSG.UPDATE, this.#docId, change)
  }

  async #answerSync(stateVector: Uint8Array): Promise<void> {
    this.#releasePieces()
    this.#isRefused = false
    try {
      for (const bytes of await this.#documents.answerSync(this.#docId, stateVector)) {
        if (!this.#isJoined) return
        // One piece after the other, so that the window's other documents are not held up by a large one.
        await this.#window.sendSlowly(bytes)
      }
    } catch (error) {
      this.#window.refuse(error)
    }
  }
}
