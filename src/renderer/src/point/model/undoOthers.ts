// Undo takes away no slide on which someone else has worked since it was added here. Yjs passes over the steps whose
// values others have replaced, so a single Ctrl+Z could reach the adding of the slide.

import * as Y from 'yjs'

/** Answers the function that stops it: the document outlives the manager. */
export function keepOthersWork(undo: Y.UndoManager, slides: Y.Map<Y.Map<unknown>>): () => void {
  const keep = (events: Y.YEvent<any>[], { local }: Y.Transaction) => {
    if (local) return
    for (const { path } of events) {
      // Before it stands the same slide as it was until someone deleted it here, and undo brought it back.
      for (let item = path.length ? slides._map.get(String(path[0])) : null; item; item = item.left) {
        const { id } = item
        for (const steps of [undo.undoStack, undo.redoStack]) {
          const at = steps.findIndex(({ insertions }) => Y.isDeleted(insertions, id))
          if (at >= 0) steps.splice(at, 1)
        }
      }
    }
  }
  slides.observeDeep(keep)
  return () => slides.unobserveDeep(keep)
}
