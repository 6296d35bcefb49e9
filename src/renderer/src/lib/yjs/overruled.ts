// Of two values that devices put under one key of a shared map at once, one gives way. This finds those that did.

import * as Y from 'yjs'

/** A value that fell, the one that stands over it, and the last one that both writers knew: null where there was none. */
export interface Parted {
  fallen: unknown
  standing: unknown
  known: Y.ID | null
  /** The entries that each has come from, itself first. */
  ways: { fallen: Y.ID[]; standing: Y.ID[] }
}

/**
 * The values of a key that fell in this change although no later one was written in knowledge of them. Ask in
 * `afterTransaction`: afterwards Yjs frees them.
 */
export const overruled = (change: Y.Transaction, map: Y.Map<any>, key: string): unknown[] =>
  fallenItems(change, map, key).map(contentOf)

const contentOf = ({ content }: Y.Item): unknown => (content as Y.ContentAny).arr.at(-1)

function fallenItems(change: Y.Transaction, map: Y.Map<any>, key: string): Y.Item[] {
  const versions: Y.Item[] = []
  for (let item = map._map.get(key) ?? null; item; item = item.left) versions.push(item)
  return versions.slice(1).filter(({ content, lastId }) => {
    if (!(content instanceof Y.ContentAny) || !Y.isDeleted(change.deleteSet, lastId)) return false
    return !versions.some(({ origin }) => Y.compareIDs(origin, lastId))
  })
}

/** What an entry had replaced, and what that had, back to the first. */
function* earlier(doc: Y.Doc, last: Y.Item): Generator<Y.ID> {
  for (let id: Y.ID | null = last.lastId; id; ) {
    const item: Y.Item | Y.GC = Y.getItem(doc.store, id)
    if (!(item instanceof Y.Item)) return
    id = id.clock > item.id.clock ? Y.createID(id.client, id.clock - 1) : item.origin
    if (id) yield id
  }
}

/** The same, each beside what stands. Nothing where the key was deleted. */
export function parted(change: Y.Transaction, map: Y.Map<any>, key: string): Parted[] {
  const last = map._map.get(key)
  if (!last || last.deleted || !(last.content instanceof Y.ContentAny)) return []
  const standing = [last.lastId, ...earlier(change.doc, last)]
  return fallenItems(change, map, key).map(item => {
    const fallen = [item.lastId, ...earlier(change.doc, item)]
    const known = fallen.slice(1).find(id => standing.slice(1).some(other => Y.compareIDs(id, other)))
    const ways = { fallen, standing }
    return { fallen: contentOf(item), standing: contentOf(last), known: known ?? null, ways }
  })
}
