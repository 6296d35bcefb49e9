// Writing to this computer's copy a moment late: a letter is painted before it goes into the database, and letters that
// follow each other quickly go in together.

import type { IndexeddbPersistence } from 'y-indexeddb'
import * as Y from 'yjs'

/** A power cut takes no more than this. */
const LATE_MS = 250

export interface LateWriting {
  /** Hands over now whatever is waiting. */
  flush: () => void
  end: () => void
}

export function writeLate(local: IndexeddbPersistence, ydoc: Y.Doc): LateWriting {
  let waiting: Uint8Array[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  const flush = () => {
    clearTimeout(timer)
    timer = undefined
    if (!waiting.length) return
    const updates = waiting
    waiting = []
    local._storeUpdate(updates.length > 1 ? Y.mergeUpdates(updates) : updates[0], null)
  }
  const onUpdate = (update: Uint8Array, origin: unknown) => {
    // Before the copy is open it takes no updates: it reads the document as it is then.
    if (origin === local || !local.db) return
    waiting.push(update)
    timer ??= setTimeout(flush, LATE_MS)
  }
  ydoc.off('update', local._storeUpdate)
  ydoc.on('update', onUpdate)
  return {
    flush,
    end: () => {
      flush()
      ydoc.off('update', onUpdate)
    },
  }
}
