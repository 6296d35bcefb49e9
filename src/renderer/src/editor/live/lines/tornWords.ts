// Torn words: two devices changed a text apart, and what the one wrote stood in lines that the other deleted, struck out or wrote anew.
// Only an editor can put such words into their place, or offer them to their writer.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync'

const isWork = (item: unknown): boolean =>
  item instanceof Y.Item && (item.content instanceof Y.ContentString || item.content instanceof Y.ContentType)

/** Whether what came in when the device joined takes away words that nobody who had seen them has deleted. */
function tearsWords(change: Y.Transaction): boolean {
  const { doc, deleteSet, beforeState } = change
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return false
  const had = Y.decodeStateVector(delivery.stateVector)
  const isDeletedThere = deletedThere(delivery)
  for (const [client, spans] of deleteSet.clients) {
    const here = beforeState.get(client) ?? 0
    const there = had.get(client) ?? 0
    for (const { clock, len } of spans) {
      for (let at = clock; at < clock + len; ) {
        const item = Y.getItem(doc.store, Y.createID(client, at))
        const isUnsent = at < here && at >= there
        const isLate = at >= here && !isDeletedThere(Y.createID(client, at))
        if ((isUnsent || isLate) && isWork(item)) return true
        at = item.id.clock + item.length
      }
    }
  }
  return false
}

/** Whether it strikes out anything in a line in which something was written here that the server lacks. */
function strikesWords(change: Y.Transaction): boolean {
  const { beforeState, changed } = change
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return false
  const isUnsent = unsentTest(delivery)
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  for (const { _start } of changed.keys()) {
    let [isStruck, isWritten] = [false, false]
    for (let item = _start; item; item = item.right) {
      const { content } = item
      if (content instanceof Y.ContentFormat) isStruck ||= isNew(item) && content.key.startsWith('deletion')
      else isWritten ||= !item.deleted && !isNew(item) && isWork(item) && isUnsent(item.lastId)
    }
    if (isStruck && isWritten) return true
  }
  return false
}

/** The answer tells whether that has happened. */
export function watchTornWords(ydoc: Y.Doc): () => boolean {
  let isTorn = false
  ydoc.on('afterTransaction', (change: Y.Transaction) => {
    isTorn ||= tearsWords(change) || strikesWords(change)
  })
  return () => isTorn
}
