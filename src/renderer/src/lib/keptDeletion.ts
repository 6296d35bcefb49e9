// What another device deletes can be put back here as it was, with all that it held.
import * as Y from 'yjs'
import './yjs'

export interface KeptDeletion {
  /** A step of undo of `manager`, whose scope holds what was deleted. */
  putBack: (manager: Y.UndoManager) => void
  forget: () => void
}

/** Call it in an observer of `change`: afterwards Yjs lets go of what was deleted. `isPart` chooses among that. */
export function keepDeletion(change: Y.Transaction, isPart: (item: Y.Item) => boolean): KeptDeletion {
  const deletions = Y.createDeleteSet()
  const parts: Y.Item[] = []
  Y.iterateDeletedStructs(change, change.deleteSet, item => {
    if (!(item instanceof Y.Item) || !isPart(item)) return
    const { client, clock } = item.id
    if (!deletions.clients.has(client)) deletions.clients.set(client, [])
    deletions.clients.get(client)!.push({ clock, len: item.length } as never)
    if (!item.keep) parts.push(item)
    item.keep = true
  })
  return {
    putBack(manager) {
      const scope = manager.scope as Y.AbstractType<any>[]
      const once = new Y.UndoManager(scope, { doc: change.doc, trackedOrigins: new Set() })
      once.undoStack.push({ insertions: Y.createDeleteSet(), deletions, meta: new Map() })
      manager.trackedOrigins.add(once)
      manager.lastChange = 0
      once.undo()
      manager.lastChange = 0
      manager.trackedOrigins.delete(once)
      once.destroy()
    },
    forget() {
      for (const item of parts) item.keep = false
      Y.tryGc(deletions, change.doc.store, () => true)
    },
  }
}
