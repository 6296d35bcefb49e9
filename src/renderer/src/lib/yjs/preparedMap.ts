// A shared map that is filled before it stands in its document, a few entries at a time if need be, and then comes in at once.
//
// Yjs writes the entries of a new map one after the other, each as a change of its own, and reads them all again for the
// update that others get. For a million cells that holds the page up for many seconds.

import type * as encoding from 'lib0/encoding'
import * as Y from 'yjs'
import { GridEntries } from './gridEntries'

/** Entries that follow each other in the document, as an update has them. */
interface Written {
  first: Y.Item
  last: Y.Item
  count: number
  bytes: readonly Uint8Array[]
  /** Where they were written last. */
  encoder: unknown
}

/** Of the transactions that are being told of, and of the last map that came in. */
const written = new Map<unknown, Written>()

const { write } = Y.Item.prototype

Y.Item.prototype.write = function (encoder, offset) {
  const entries = written.size ? written.get(this.parent) : undefined
  if (!entries || this.id.clock > entries.last.id.clock) return write.call(this, encoder, offset)
  if (this === entries.first && !offset && isWhole(entries) && encoder instanceof Y.UpdateEncoderV1) {
    entries.encoder = encoder
    append(encoder.restEncoder, entries.bytes)
  } else if (entries.encoder !== encoder) write.call(this, encoder, offset)
}

/** Without copying them: they may be a hundred megabytes, and are written for the server and for this computer's copy. */
function append(encoder: encoding.Encoder, bytes: readonly Uint8Array[]): void {
  encoder.bufs.push(encoder.cbuf.subarray(0, encoder.cpos), ...bytes)
  encoder.cbuf = new Uint8Array(encoder.cbuf.length)
  encoder.cpos = 0
}

/** Yjs joins entries of which nothing is left, and an update begins with their number. */
function isWhole({ first, last, count }: Written): boolean {
  const structs = (first.parent as Y.Map<unknown>).doc!.store.clients.get(first.id.client)!
  return structs[Y.findIndexSS(structs, first.id.clock) + count - 1] === last
}

/** The account asks for a new document soon after it is shown. */
const KEPT_MS = 20_000
/** Made out here: a function made where the document is at hand would hold it for good, however little it does. */
const nothing = () => undefined as unknown
let forgetLast = nothing

/** The bytes of one map, until it changes. */
function keepAwhile(ydoc: Y.Doc, map: Y.Map<any>): void {
  forgetLast()
  const look = ({ changed }: Y.Transaction) => changed.has(map as never) && forget()
  const forget = () => {
    clearTimeout(timer)
    written.delete(map)
    ydoc.off('afterTransaction', look)
    ydoc.off('destroy', forget)
    forgetLast = nothing
  }
  const timer = setTimeout(forget, KEPT_MS)
  ydoc.on('afterTransaction', look)
  ydoc.on('destroy', forget)
  forgetLast = forget
}

const PLACED = Symbol('placed')

/** The prepared maps that came in with a change: Yjs lists nothing of what it writes in them. */
export const placedIn = ({ meta }: Y.Transaction): ReadonlyMap<Y.Map<any>, readonly Y.Item[]> =>
  meta.get(PLACED) ?? new Map()

/** What a change has written in such a map since, up to the end of the change. */
export function writtenSince(map: Y.Map<any>, change: Y.Transaction): string[] {
  const items = placedIn(change).get(map)
  if (!items) return []
  const { client, clock } = map._item!.id
  const structs = change.doc.store.clients.get(client)!
  const end = clock + 1 + items.length
  const names = new Set<string>()
  const note = (struct: Y.Item | Y.GC | undefined) => {
    if (struct instanceof Y.Item && struct.parent === map) names.add(struct.parentSub!)
  }
  for (let i = structs.length - 1; structs[i].id.clock >= end; i--) note(structs[i])
  for (const gone of change.deleteSet.clients.get(client) ?? []) {
    if (gone.clock + gone.len <= clock + 1 || gone.clock >= end) continue
    for (let i = Math.max(gone.clock, clock + 1); i < Math.min(gone.clock + gone.len, end); i++)
      note(items[i - clock - 1])
  }
  return [...names]
}

export class PreparedMap<V> {
  readonly map = new Y.Map<V>()
  private readonly items: Y.Item[] = []
  private readonly encoder = new Y.UpdateEncoderV1()
  /** What the map's own entry will be called, if nothing else is written before. Otherwise coming in takes longer. */
  private readonly id: Y.ID

  /** `before` is how many entries this device will have written by then. */
  constructor(
    private readonly ydoc: Y.Doc,
    before = 0,
  ) {
    this.id = Y.createID(ydoc.clientID, Y.getState(ydoc.store, ydoc.clientID) + before)
    this.map._item = { id: this.id } as Y.Item
    this.map._map = new GridEntries()
  }

  get size(): number {
    return this.items.length
  }

  /**
   * Each name once. The value is shared from then on, and never changed; where it stands in an entry of another map, so is
   * what holds it there.
   */
  add(name: string, value: V, source?: Y.Item): void {
    const { map, id, items } = this
    const own = Y.createID(id.client, id.clock + 1 + items.length)
    const held = source?.content
    const isSame = held instanceof Y.ContentAny && held.arr.length === 1 && held.arr[0] === value
    const content = isSame ? held : new Y.ContentAny([value])
    const item = new Y.Item(own, null, null, null, null, map, name, content)
    write.call(item, this.encoder, 0)
    map._map.set(name, item)
    items.push(item)
  }

  /** Once, and within a transaction. */
  placeIn(parent: Y.Map<any>, name: string): Y.Map<V> {
    const { map, items, id, ydoc } = this
    const { store, clientID, _transaction: change } = ydoc
    parent.set(name, map)
    change!.meta.set(PLACED, new Map(placedIn(change!)).set(map, items))
    const isAsWritten = Y.compareIDs(map._item!.id, id)
    const structs = store.clients.get(clientID)!
    let clock = Y.getState(store, clientID)
    for (const item of items) {
      if (!isAsWritten) item.id = Y.createID(clientID, clock++)
      structs.push(item)
    }
    if (isAsWritten && items.length) this.keepBytes()
    return map
  }

  private keepBytes(): void {
    const { map, items, encoder, ydoc } = this
    const [first, last] = [items[0], items.at(-1)!]
    const { bufs, cbuf, cpos } = encoder.restEncoder
    const bytes = [...bufs, cbuf.subarray(0, cpos)]
    written.set(map, { first, last, count: items.length, bytes, encoder: null })
    ydoc.once('afterAllTransactions', (_ydoc: Y.Doc, changes: Y.Transaction[]) => {
      if (changes.some(change => change.changed.has(map as never))) written.delete(map)
      else keepAwhile(ydoc, map)
    })
  }
}
