// Undo beside others. It passes over the steps whose values others have replaced, so a single Ctrl+Z could reach far back:
// to the adding of a slide on which someone else has worked since, which undo never takes away.

import * as Y from 'yjs'
import { disclaim, type Step } from '../../lib/undo'

const isEmpty = ({ insertions, deletions }: Step) => !insertions.clients.size && !deletions.clients.size

/** Answers the function that stops it: the document outlives the manager. */
export function keepOthersWork(
  undo: Y.UndoManager,
  slides: Y.Map<Y.Map<unknown>>,
  order: Y.Array<string>,
): () => void {
  const isOf = (id: string) => (item: Y.Item) => {
    if (item.parent === order) return item.content.getContent().includes(id)
    let top = item
    while (top.parent instanceof Y.AbstractType && top.parent._item) top = top.parent._item
    return top.parent === slides && top.parentSub === id
  }
  const keep = (events: Y.YEvent<any>[], transaction: Y.Transaction) => {
    if (transaction.local) return
    for (const id of new Set(events.flatMap(({ path }) => path.slice(0, 1).map(String)))) {
      // Before it stands the same slide as it was until someone deleted it here, and undo brought it back.
      for (let item = slides._map.get(id) ?? null; item; item = item.left) {
        for (const steps of [undo.undoStack, undo.redoStack]) {
          const at = steps.findIndex(({ insertions }) => Y.isDeleted(insertions, item.id))
          if (at < 0) continue
          disclaim(steps[at], transaction, isOf(id))
          if (isEmpty(steps[at])) steps.splice(at, 1)
        }
      }
    }
  }
  slides.observeDeep(keep)
  return () => slides.unobserveDeep(keep)
}
