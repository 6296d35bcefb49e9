// What this user has deleted lately: whoever splits or joins the line before he has heard of it copies the letters, and
// they would come back. Of a letter and all its copies, what he did last counts.
import type * as Y from 'yjs'

const REMEMBERED = 5000

export class OwnDeletions {
  #spans: { client: number; clock: number; end: number; at: number }[] = []

  note({ deleteSet, beforeState, doc }: Y.Transaction): void {
    const at = beforeState.get(doc.clientID) ?? 0
    for (const [client, spans] of deleteSet.clients)
      for (const { clock, len } of spans) this.#spans.push({ client, clock, end: clock + len, at })
    if (this.#spans.length > 2 * REMEMBERED) this.#spans.splice(0, this.#spans.length - REMEMBERED)
  }

  /** He had cut these letters, and what he has pasted for them gave way: he never wanted them gone. */
  forget({ client, clock }: Y.ID, length: number): void {
    const end = clock + length
    this.#spans = this.#spans.flatMap(span => {
      if (span.client !== client || span.end <= clock || span.clock >= end) return [span]
      const rest = [
        { ...span, end: clock },
        { ...span, clock: end },
      ]
      return rest.filter(part => part.clock < part.end)
    })
  }

  forgetAll(deletions: Y.Transaction['deleteSet'] | undefined): void {
    for (const [client, spans] of deletions?.clients ?? [])
      for (const { clock, len } of spans) this.forget({ client, clock }, len)
  }

  /** How much he had written when he deleted a letter. */
  at = (id: Y.ID): number | undefined =>
    this.#spans.findLast(
      ({ client, clock, end }) => client === id.client && id.clock >= clock && id.clock < end,
    )?.at
}
