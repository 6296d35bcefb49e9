// Undo takes away no slide on which someone else has worked since it was added here. Yjs passes over the steps whose
// values others have replaced, so a single Ctrl+Z could reach the adding of the slide.

import * as Y from 'yjs'

export function keepOthersWork(undo: Y.UndoManager, slides: Y.Map<Y.Map<unknown>>): void {
  slides.observeDeep((events, { local }) => {
    if (local) return
    for (const { path } of events) {
      const added = path.length > 0 && slides.get(String(path[0]))?._item?.id
      if (!added) continue
      for (const steps of [undo.undoStack, undo.redoStack]) {
        const at = steps.findIndex(({ insertions }) => Y.isDeleted(insertions, added))
        if (at >= 0) steps.splice(at, 1)
      }
    }
  })
}
