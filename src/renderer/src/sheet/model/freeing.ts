// Freeing: the cells that only a step of the history kept alive, let go once the step has left it.

import * as Y from 'yjs'

export type DeleteSet = Y.Transaction['deleteSet']

/** How many writes a set of them holds. */
export function sizeOf({ clients }: DeleteSet): number {
  let size = 0
  for (const spans of clients.values()) for (const { len } of spans) size += len
  return size
}

/** Adds writes of one device that come after all that the set holds of it. */
export function addWrites({ clients }: DeleteSet, client: number, from: number, to: number): void {
  if (to <= from) return
  const spans = clients.get(client) ?? []
  clients.set(client, spans)
  const last = spans.at(-1)
  if (last && last.clock + last.len === from) last.len += to - from
  else spans.push({ clock: from, len: to - from })
}

/** Frees the deleted records that also belong to `own`. Undo managers mark them to be kept, and never unmark them. */
export function free(doc: Y.Doc, deletions: DeleteSet, own: DeleteSet): void {
  const isFreed = (item: Y.Item) => item.content instanceof Y.ContentAny && isWithin(own, item)
  for (const [client, spans] of deletions.clients) {
    const structs = own.clients.has(client) ? doc.store.clients.get(client) : undefined
    if (!structs) continue
    for (const { clock, len } of spans) {
      for (let i = Y.findIndexSS(structs, clock); structs[i]?.id.clock < clock + len; i++) {
        const item = structs[i]
        // Writes of one key in a row share an item, of which another step may need the rest.
        const isWhole = item.id.clock >= clock && item.id.clock + item.length <= clock + len
        if (!(item instanceof Y.Item && isWhole && isFreed(item))) continue
        item.keep = false
        // The entry itself stays for good, so it shares the text of its key with the one before it.
        if (item.parentSub !== null && item.left) item.parentSub = item.left.parentSub
      }
    }
  }
  Y.tryGc(deletions, doc.store, isFreed)
}

const isWithin = (set: DeleteSet, item: Y.Item) => Y.isDeleted(set, item.id) && Y.isDeleted(set, item.lastId)

/** Lets go of a map that was deleted, with all that ever stood in it: nothing but its span of the clock is left. */
export function freeMap(doc: Y.Doc, map: Y.Item): void {
  if (!map.deleted || !(map.content instanceof Y.ContentType)) return
  const gone = Y.createDeleteSet()
  for (const last of (map.content.type as Y.Map<unknown>)._map.values()) {
    for (let item: Y.Item | null = last; item; item = item.left) {
      const { client, clock } = item.id
      const spans = gone.clients.get(client) ?? []
      gone.clients.set(client, spans)
      const end = spans.at(-1)
      if (end && end.clock + end.len === clock) end.len += item.length
      else spans.push({ clock, len: item.length })
    }
  }
  map.keep = false
  map.gc(doc.store, false)
  Y.tryGc(Y.mergeDeleteSets([gone]), doc.store, () => false)
}
