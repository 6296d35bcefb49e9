// The worker that writes a document's local copy anew as one update. It works from the copy alone: the page does not
// wait, and what the page keeps for undo is left out.

import '../../lib/yjs'
import { rtop } from 'lib0/indexeddb'
import * as Y from 'yjs'

export interface CompactJob {
  database: string
  store: string
}

async function compact(db: IDBDatabase, store: string): Promise<void> {
  const reading = db.transaction(store).objectStore(store)
  const [keys, updates]: [number[], Uint8Array[]] = await Promise.all([
    rtop(reading.getAllKeys()),
    rtop(reading.getAll()),
  ])
  if (keys.length < 2) return
  const last = keys[keys.length - 1]
  const ydoc = new Y.Doc()
  // One by one: what an update replaces is let go before the next comes in.
  for (let update = updates.shift(); update; update = updates.shift()) Y.applyUpdate(ydoc, update)
  const whole = Y.encodeStateAsUpdate(ydoc)

  // One transaction: when it fails, the copy stays as it was. What was added meanwhile has later keys.
  const writing = db.transaction(store, 'readwrite')
  writing.objectStore(store).delete(IDBKeyRange.upperBound(last))
  writing.objectStore(store).put(whole, last)
  await new Promise((resolve, reject) => {
    writing.oncomplete = resolve
    writing.onabort = () => reject(writing.error)
  })
}

/** Answers what went wrong, or null. */
self.onmessage = async ({ data }: MessageEvent<CompactJob>) => {
  let db: IDBDatabase | undefined
  try {
    const request = indexedDB.open(data.database)
    request.onupgradeneeded = () => request.transaction?.abort() // deleted meanwhile: it is not made again
    db = (await rtop(request)) as IDBDatabase
    await compact(db, data.store)
    self.postMessage(null)
  } catch (error) {
    self.postMessage(String(error))
  } finally {
    db?.close()
  }
}
