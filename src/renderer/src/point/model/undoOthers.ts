// Undo takes away no slide on which someone else has worked since it was added here. Yjs passes over the steps whose
// values others have replaced, so a single Ctrl+Z could reach the adding of the slide.

import * as Y from 'yjs'

type Step = Y.UndoManager['undoStack'][number]
type Ranges = Step['insertions']['clients']

const isEmpty = ({ insertions, deletions }: Step) => !insertions.clients.size && !deletions.clients.size

/** Lets a step forget some of what it added: undo leaves that alone. */
function forget(step: Step, transaction: Y.Transaction, isForgotten: (item: Y.Item) => boolean): void {
  const rest: Ranges = new Map()
  Y.iterateDeletedStructs(transaction, step.insertions, struct => {
    if (struct instanceof Y.Item && isForgotten(struct)) return
    const { client, clock } = struct.id
    if (!rest.has(client)) rest.set(client, [])
    rest.get(client)!.push({ clock, len: struct.length })
  })
  step.insertions.clients = rest
}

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
          forget(steps[at], transaction, isOf(id))
          if (isEmpty(steps[at])) steps.splice(at, 1)
        }
      }
    }
  }
  slides.observeDeep(keep)
  return () => slides.unobserveDeep(keep)
}
