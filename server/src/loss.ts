// Loss: whether an update takes most of a document away, such as a letter typed while all was selected.

import * as Y from 'yjs'

/** In letters, cells and other parts of a document. Two lines are soon made again. */
const LEAST_CONTENT = 100

type Update = ReturnType<typeof Y.decodeUpdate>
type Structs = readonly (Y.Item | Y.GC)[]

const sum = <T>(items: Iterable<T>, sizeOf: (item: T) => number): number => {
  let total = 0
  for (const item of items) total += sizeOf(item)
  return total
}

const lengthOfLive = (struct: { deleted?: boolean; length: number }): number =>
  struct.deleted ? 0 : struct.length

/** What stands there by now, of a span of one device's parts. */
function liveIn(structs: Structs, start: number, end: number): number {
  const last = structs.at(-1)
  if (!last || start >= last.id.clock + last.length) return 0
  let live = 0
  for (let i = Y.findIndexSS(structs as Y.Item[], start); i < structs.length; i++) {
    const { id, length, deleted } = structs[i]
    if (id.clock >= end) break
    if (!deleted) live += Math.min(end, id.clock + length) - Math.max(start, id.clock)
  }
  return live
}

/** Asked before the update is applied. What it brings counts against what it deletes: lines are often written anew. */
export function losesMost({ store }: Y.Doc, { structs, ds }: Update): boolean {
  const spans = [...ds.clients].flatMap(([client, own]) =>
    own.map(({ clock, len }) => ({ client, clock, len })),
  )
  if (sum(spans, ({ len }) => len) < LEAST_CONTENT / 2) return false // so is nearly every key
  const content = sum(store.clients.values(), own => sum(own, lengthOfLive))
  if (content < LEAST_CONTENT) return false
  const deleted = sum(spans, ({ client, clock, len }) =>
    liveIn(store.clients.get(client) ?? [], clock, clock + len),
  )
  const brought = sum(structs, struct =>
    struct instanceof Y.Item && struct.id.clock >= Y.getState(store, struct.id.client) ? struct.length : 0,
  )
  return deleted - brought > content / 2
}
