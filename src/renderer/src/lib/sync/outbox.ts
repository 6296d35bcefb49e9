// Outbox: one document's updates on their way into the line. Large ones go in pieces and let other documents go first.

import {
  type ClientMessage,
  HEADER,
  MAX_FRAME_BYTES,
  MSG,
  needsSplitting,
  PIECE_BYTES,
  splitUpdate,
} from '../../../../common/sync'
import { WarmWorker } from '../warmWorker'
import type { Connection } from './connection'

export type Update = Uint8Array<ArrayBuffer>
/** Keeps the place of a large step while its updates are being cut. */
type Uncut = { whole: readonly Update[] }

/** What may not overtake the updates before it. */
type Question = () => void

/** With more than this waiting in the socket, the next piece of a large update lets others go first. */
const LINE_FULL_BYTES = 1024 * 1024
const LINE_CHECK_MS = 20

const splitter = new WarmWorker<Update, Update[]>(
  () => new Worker(new URL('./splitWorker.ts', import.meta.url), { type: 'module' }),
)
const splitHere = (update: Update) => [...splitUpdate(update, PIECE_BYTES)]
const fitsFrame = (piece: Update) => HEADER + piece.length <= MAX_FRAME_BYTES

export class Outbox {
  readonly #docId: string
  readonly #connection: Connection
  readonly #onGivenUp: (why: 'size' | 'server', hadMore: boolean) => void
  #queue: (Update | Uncut | ClientMessage | Question)[] = []
  #timer: ReturnType<typeof setTimeout> | undefined

  /** `onGivenUp`: a large update could not go, and what stood behind it was dropped with it. */
  constructor(
    docId: string,
    connection: Connection,
    onGivenUp: (why: 'size' | 'server', hadMore: boolean) => void,
  ) {
    this.#docId = docId
    this.#connection = connection
    this.#onGivenUp = onGivenUp
  }

  get isEmpty(): boolean {
    return !this.#queue.length
  }

  /** What goes before or behind an update. */
  say(message: ClientMessage): void {
    this.#queue.push(message)
    this.#empty()
  }

  /** Once everything has gone that waits now. */
  ask(question: Question): void {
    this.#queue.push(question)
    this.#empty()
  }

  /** The updates of one step, which others take as one. False when it is one value, and larger than the server takes. */
  add(updates: readonly Update[]): boolean {
    const [update] = updates
    if (updates.length > 1 || needsSplitting(update, PIECE_BYTES)) {
      this.#addInPieces(updates).catch(error => {
        console.error('[sync]', error)
        this.#giveUp('server')
      })
      return true
    }
    if (!fitsFrame(update)) return false
    this.#queue.push(update)
    if (update.length < LINE_FULL_BYTES) this.#empty()
    else {
      // In a turn of its own: the socket holds the page up for about as long as making the update did.
      clearTimeout(this.#timer)
      this.#timer = setTimeout(() => this.#empty())
    }
    return true
  }

  /** Drops what waits. */
  clear(): void {
    clearTimeout(this.#timer)
    this.#queue = []
  }

  /** Sends at once what waits, or nothing when a part of it cannot go: then the answer is false. */
  sendRest(): boolean {
    clearTimeout(this.#timer)
    const rest = this.#queue
      .splice(0)
      .filter(each => typeof each !== 'function')
      .flatMap(each => ('whole' in each ? this.#announced(each.whole.flatMap(splitHere)) : [each]))
    const goes = rest.every(each => 't' in each || fitsFrame(each))
    if (goes) for (const each of rest) this.#post(each)
    return goes
  }

  async #addInPieces(whole: readonly Update[]): Promise<void> {
    const uncut = { whole }
    this.#queue.push(uncut)
    const cut = whole.map(update => splitter.ask(update).catch(() => splitHere(update)))
    const pieces = (await Promise.all(cut)).flat()
    const place = this.#queue.indexOf(uncut)
    if (place < 0) return // detached, or the connection was lost
    if (!pieces.every(fitsFrame)) return this.#giveUp('size')
    this.#queue.splice(place, 1, ...this.#announced(pieces))
    this.#empty()
  }

  #giveUp(why: 'size' | 'server'): void {
    this.#onGivenUp(why, this.#queue.splice(0).length > 1)
  }

  #announced(pieces: Update[]): (Update | ClientMessage)[] {
    return [{ t: 'pieces', doc: this.#docId, n: pieces.length }, ...pieces]
  }

  #empty(): void {
    clearTimeout(this.#timer)
    while (this.#queue.length && this.#connection.waiting < LINE_FULL_BYTES) {
      const [next] = this.#queue
      if ('whole' in next) return
      this.#post(next)
      this.#queue.shift()
    }
    if (this.#queue.length) this.#timer = setTimeout(() => this.#empty(), LINE_CHECK_MS)
  }

  #post(next: Update | ClientMessage | Question): void {
    if (typeof next === 'function') next()
    else if ('t' in next) this.#connection.send(next)
    else this.#connection.sendFrame(MSG.UPDATE, this.#docId, next)
  }
}
