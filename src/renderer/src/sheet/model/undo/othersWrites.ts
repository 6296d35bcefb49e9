// Others' writes: all that this window has heard of, in the order in which it did. So a step can tell what is newer than itself.

import type * as Y from 'yjs'
import type { Birth } from '../together/births'

interface Written {
  client: number
  from: number
  to: number
}

export class OthersWrites {
  /** By the number of each change, from `#forgotten` on. */
  #changes: Written[][] = []
  #forgotten = 0

  /** How many changes there were. */
  get count(): number {
    return this.#forgotten + this.#changes.length
  }

  add({ beforeState, afterState }: Y.Transaction): void {
    const written: Written[] = []
    for (const [client, to] of afterState) {
      const from = beforeState.get(client) ?? 0
      if (to > from) written.push({ client, from, to })
    }
    this.#changes.push(written)
  }

  /** For when no step is left that could ask. */
  forget(): void {
    this.#forgotten = this.count
    this.#changes = []
  }

  /** Tells what was written after so many changes. */
  since(count: number): (write: Birth) => boolean {
    const byClient = new Map<number, Written[]>()
    for (const { client, from, to } of this.#changes.slice(Math.max(0, count - this.#forgotten)).flat()) {
      const known = byClient.get(client) ?? []
      const last = known.at(-1)
      if (last?.to === from) last.to = to
      else known.push({ client, from, to })
      byClient.set(client, known)
    }
    return ({ client, clock }) => !!byClient.get(client)?.some(({ from, to }) => clock >= from && clock < to)
  }
}
