// Indexes: what is worked out once from a stored map and then kept up to date from the keys that change.

import type * as Y from 'yjs'
import { placedIn, writtenSince } from '../../lib/yjs'

export interface MapIndex {
  /** Looks at the key again. It may be told of one change several times. */
  update(key: string): void
}

const indexesByMap = new WeakMap<object, MapIndex[]>()
const followedDocs = new WeakSet<Y.Doc>()
const followed = new WeakSet<Y.Transaction>()

/** Tells every index of the keys that the transaction lists as changed. */
export function updateIndexes(transaction: Y.Transaction): void {
  for (const map of [...transaction.changed.keys(), ...placedIn(transaction).keys()]) {
    for (const index of indexesByMap.get(map) ?? []) catchUp(index, map as Y.Map<any>, transaction)
  }
}

function follow(transaction: Y.Transaction): void {
  updateIndexes(transaction)
  followed.add(transaction)
}

function catchUp(index: MapIndex, map: Y.Map<any>, change: Y.Transaction): void {
  for (const key of change.changed.get(map as Y.AbstractType<any>) ?? writtenSince(map, change))
    if (key !== null) index.update(key)
}

/** Yjs lists no changed keys for a map that the transaction itself made. */
function isMadeIn({ _item: item }: Y.Map<any>, { beforeState }: Y.Transaction): boolean {
  return !!item && item.id.clock >= (beforeState.get(item.id.client) ?? 0)
}

/** Whether a transaction is under way, or has not yet been reported to everybody. */
export const isChanging = ({ doc }: Y.Map<any>): boolean => !doc || doc._transactionCleanups.length > 0

interface Indexed<V, I extends MapIndex> {
  (map: Y.Map<V>): I
  /** For a map that is filled before it comes into its document: whoever fills it tells the index. */
  prepare(map: Y.Map<V>, doc: Y.Doc): I
}

/** Gives the one index of each map, which is right also in the midst of a transaction. */
export function indexed<V, I extends MapIndex>(make: (map: Y.Map<V>) => I): Indexed<V, I> {
  const made = new WeakMap<Y.Map<V>, I>()
  const keep = (map: Y.Map<V>, index: I, doc: Y.Doc): I => {
    made.set(map, index)
    indexesByMap.set(map, [...(indexesByMap.get(map) ?? []), index])
    if (!followedDocs.has(doc)) doc.on('beforeObserverCalls', follow)
    followedDocs.add(doc)
    return index
  }
  const indexOf = (map: Y.Map<V>): I => {
    const { doc } = map
    if (!doc) return make(map)
    const known = made.get(map)
    if (known && !isChanging(map)) return known
    const open = doc._transactionCleanups.filter(transaction => !followed.has(transaction))
    if (known) {
      for (const transaction of open) catchUp(known, map, transaction)
      return known
    }
    const index = make(map)
    return open.some(transaction => isMadeIn(map, transaction)) ? index : keep(map, index, doc)
  }
  return Object.assign(indexOf, { prepare: (map: Y.Map<V>, doc: Y.Doc) => keep(map, make(map), doc) })
}
