// Of two values that devices put under one key of a shared map at once, one gives way. This finds those that did.

import * as Y from 'yjs'

/**
 * The values of a key that fell in this change although no later one was written in knowledge of them. Ask in
 * `afterTransaction`: afterwards Yjs frees them.
 */
export function overruled(change: Y.Transaction, map: Y.Map<any>, key: string): unknown[] {
  const versions: Y.Item[] = []
  for (let item = map._map.get(key) ?? null; item; item = item.left) versions.push(item)
  return versions.slice(1).flatMap(({ content, lastId }) => {
    if (!(content instanceof Y.ContentAny) || !Y.isDeleted(change.deleteSet, lastId)) return []
    if (versions.some(({ origin }) => Y.compareIDs(origin, lastId))) return []
    return content.arr.slice(-1)
  })
}
