// Local copies: the database that each document has on this computer, while it is open and when it goes.

import { IndexeddbPersistence } from 'y-indexeddb'
import { applyUpdate, Doc, encodeStateAsUpdate } from 'yjs'
import { localDbName } from './serverClient'

const held = new WeakMap<Doc, () => void>()

/**
 * Keeps the copy from being deleted for as long as the document lives: a screen that typed into a database that is
 * gone would fail at every key.
 */
export function holdLocalCopy(userId: string, docId: string, ydoc: Doc): void {
  const locks = globalThis.navigator?.locks
  if (!locks || held.has(ydoc)) return
  const closed = new Promise<void>(resolve => held.set(ydoc, resolve))
  ydoc.once('destroy', () => letGo(ydoc))
  locks
    .request(localDbName(userId, docId), { mode: 'shared' }, () => closed)
    .catch(error => console.error('[local copy]', error))
}

/** A window that closes does so by itself: the browser would only count it out once its page has been taken apart. */
export const letGo = (ydoc: Doc): void => held.get(ydoc)?.()

/** How many windows of this computer have the document open. */
async function holders(userId: string, docId: string): Promise<number> {
  const { held = [] } = (await globalThis.navigator?.locks?.query()) ?? {}
  return held.filter(({ name }) => name === localDbName(userId, docId)).length
}

/** Whether any window of this computer has the document open. */
export const isHeld = async (userId: string, docId: string): Promise<boolean> =>
  (await holders(userId, docId)) > 0

/** Whether another window of this computer has the document open as well. */
export const isHeldElsewhere = async (userId: string, docId: string): Promise<boolean> =>
  (await holders(userId, docId)) > 1

/** Gives another document all that this one holds. False, and nothing done, while a window has it open. */
export async function copyLocalCopy(userId: string, docId: string, to: string): Promise<boolean> {
  if (await holders(userId, docId)) return false
  const ydoc = new Doc()
  const from = new IndexeddbPersistence(localDbName(userId, docId), ydoc)
  await from.whenSynced
  const copy = new Doc()
  const kept = new IndexeddbPersistence(localDbName(userId, to), copy)
  await kept.whenSynced
  applyUpdate(copy, encodeStateAsUpdate(ydoc))
  await Promise.all([from.destroy(), kept.destroy()])
  return true
}

/** Deletes the copy once no window has the document open any more. */
export async function deleteLocalCopy(userId: string, docId: string): Promise<void> {
  const name = localDbName(userId, docId)
  const remove = async () => void globalThis.indexedDB?.deleteDatabase(name)
  const locks = globalThis.navigator?.locks
  await (locks ? locks.request(name, remove) : remove())
}
