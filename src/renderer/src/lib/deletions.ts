// What was deleted lately, by this user or by others, and how much he had written by then: so it is known which came first.
import type * as Y from 'yjs'

const REMEMBERED = 5000

export class Deletions {
  #spans: { client: number; clock: number; end: number; at: number }[] = []

  note({ deleteSet, beforeState, doc }: Y.Transaction): void {
    const at = beforeState.get(doc.clientID) ?? 0
    for (const [client, spans] of deleteSet.clients)
      for (const { clock, len } of spans) this.#spans.push({ client, clock, end: clock + len, at })
    if (this.#spans.length > 2 * REMEMBERED) this.#spans.splice(0, this.#spans.length - REMEMBERED)
  }

  forget({ client, clock }: Y.ID, len: number): void {
    this.forgetAll({ clients: new Map([[client, [{ clock, len }]]]) })
  }

  forgetAll({ clients }: Pick<Y.Transaction['deleteSet'], 'clients'>): void {
    if (!clients.size) return // asked at each key
    this.#spans = this.#spans.flatMap(span => {
      let rest = [span]
      for (const { clock, len } of clients.get(span.client) ?? [])
        if (clock < span.end && clock + len > span.clock)
          rest = rest
            .flatMap(part => [
              { ...part, end: Math.min(part.end, clock) },
              { ...part, clock: Math.max(part.clock, clock + len) },
            ])
            .filter(part => part.clock < part.end)
      return rest
    })
  }

  /** How much this user had written when a letter was deleted. */
  at = (id: Y.ID): number | undefined =>
    this.#spans.findLast(
      ({ client, clock, end }) => client === id.client && id.clock >= clock && id.clock < end,
    )?.at
}
