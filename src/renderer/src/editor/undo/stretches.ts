// Letters that follow each other, by the names that Yjs gives them: a writer's client and how much he had written. A long text has
// hundreds of thousands, and most of what is asked about one is true of all those around it.
import * as Y from 'yjs'

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)

/** So many letters before one, and so many from it on. */
export interface Around {
  before: number
  rest: number
}

export const narrower = (a: Around, b: Around): Around => ({
  before: Math.min(a.before, b.before),
  rest: Math.min(a.rest, b.rest),
})

/** Spans by client, so that those which hold a letter are found at once. `startOf` tells their first one. */
export class Index<Span extends { length: number }> {
  /** `reach` is where the farthest of the spans up to this one ends. */
  readonly #spans = new Map<number, { start: number; reach: number; span: Span }[]>()
  /** Where spans begin and end, in order. */
  readonly #edges = new Map<number, number[]>()

  constructor(spans: readonly Span[], startOf: (span: Span) => Y.ID) {
    for (const span of spans) {
      const { client, clock } = startOf(span)
      if (!this.#spans.has(client)) this.#spans.set(client, [])
      this.#spans.get(client)!.push({ start: clock, reach: clock + span.length, span })
    }
    for (const list of this.#spans.values()) {
      list.sort((a, b) => a.start - b.start)
      for (let i = 1; i < list.length; i++) list[i].reach = Math.max(list[i].reach, list[i - 1].reach)
    }
  }

  /** How many begin at the letter or before. */
  #upTo({ client, clock }: Y.ID): number {
    const list = this.#spans.get(client) ?? []
    let low = 0
    let high = list.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (list[middle].start <= clock) low = middle + 1
      else high = middle
    }
    return low
  }

  /** Whether any holds one of these letters. */
  touches(id: Y.ID, length: number): boolean {
    const last = this.#spans.get(id.client)?.[this.#upTo(shifted(id, length - 1)) - 1]
    return !!last && last.reach > id.clock
  }

  /** Those that hold any of these letters. */
  *in(id: Y.ID, length: number): Generator<Span> {
    const list = this.#spans.get(id.client) ?? []
    for (let i = this.#upTo(shifted(id, length - 1)) - 1; i >= 0 && list[i].reach > id.clock; i--) {
      const { start, span } = list[i]
      if (id.clock < start + span.length) yield span
    }
  }

  /** How far the same ones hold all letters around one. */
  around({ client, clock }: Y.ID): Around {
    const edges = this.#edgesOf(client)
    let low = 0
    let high = edges.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (edges[middle] <= clock) low = middle + 1
      else high = middle
    }
    return { before: clock - (edges[low - 1] ?? 0), rest: (edges[low] ?? Number.POSITIVE_INFINITY) - clock }
  }

  #edgesOf(client: number): number[] {
    const known = this.#edges.get(client)
    if (known) return known
    const edges: number[] = []
    for (const { start, span } of this.#spans.get(client) ?? []) edges.push(start, start + span.length)
    edges.sort((a, b) => a - b)
    this.#edges.set(client, edges)
    return edges
  }

  /** Each with the place of the letter in it. */
  at(id: Y.ID): { span: Span; offset: number }[] {
    const { client, clock } = id
    const list = this.#spans.get(client) ?? []
    const found: { span: Span; offset: number }[] = []
    for (let i = this.#upTo(id) - 1; i >= 0 && list[i].reach > clock; i--) {
      const { start, span } = list[i]
      if (clock < start + span.length) found.push({ span, offset: clock - start })
    }
    return found
  }
}

interface Known<Answer> {
  start: number
  end: number
  /** The letter that was asked about. */
  at: number
  answer: Answer
}

/** Remembers what is known of letters, each time for all around one of which it is true but for their distance from that. */
export class Stretches<Answer> {
  readonly #known = new Map<number, Known<Answer>[]>()
  readonly #read: (id: Y.ID) => Around & { answer: Answer }

  constructor(read: (id: Y.ID) => Around & { answer: Answer }) {
    this.#read = read
  }

  /** With how far the letter stands behind the one that the answer is for, and for how many around it that is the same one. */
  of(id: Y.ID): Around & { answer: Answer; by: number } {
    const { client, clock } = id
    let list = this.#known.get(client)
    if (!list) this.#known.set(client, (list = []))
    let low = 0
    let high = list.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (list[middle].end <= clock) low = middle + 1
      else high = middle
    }
    let known = list[low]
    if (!known || known.start > clock) {
      const { before, rest, answer } = this.#read(id)
      known = { start: clock - before, end: clock + rest, at: clock, answer }
      list.splice(low, 0, known)
    }
    const { start, end, at, answer } = known
    return { answer, by: clock - at, before: clock - start, rest: end - clock }
  }
}
