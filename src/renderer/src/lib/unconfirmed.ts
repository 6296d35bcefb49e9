// Unconfirmed notes: what a device has to know of its own changes of a document until the server has them, such as what they
// replaced. An app writes them, and `keptNotes.ts` keeps them with the copy on this computer: a merge may come long after the
// window that wrote them is gone. Once the server has confirmed everything, they are dropped.

import type * as Y from 'yjs'

type Clocks = ReadonlyMap<number, number>

/** Changes that crossed what was confirmed have come in by then, in milliseconds. */
const LATE_MS = 5000

export class Unconfirmed {
  /** Told of new notes, and of their end. */
  onChange: (() => void) | null = null
  #notes: unknown[] = []
  #dropped = 0
  /** From which clock on the server may lack what was written here, also before the program was started again. */
  #since: Clocks = new Map()

  constructor(private readonly ydoc: Y.Doc) {}

  get notes(): readonly unknown[] {
    return this.#notes
  }

  add(notes: readonly unknown[]): void {
    for (const note of notes) this.#notes.push(note)
    this.onChange?.()
  }

  /** The server tells what it has. All else that was here by then had been written here. */
  join(had: Clocks, here: Clocks): void {
    const { clientID } = this.ydoc
    const since = new Map([[clientID, Math.min(had.get(clientID) ?? 0, this.#since.get(clientID) ?? 0)]])
    for (const [client, clock] of here) {
      const known = had.get(client) ?? 0
      if (known < clock && client !== clientID) since.set(client, known)
    }
    this.#since = since
  }

  /** All that was written here by now has been confirmed once the answer is called. */
  confirming(): () => void {
    const { clientID, store } = this.ydoc
    const last = store.clients.get(clientID)?.at(-1)
    const clock = last ? last.id.clock + last.length : 0
    const upTo = this.#dropped + this.#notes.length
    return () => {
      this.#since = new Map([[clientID, clock]])
      if (upTo <= this.#dropped) return
      this.#notes = this.#notes.slice(upTo - this.#dropped)
      this.#dropped = upTo
      this.onChange?.()
    }
  }

  /** The server has confirmed all that was written here. */
  confirm(): void {
    setTimeout(this.confirming(), LATE_MS)
  }

  /** Whether the server may lack anything of a state of the document. */
  hasAnyOf(state: Clocks): boolean {
    return [...state].some(([client, end]) => end > 0 && this.has({ client, clock: end - 1 }))
  }

  has({ client, clock }: Readonly<{ client: number; clock: number }>): boolean {
    const since = this.#since.get(client) ?? (client === this.ydoc.clientID ? 0 : Number.POSITIVE_INFINITY)
    return clock >= since
  }
}

const known = new WeakMap<Y.Doc, Unconfirmed>()

export function unconfirmedOf(ydoc: Y.Doc): Unconfirmed {
  const found = known.get(ydoc) ?? new Unconfirmed(ydoc)
  known.set(ydoc, found)
  return found
}
