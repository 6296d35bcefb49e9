// Open documents around the server's copy, on slow lines: what one writes reaches the server after a few ticks, and the
// others after a few more, always in order.
import * as Y from 'yjs'
import { Replica } from '../../../../../server/src/replica'
import { takeDelivery } from '../../../../common/sync'

export interface Client {
  ydoc: Y.Doc
}

interface Post {
  due: number
  deliver: () => void
}

export class Line {
  readonly #server: Replica
  readonly #clients: readonly Client[]
  readonly #post: Post[] = []
  readonly #last = new Map<unknown, number>()
  readonly #offline = new Set<Client>()
  readonly #delay: () => number
  #edits: [Client, Uint8Array][] = []
  #now = 0

  /** `delay` gives the ticks that each way takes. */
  constructor(clients: readonly Client[], delay: () => number) {
    this.#delay = delay
    this.#clients = clients
    const first = Y.encodeStateAsUpdate(clients[0].ydoc)
    this.#server = new Replica(() => first)
    for (const from of clients)
      from.ydoc.on('update', (update: Uint8Array, origin: unknown) => {
        if (origin !== this && !this.#offline.has(from)) this.#edits.push([from, update])
      })
  }

  /** All that a device changes at once goes as one update. */
  #sendEdits(): void {
    for (const from of this.#clients) {
      const updates = this.#edits.flatMap(([client, update]) => (client === from ? [update] : []))
      if (updates.length) this.#send(from, updates.length > 1 ? Y.mergeUpdates(updates) : updates[0])
    }
    this.#edits = []
  }

  #send(from: Client, update: Uint8Array): void {
    this.#put(from.ydoc, () => {
      const taken = this.#server.take(update)
      if (!taken) throw new Error('the server refuses an update')
      for (const change of taken.changes) this.#relay(change, from)
      for (const change of taken.freed) this.#relay(change)
    })
  }

  #relay(change: Uint8Array, from?: Client): void {
    for (const to of this.#clients)
      if (to !== from && !this.#offline.has(to))
        this.#put(to, () => takeDelivery(to.ydoc, { updates: [change] }, this))
  }

  /** As a device gets it that opens the document now. */
  state(): Uint8Array {
    return this.#server.difference(new Uint8Array([0]))
  }

  #put(way: unknown, deliver: () => void): void {
    const due = Math.max(this.#now + this.#delay(), this.#last.get(way) ?? 0)
    this.#last.set(way, due)
    this.#post.push({ due, deliver })
  }

  /** Time goes on by one tick: what is due arrives. */
  tick(): void {
    this.#now++
    this.#sendEdits()
    this.#deliver(({ due }) => due < this.#now)
  }

  /** Waits until nothing is on its way, answers to what arrives included. */
  settle(): void {
    this.#sendEdits()
    for (let rounds = 0; this.#post.length; rounds++) {
      if (rounds > 100) throw new Error('the editors answer each other without end')
      this.#deliver(() => true)
    }
  }

  #deliver(isDue: (post: Post) => boolean): void {
    for (const post of this.#post.filter(isDue)) {
      this.#post.splice(this.#post.indexOf(post), 1)
      post.deliver()
      this.#sendEdits()
    }
  }

  disconnect(client: Client): void {
    this.settle()
    this.#offline.add(client)
  }

  /** As the sync client does it: what was missed is taken in, then all is sent that the server lacks. */
  reconnect(client: Client): void {
    this.settle()
    this.#offline.delete(client)
    const stateVector = this.#server.stateVector()
    const missed = this.#server.difference(Y.encodeStateVector(client.ydoc))
    takeDelivery(client.ydoc, { updates: [missed], stateVector }, this)
    this.#send(client, Y.encodeStateAsUpdate(client.ydoc, stateVector))
    this.settle()
  }
}
