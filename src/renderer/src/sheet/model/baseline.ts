// Baseline: the sheets as they stood before this window first changed them, as long as nobody else has changed them.
//
// The history never frees what stood there then. So the way back is one step, however many were taken and dropped,
// and it writes each cell once.

import * as Y from 'yjs'
import { addWrites, type DeleteSet } from './freeing'
import { ownClock } from './moves'

export interface Difference {
  insertions: DeleteSet
  deletions: DeleteSet
}

export class Baseline {
  /** The clock of this window's first change. */
  #start: number | null = null
  /** What its changes replaced of the baseline; null once the sheets hold changes of others. */
  #replaced: DeleteSet[] | null = []

  constructor(private readonly doc: Y.Doc) {}

  /** Hears of every transaction that changes sheets. */
  note({ beforeState, deleteSet }: Y.Transaction, isOwn: boolean): void {
    if (!isOwn) {
      if (this.#start !== null) this.#replaced = null
      return
    }
    if (!this.#replaced) return
    const { clientID } = this.doc
    const start = (this.#start ??= beforeState.get(clientID) ?? 0)
    const replaced = Y.createDeleteSet()
    for (const [client, spans] of deleteSet.clients) {
      const end = client === clientID ? start : Number.POSITIVE_INFINITY
      for (const { clock, len } of spans) addWrites(replaced, client, clock, Math.min(end, clock + len))
    }
    if (replaced.clients.size) this.#replaced.push(replaced)
  }

  /** Whether the way back needs what was replaced here. */
  needs({ id }: Y.Item): boolean {
    return !!this.#replaced?.some(replaced => Y.isDeleted(replaced, id))
  }

  /** All that this window did, as the changes of one step. Null when there is no such way back. */
  difference(): Difference | null {
    if (this.#start === null || !this.#replaced) return null
    const insertions = Y.createDeleteSet()
    addWrites(insertions, this.doc.clientID, this.#start, ownClock(this.doc))
    return { insertions, deletions: Y.mergeDeleteSets(this.#replaced) }
  }
}
