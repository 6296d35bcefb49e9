// Local copies: the database that each document has on this computer, while it is open and when it goes.

import type { Doc } from 'yjs'
import { localDbName } from './serverClient'

const held = new WeakSet<Doc>()

/**
 * Keeps the copy from being deleted for as long as the document lives: a screen that typed into a database that is
 * gone would fail at every key.
 */
export function holdLocalCopy(userId: string, docId: string, ydoc: Doc): void {
  const locks = globalThis.navigator?.locks
  if (!locks || held.has(ydoc)) return
  held.add(ydoc)
  const closed = new Promise<void>(resolve => ydoc.once('destroy', () => resolve()))
  locks
    .request(localDbName(userId, docId), { mode: 'shared' }, () => closed)
    .catch(error => console.error('[local copy]', error))
}

/** Whether another window of this computer has the document open as well. */
export async function isHeldElsewhere(userId: string, docId: string): Promise<boolean> {
  const { held = [] } = (await globalThis.navigator?.locks?.query()) ?? {}
  return held.filter(({ name }) => name === localDbName(userId, docId)).length > 1
}

/** Deletes the copy once no window has the document open any more. */
export async function deleteLocalCopy(userId: string, docId: string): Promise<void> {
  const name = localDbName(userId, docId)
  const remove = async () => void globalThis.indexedDB?.deleteDatabase(name)
  const locks = globalThis.navigator?.locks
  await (locks ? locks.request(name, remove) : remove())
}
