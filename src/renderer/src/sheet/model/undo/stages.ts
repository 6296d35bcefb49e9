// Stages: one long transaction that reads what it has written, as a script or a macro does.
//
// Yjs gathers the changed keys of a transaction in one list and reports them at its end. Whoever caught up with that
// list in between would read it whole each time. So a checkpoint hands on what is listed and puts it aside, and the
// whole list is back before Yjs or any observer looks at it.

import * as Y from 'yjs'
import '../../../lib/yjs'
import { updateIndexes } from '../indexes'

/** `follow` hears of each stage as if it were a transaction by itself, and of all of them again at the end. */
export function transactInStages<T>(
  doc: Y.Doc,
  follow: (stage: Y.Transaction) => void,
  change: (checkpoint: () => void) => T,
): T {
  return doc.transact(transaction => {
    const { changed, beforeState } = transaction
    const { clientID } = doc
    const start = beforeState.get(clientID)
    const earlier: typeof changed = new Map()

    const putAside = () => {
      for (const [type, keys] of changed) {
        const known = earlier.get(type)
        if (known) for (const key of keys) known.add(key)
        else earlier.set(type, keys)
      }
      changed.clear()
    }

    const checkpoint = () => {
      if (!changed.size) return
      updateIndexes(transaction)
      follow(transaction)
      putAside()
      // Yjs lists no keys of a map that is newer than this, as those of a sheet that an earlier stage added are.
      beforeState.set(clientID, Y.getState(doc.store, clientID))
    }

    const isOlder = ({ _item: item }: Y.AbstractType<any>) =>
      !item || (!item.deleted && (item.id.client !== clientID || item.id.clock < (start ?? 0)))

    try {
      return change(checkpoint)
    } finally {
      try {
        checkpoint()
      } finally {
        putAside() // what a failed checkpoint has left
        if (start === undefined) beforeState.delete(clientID)
        else beforeState.set(clientID, start)
        for (const [type, keys] of earlier) if (isOlder(type)) changed.set(type, keys)
      }
    }
  })
}
