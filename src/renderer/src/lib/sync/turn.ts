// Turn: whether this window's changes of a document can have reached the server in time. Where changes move things, the
// server takes none that came too late (see `server/src/order.ts`); the window then exchanges everything anew.

import type { InTurn } from '../../../../common/sync/messages'

/** What the server tells of the next change that comes in, where that takes its turn. */
export interface NextInTurn {
  inTurn: InTurn
  had: number
}

export class Turn {
  /** Updates that came in since the window joined, and those that are in the document by now. */
  #arrived = 0
  #heard = 0
  #sent = 0
  /** Changes that move things, on their way to the server. */
  #moving = 0
  /** The last one that was sent of those that begin something. */
  #begun = 0

  get heard(): number {
    return this.#heard
  }

  join(): void {
    this.#arrived = this.#heard = 0
    this.exchange()
  }

  /** A new exchange begins: what was sent before it does not count. */
  exchange(): void {
    this.#sent = this.#moving = this.#begun = 0
  }

  send(inTurn: InTurn): void {
    this.#sent++
    if (inTurn === 'moves') this.#moving++
    if (inTurn === 'begins') this.#begun = this.#sent
  }

  /** The server has taken a change that moves things. */
  confirm(): void {
    this.#moving = Math.max(0, this.#moving - 1)
  }

  arrive(): void {
    this.#arrived++
  }

  /** All that arrived is in the document. */
  hear(): void {
    this.#heard = this.#arrived
  }

  /**
   * Whether a change that comes in has crossed one of this window's that the server will not take. Of one that takes its turn, the
   * server tells how many of the window's own it `had`.
   */
  isLate(next: NextInTurn | null): boolean {
    if (this.#moving > 0) return true
    return !!next && next.had < (next.inTurn === 'moves' ? this.#sent : this.#begun)
  }
}
