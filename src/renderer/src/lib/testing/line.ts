// Open documents around the server's copy, on slow lines: what one writes reaches the server after a few ticks, and the
// others after a few more, always in order.
import * as Y from 'yjs'
import { Order } from '../../../../../server/src/order'
import { Replica } from '../../../../../server/src/replica'
import {
  areMovesHeld,
  bothInTurn,
  type InTurn,
  movingDocument,
  splitUpdate,
  takeDelivery,
} from '../../../../common/sync'
import { Turn } from '../sync/turn'
import { unconfirmedOf } from '../unconfirmed'

/** Small enough that most exchanges come in several pieces. */
const PIECE = 3000

/** What was confirmed is forgotten so many ticks later: until then, changes may come in that have crossed it. */
const LATE = 15

export interface Client {
  ydoc: Y.Doc
}

interface Post {
  way: unknown
  due: number
  deliver: () => void
}

/** A document and its place on the line, as the sync client and the server keep them. */
class End {
  readonly turn = new Turn()
  edits: { update: Uint8Array; inTurn: InTurn }[] = []
  /** What comes in while everything is exchanged anew. */
  missed: Uint8Array[] | null = null
  isOffline = false
  /** The server takes nothing until the next exchange. */
  isBehind = false
  /** Updates that went to the server. */
  sent = 0
}

export class Line {
  readonly #server: Replica
  readonly #order = new Order<Client>()
  readonly #ends: ReadonlyMap<Client, End>
  readonly #post: Post[] = []
  readonly #last = new Map<unknown, number>()
  readonly #delay: () => number
  #now = 0
  /** Whose change comes next, and what waits for it. */
  #holder: Client | null = null
  #waiting: (() => void)[] = []

  /** `delay` gives the ticks that each way takes. */
  constructor(clients: readonly Client[], delay: () => number) {
    this.#delay = delay
    this.#ends = new Map(clients.map(client => [client, new End()]))
    const first = Y.encodeStateAsUpdate(clients[0].ydoc)
    this.#server = new Replica(() => first)
    for (const client of clients) {
      this.listen(client)
      this.#order.enter(client)
    }
  }

  /** Also for a device without a connection that was started again: it has a new document then, out of its own copy. */
  listen(client: Client): void {
    const { ydoc } = client
    const end = this.#ends.get(client)!
    ydoc.on('update', (update: Uint8Array, origin: unknown, _ydoc: Y.Doc, change: Y.Transaction) => {
      if (origin === this || end.isOffline) return
      end.edits.push({ update, inTurn: movingDocument(ydoc)?.inTurn(change) ?? null })
    })
  }

  /** All that a device changes at once goes as one update. */
  #sendEdits(): void {
    for (const [client, end] of this.#ends) {
      const edits = end.edits.splice(0)
      if (!edits.length || (end.missed && movingDocument(client.ydoc))) continue
      const updates = edits.map(({ update }) => update)
      const inTurn = edits.map(edit => edit.inTurn).reduce(bothInTurn)
      this.#send(client, updates.length > 1 ? Y.mergeUpdates(updates) : updates[0], inTurn)
    }
  }

  #send(from: Client, update: Uint8Array, inTurn: InTurn): void {
    const { turn } = this.#ends.get(from)!
    const { heard } = turn
    turn.send(inTurn)
    const n = ++this.#ends.get(from)!.sent
    this.#put(from.ydoc, () => this.#inTurn(from, () => this.#take(from, update, heard, inTurn, n)))
  }

  #take(from: Client, update: Uint8Array, heard: number, inTurn: InTurn, n: number): void {
    const end = this.#ends.get(from)!
    const isMoving = !!movingDocument(from.ydoc)
    if (isMoving && from !== this.#holder) end.isBehind ||= this.#order.isLate(from, heard, inTurn)
    if (end.isBehind) return
    const taken = this.#server.take(update)
    if (!taken) throw new Error('the server refuses an update')
    this.#order.take(from)
    for (const change of taken.changes) this.#relay(change, inTurn, from)
    for (const change of taken.freed) this.#relay(change, null)
    this.#put(from, () => {
      if (inTurn === 'moves') end.turn.confirm()
      if (n !== end.sent || end.edits.length || end.missed) return
      const deliver = unconfirmedOf(from.ydoc).confirming()
      this.#post.push({ way: null, due: this.#now + LATE, deliver })
    })
    if (from === this.#holder) this.#release()
  }

  #relay(change: Uint8Array, inTurn: InTurn, from?: Client): void {
    for (const [to, end] of this.#ends) {
      if (to === from || end.isOffline) continue
      const next = inTurn && { inTurn, had: this.#order.takenFrom(to) }
      this.#order.send(to, inTurn)
      this.#put(to, () => {
        end.turn.arrive()
        if (end.missed) end.missed.push(change)
        else if (movingDocument(to.ydoc) && end.turn.isLate(next)) {
          end.missed = [change]
          this.#exchange(to)
        } else {
          end.turn.hear()
          takeDelivery(to.ydoc, { updates: [change] }, this)
        }
      })
    }
  }

  /** As the sync client does it: what was missed is taken in, then all is sent that the server lacks. */
  #exchange(client: Client, isWhole = false): void {
    const { ydoc } = client
    const end = this.#ends.get(client)!
    const own = isWhole ? new Uint8Array([0]) : Y.encodeStateVector(ydoc)
    end.turn.exchange()
    const answer = () => {
      const [difference, stateVector] = [this.#server.difference(own), this.#server.stateVector()]
      this.#order.answer(client)
      this.#order.send(client)
      if (end.isBehind) this.#holder = client
      end.isBehind = false
      this.#put(client, () => {
        end.turn.arrive()
        end.missed!.push(...splitUpdate(new Uint8Array(difference), PIECE))
        const moving = movingDocument(ydoc)
        if (!isWhole && moving?.needsWhole(stateVector)) {
          this.#exchange(client, true)
          return
        }
        const updates = end.missed!
        end.missed = null
        end.turn.hear()
        takeDelivery(ydoc, { updates, stateVector, isWhole }, this)
        end.edits = []
        this.#send(
          client,
          Y.encodeStateAsUpdate(ydoc, stateVector),
          moving?.unsentInTurn(stateVector) ?? null,
        )
      })
    }
    this.#put(ydoc, () => this.#inTurn(client, answer))
  }

  /** Nothing else is taken from anybody while one puts two copies into one order. */
  #inTurn(client: Client, work: () => void): void {
    if (this.#holder && this.#holder !== client) this.#waiting.push(() => this.#inTurn(client, work))
    else work()
  }

  #release(): void {
    this.#holder = null
    for (const next of this.#waiting.splice(0)) next()
  }

  /** As a device gets it that opens the document now. */
  state(): Uint8Array {
    return this.#server.difference(new Uint8Array([0]))
  }

  #put(way: unknown, deliver: () => void): void {
    const due = Math.max(this.#now + this.#delay(), this.#last.get(way) ?? 0)
    this.#last.set(way, due)
    this.#post.push({ way, due, deliver })
  }

  /** Nothing reaches a window that works out a long step. */
  #isDue({ way, due }: Post): boolean {
    return due < this.#now && !(this.#ends.has(way as Client) && areMovesHeld((way as Client).ydoc))
  }

  /** Time goes on by one tick: what is due arrives. */
  tick(): void {
    this.#now++
    this.#sendEdits()
    for (const post of this.#post.filter(post => this.#isDue(post))) {
      this.#post.splice(this.#post.indexOf(post), 1)
      post.deliver()
      this.#sendEdits()
    }
  }

  /** Waits until nothing is on its way, answers to what arrives included. */
  settle(): void {
    this.#sendEdits()
    for (let ticks = 0; this.#post.length; ticks++) {
      if (ticks > 1000) throw new Error(this.#whyBusy())
      this.tick()
    }
  }

  /** On a busy computer, also a short step may outlast its turn: tests that meet such steps wait for their end. */
  #whyBusy(): string {
    const isHeld = [...this.#ends.keys()].some(({ ydoc }) => areMovesHeld(ydoc))
    return isHeld ? 'a window is still working out a step' : 'the editors answer each other without end'
  }

  disconnect(client: Client): void {
    this.settle()
    this.#ends.get(client)!.isOffline = true
  }

  /** Several at once, as when the server was away. */
  reconnect(...clients: readonly Client[]): void {
    this.settle()
    for (const client of clients) {
      const end = this.#ends.get(client)!
      end.isOffline = false
      end.missed = []
      end.turn.join()
      this.#order.enter(client)
      this.#exchange(client)
    }
    this.settle()
  }
}
