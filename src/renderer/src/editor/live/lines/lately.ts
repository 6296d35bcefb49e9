// What this user has written lately. Where others delete that under his caret he is told, and not where he only stands.
import type * as Y from 'yjs'

const LATELY = 5 * 60_000
/** Keys that follow each other within this time are noted as one. */
const TOGETHER = 1000

export class LatelyWritten {
  /** How much he had written by then, the latest last. */
  #times: { at: number; clock: number }[] = []

  note({ beforeState, afterState, doc: { clientID } }: Y.Transaction): void {
    const clock = beforeState.get(clientID) ?? 0
    const now = Date.now()
    if (afterState.get(clientID) === clock || now - (this.#times.at(-1)?.at ?? 0) < TOGETHER) return
    this.#times = [...this.#times.filter(({ at }) => now - at < LATELY), { at: now, clock }]
  }

  /** The first letter of it; none where he has only read. */
  get since(): number {
    const now = Date.now()
    return this.#times.find(({ at }) => now - at < LATELY)?.clock ?? Number.POSITIVE_INFINITY
  }
}
