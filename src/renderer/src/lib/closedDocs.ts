// Closed documents: what was typed without a connection is sent at the next one, although no screen shows it any more.

import { IndexeddbPersistence } from 'y-indexeddb'
import * as Y from 'yjs'
import { type AccountDb, alone } from './accountDb'
import { localDbName } from './serverClient'
import type { SyncClient, SyncEvents } from './syncClient'

const PATIENCE_MS = 120_000

/** One after the other; a document that a screen opens meanwhile is left to that screen. */
export async function sendClosedDocs(
  client: SyncClient,
  db: AccountDb,
  userId: string,
  onMerging?: SyncEvents['onMerging'],
): Promise<void> {
  try {
    await alone(`quorvel:closed:${userId}`, async () => {
      for (const docId of await db.unsentDocs()) {
        if (!client.isOpen(docId) && (await sendLocalCopy(client, userId, docId, onMerging)))
          await db.forgetUnsent(docId)
      }
    })
  } catch (error) {
    console.error('[closed documents]', error)
  }
}

/** True when nothing of the document is left to send. */
async function sendLocalCopy(
  client: SyncClient,
  userId: string,
  docId: string,
  onMerging: SyncEvents['onMerging'],
): Promise<boolean> {
  const ydoc = new Y.Doc()
  const local = new IndexeddbPersistence(localDbName(userId, docId), ydoc)
  try {
    await local.whenSynced
    await onMerging?.(ydoc)
    if (client.isOpen(docId)) return false
    return await new Promise<boolean>(resolve => {
      const end = (sent: boolean) => {
        clearTimeout(timer)
        resolve(sent) // the first answer holds: detaching brings another
        detach()
      }
      const timer = setTimeout(end, PATIENCE_MS, false)
      const detach = client.attach(docId, ydoc, null, '', {
        onSaveState: state => {
          if (state === 'saved') end(true)
          // "offline" also comes from `attach` itself, before there is anything to detach.
          else if (state !== 'saving') queueMicrotask(() => end(false))
        },
        onDeleted: () => end(false), // the list keeps what was written here
        onDenied: () => end(true),
        onDetached: () => end(false),
      })
    })
  } finally {
    await local.destroy()
    ydoc.destroy()
  }
}
