// Parted sentences: somebody begins to write behind what this user has typed so far, and has not heard of his next letters. The
// shared text may have these behind all that the other one writes; they belong to their own.
import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync'
import { keyOf, type Lineage, lineageOf } from '../../undo/copies'
import type { Unseen } from './seen'

/** What its writer knew to stand behind an item. What he has taken back and written again goes before what it was. */
function knownBehind({ id: { client }, rightOrigin }: Y.Item, { store }: Y.Doc): Y.ID | null {
  let behind = rightOrigin
  while (behind?.client === client) {
    const item = Y.getItem(store, behind)
    if (!(item instanceof Y.Item) || !item.deleted) break
    behind = item.rightOrigin
  }
  return behind
}

/** The letters of this user that new ones of others have parted from those before them. */
function partedIn(
  { doc, beforeState }: Y.Transaction,
  text: Y.XmlText,
  rootOf: (id: Y.ID) => Y.ID,
): Y.Item[] {
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  const isOwn = ({ id }: Y.Item) => id.client === doc.clientID
  /** Others may have copied what he had typed so far, with its line. */
  const isByOwn = (item: Y.Item) => isOwn(item) || rootOf(item.lastId).client === doc.clientID
  const parted: Y.Item[] = []
  let last: Y.Item | null = null
  let first: Y.Item | null = null // of the new ones behind it
  let known: Y.ID | null = null
  let isBehind = false
  for (let item = text._start; item; item = item.right) {
    if (first && Y.compareIDs(known, item.id)) isBehind = false
    if (item.deleted || !(item.content instanceof Y.ContentString)) continue
    if (!isOwn(item) && isNew(item)) {
      if (!first) {
        first = item
        known = knownBehind(item, doc)
        isBehind = !!last
      }
      continue
    }
    isBehind &&= isOwn(item) && isByOwn(last!)
    if (isBehind) parted.push(item)
    else first = null
    last = item
  }
  return parted
}

/** Null when the delivery has parted nothing. */
export function partedBy(change: Y.Transaction): Unseen | null {
  if (!deliveryOf(change)) return null
  let lineage: Lineage | undefined
  const rootOf = (id: Y.ID) => (lineage ??= lineageOf(change.doc)).rootOf(id)
  const ids = new Set<string>()
  for (const type of change.changed.keys()) {
    if (!(type instanceof Y.XmlText)) continue
    for (const { id, length } of partedIn(change, type, rootOf))
      for (let i = 0; i < length; i++) {
        const letter = Y.createID(id.client, id.clock + i)
        ids.add(keyOf(letter)).add(keyOf(rootOf(letter)))
      }
  }
  const isParted = (id: Y.ID) => ids.has(keyOf(id))
  return ids.size ? { isUnseen: isParted, isNew: isParted, isOwn: isParted } : null
}
