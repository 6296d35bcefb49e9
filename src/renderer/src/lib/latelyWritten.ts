// What this user has written lately. Where others delete that under his caret he is told, and not where he only stands.
import type * as Y from 'yjs'

export const LATELY = 5 * 60_000
/** Keys that follow each other within this time are noted as one. */
const TOGETHER = 1000

export class LatelyWritten {
  /** The latest last, each up to the letter that is not part of it. */
  #stretches: { at: number; start: number; end: number }[] = []

  /** What his device writes of its own accord is not his, such as words of others that it keeps. */
  note({ beforeState, afterState, meta, doc: { clientID } }: Y.Transaction): void {
    const start = beforeState.get(clientID) ?? 0
    const end = afterState.get(clientID) ?? 0
    if (start === end || meta.get('addToHistory') === false) return
    const now = Date.now()
    const last = this.#stretches.at(-1)
    if (last?.end === start && now - last.at < TOGETHER) last.end = end
    else this.#stretches = [...this.#stretches.filter(({ at }) => now - at < LATELY), { at: now, start, end }]
  }

  has = (clock: number): boolean => {
    const now = Date.now()
    return this.#stretches.some(({ at, start, end }) => now - at < LATELY && clock >= start && clock < end)
  }
}
