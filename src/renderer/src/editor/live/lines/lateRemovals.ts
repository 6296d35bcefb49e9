// Marks that others have taken off letters, such as that of an accepted change, while this device was without connection and copied
// these letters. Yjs tells it by deleting where the mark began and ended: nothing is written that could be read later.
import type { Attrs } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { type Delivery, deletedThere, unsentTest } from '../../../../../common/sync'
import type { Deletions } from '../../../lib/deletions'
import { holderOf } from '../../undo/copies'
import type { IdRange, LookNote } from '../../undo/looks'

interface Format {
  key: string
  value: Attrs | null
}

const formatOf = ({ content }: Y.Item): Format | null =>
  content instanceof Y.ContentFormat ? (content as unknown as Format) : null

/** `deletions` are those of this user: a mark that he has deleted with the old letters was there for him until then. */
export function lateRemovals(change: Y.Transaction, delivery: Delivery, deletions: Deletions): LookNote[] {
  const { doc, deleteSet } = change
  const isDeletedThere = deletedThere(delivery)
  const isUnsent = unsentTest(delivery)
  const isNew = (id: Y.ID) => {
    const at = Y.isDeleted(deleteSet, id) ? undefined : deletions.at(id)
    return at === undefined ? Y.isDeleted(deleteSet, id) : isUnsent(Y.createID(doc.clientID, at))
  }
  /** As those see it who have not heard of what was done here. */
  const isThere = (item: Y.Item) => !isUnsent(item.id) && !isDeletedThere(item.id)
  const sameFormat = (item: Y.Item, key: string) => {
    const format = formatOf(item)
    return format?.key === key ? format : null
  }
  const isStill = (start: Y.Item, key: string): boolean => {
    for (let item = start.left; item; item = item.left)
      if (isThere(item) && sameFormat(item, key)) return !!sameFormat(item, key)!.value
    return false
  }
  const lettersFrom = (start: Y.Item, key: string): IdRange[] => {
    const letters: IdRange[] = []
    for (let item = start.right; item; item = item.right) {
      if (sameFormat(item, key) && !isUnsent(item.id)) break
      // Those that stand have lost it already.
      if (item.deleted && item.content instanceof Y.ContentString && !isDeletedThere(item.id))
        letters.push([item.id.client, item.id.clock, item.length])
    }
    return letters
  }
  const notes: LookNote[] = []
  for (const structs of doc.store.clients.values())
    for (const item of structs) {
      const format = item instanceof Y.Item && item.deleted ? formatOf(item) : null
      if (!format?.value || !isDeletedThere(item.id) || !isNew(item.id)) continue
      const start = item as Y.Item
      const line = holderOf(start)
      if (!line || isDeletedThere(line.id) || isStill(start, format.key)) continue
      const letters = lettersFrom(start, format.key)
      const { client, clock } = start.id
      if (letters.length)
        notes.push({
          letters,
          written: [client, clock, 1],
          mark: format.key.split('--')[0],
          was: format.value,
          is: null,
        })
    }
  return notes
}
