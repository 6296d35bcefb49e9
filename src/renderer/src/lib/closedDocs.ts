// Closed documents: what was typed without a connection is sent at the next one, although no screen shows it any more. Where
// others have meanwhile deleted what it was typed into, it waits for its writer to open the document: then he is told, as he
// would have been with the document open.

import { IndexeddbPersistence } from 'y-indexeddb'
import * as Y from 'yjs'
import { type AccountDb, alone } from './accountDb'
import { KeptNotes } from './keptNotes'
import { isHeld } from './localCopy'
import { localDbName } from './serverClient'
import type { SyncClient, SyncEvents } from './syncClient'

const PATIENCE_MS = 120_000

/** Whether a screen shows the document, in whichever window: it alone sends what was done there, and merges it. */
const isShown = async (client: SyncClient, userId: string, docId: string): Promise<boolean> =>
  client.isOpen(docId) || (await isHeld(userId, docId))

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
        if (await isShown(client, userId, docId)) continue
        try {
          if (await sendLocalCopy(client, userId, docId, onMerging)) await db.forgetUnsent(docId)
        } catch (error) {
          console.error('[closed documents]', docId, error) // an unreadable copy: the others go on
        }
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
  const notes = new KeptNotes(local, ydoc)
  /** What the merge has changed: kept once it may go to the server. */
  let merged: Uint8Array[] | null = []
  const onUpdate = (update: Uint8Array) => void merged?.push(update)
  try {
    await local._db // where it cannot be opened, it is never "synced"
    await local.whenSynced
    if (!ydoc.store.clients.size) return true // this computer never had it
    await notes.read()
    const takesWords = await onMerging?.(ydoc)
    if (await isShown(client, userId, docId)) return false
    ydoc.off('update', local._storeUpdate)
    ydoc.on('update', onUpdate)
    return await new Promise<boolean>(resolve => {
      const end = (sent: boolean) => {
        clearTimeout(timer)
        resolve(sent) // the first answer holds: detaching brings another
        detach()
      }
      const timer = setTimeout(end, PATIENCE_MS, false)
      const detach = client.attach(docId, ydoc, null, '', {
        onMerged: () => {
          if (!merged) return true
          if (takesWords?.()) {
            queueMicrotask(() => end(false))
            return false
          }
          for (const update of merged) local._storeUpdate(update, null)
          merged = null
          ydoc.on('update', local._storeUpdate)
          return true
        },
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
    if (merged) notes.leave()
    else await notes.close()
    await local.destroy()
    ydoc.destroy()
  }
}
