// Loss: whether an update takes most of a document away, such as a letter typed while all was selected, or puts an earlier
// version in its place.

import * as Y from 'yjs'
import { RESTORED } from '../../src/common/sync'

/** In letters and other parts of a document. Two lines are soon made again. */
const LEAST_CONTENT = 100
/** A cell takes as long to fill as a word. */
const LEAST_CELLS = 20

type Update = ReturnType<typeof Y.decodeUpdate>
type Structs = readonly (Y.Item | Y.GC)[]

const sum = <T>(items: Iterable<T>, sizeOf: (item: T) => number): number => {
  let total = 0
  for (const item of items) total += sizeOf(item)
  return total
}

type Measure = (struct: Y.Item | Y.GC) => number

const isFilled = (value: any): boolean => (value?.v ?? value?.f ?? value?.pic) !== undefined

/** Of a workbook. Formats and the log of edits are no content: they stay, or grow, when cells are emptied. */
const filledCells: Measure = struct =>
  struct instanceof Y.Item && struct.content instanceof Y.ContentAny
    ? struct.content.arr.filter(isFilled).length
    : 0

/** What stands there by now, of a span of one device's parts. */
function liveIn(structs: Structs, start: number, end: number, measure: Measure): number {
  const last = structs.at(-1)
  if (!last || start >= last.id.clock + last.length) return 0
  let live = 0
  for (let i = Y.findIndexSS(structs as Y.Item[], start); i < structs.length; i++) {
    const { id, length, deleted } = structs[i]
    if (id.clock >= end) break
    const within = Math.min(end, id.clock + length) - Math.max(start, id.clock)
    if (!deleted) live += Math.min(within, measure(structs[i]))
  }
  return live
}

/** Asked before the update is applied. What it brings counts against what it deletes: lines are often written anew. */
export function losesMost({ share, store }: Y.Doc, { structs, ds }: Update): boolean {
  const [least, measure]: [number, Measure] = share.has('sheets')
    ? [LEAST_CELLS, filledCells]
    : [LEAST_CONTENT, struct => struct.length]
  const spans = [...ds.clients].flatMap(([client, own]) =>
    own.map(({ clock, len }) => ({ client, clock, len })),
  )
  if (sum(spans, ({ len }) => len) < least / 2) return false // so is nearly every key
  const deleted = sum(spans, ({ client, clock, len }) =>
    liveIn(store.clients.get(client) ?? [], clock, clock + len, measure),
  )
  const brought = sum(structs, struct =>
    struct instanceof Y.Item && struct.id.clock >= Y.getState(store, struct.id.client) ? measure(struct) : 0,
  )
  if (deleted - brought < least / 2) return false
  const content = sum(store.clients.values(), own =>
    sum(own, struct => (struct.deleted ? 0 : measure(struct))),
  )
  return content >= least && deleted - brought > content / 2
}

/**
 * Whether the document goes back to a version. Whoever does that has kept what stood there a moment before, and others type on
 * until they hear of it. Asked before the update is applied.
 */
export function goesBack({ share, store }: Y.Doc, { structs }: Update): boolean {
  const told = share.get(RESTORED)
  // What comes in the place of something else names that alone, and not where it stands.
  const isBeside = ({ client, clock }: Y.ID) => {
    if (clock >= Y.getState(store, client)) return false
    const before = Y.getItem(store, new Y.ID(client, clock))
    return before instanceof Y.Item && before.parent === told
  }
  return structs.some(
    struct =>
      struct instanceof Y.Item &&
      struct.content instanceof Y.ContentAny &&
      ((struct.parent as unknown) === RESTORED ||
        (!!told && !struct.parent && !!struct.origin && isBeside(struct.origin))),
  )
}
