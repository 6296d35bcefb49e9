// Loss: whether an update takes away much that no version has, or most of a document, such as a letter typed while all was
// selected, or puts an earlier version in its place.

import * as Y from 'yjs'
import { RESTORED } from '../../src/common/sync'

/**
 * In letters and other parts of a document: two lines are soon made again, several paragraphs are not. `more` is what nobody
 * writes in ten minutes.
 */
const LETTERS = { least: 100, much: 500, more: 3000 }
/** A cell takes as long to fill as a word. */
const CELLS = { least: 20, much: 100, more: 600 }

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
  if (!last || start >= Math.min(end, last.id.clock + last.length)) return 0
  let live = 0
  for (let i = Y.findIndexSS(structs as Y.Item[], start); i < structs.length; i++) {
    const { id, length, deleted } = structs[i]
    if (id.clock >= end) break
    const within = Math.min(end, id.clock + length) - Math.max(start, id.clock)
    if (!deleted) live += Math.min(within, measure(structs[i]))
  }
  return live
}

/** By device: the clock up to which a version has what it wrote. */
export type Versioned = ReadonlyMap<number, number>

/**
 * Asked before the update is applied. What it brings counts against what it deletes: lines are often written anew. Soon after
 * another loss, it takes more.
 */
export function losesMuch(
  { share, store }: Y.Doc,
  { structs, ds }: Update,
  versioned: Versioned,
  isSoon = false,
): boolean {
  const [{ least, much, more }, measure]: [typeof LETTERS, Measure] = share.has('sheets')
    ? [CELLS, filledCells]
    : [LETTERS, struct => struct.length]
  const spans = [...ds.clients].flatMap(([client, own]) =>
    own.map(({ clock, len }) => ({ client, clock, len })),
  )
  if (sum(spans, ({ len }) => len) < least / 2) return false // so is nearly every key
  const deletedSince = (known: Versioned) =>
    sum(spans, ({ client, clock, len }) =>
      liveIn(store.clients.get(client) ?? [], Math.max(clock, known.get(client) ?? 0), clock + len, measure),
    )
  const deleted = deletedSince(new Map())
  const brought = sum(structs, struct =>
    struct instanceof Y.Item && struct.id.clock >= Y.getState(store, struct.id.client) ? measure(struct) : 0,
  )
  if (deleted - brought < least / 2) return false
  if (deletedSince(versioned) - brought >= (isSoon ? more : much)) return true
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
