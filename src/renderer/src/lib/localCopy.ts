// Local copies: the database that each document has on this computer, while it is open and when it goes.

import { createStores, openDB } from 'lib0/indexeddb'
import type { Doc } from 'yjs'
import { finished, settled, writing } from './database'
import { localDbName } from './serverClient'

// The stores of y-indexeddb, which reads the copy.
export const UPDATES = 'updates'
/** For whatever belongs to a copy. */
export const CUSTOM = 'custom'

export const openCopy = (name: string): Promise<IDBDatabase> =>
  openDB(name, db => createStores(db, [[UPDATES, { autoIncrement: true }], [CUSTOM]]))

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

/** How a document was when its file was last written. It lies with the copy, and goes with it. */
export interface FiledState {
  /** Of the bytes that were written: a file that has them held this, and nothing else. */
  sign: string
  state: Uint8Array
}

const FILED = 'filed'

/** Null where the file keeps all of the document. */
export async function noteFiled(userId: string, docId: string, filed: FiledState | null): Promise<void> {
  const db = await openCopy(localDbName(userId, docId))
  try {
    const transaction = writing(db, CUSTOM)
    const store = transaction.objectStore(CUSTOM)
    if (filed) store.put(filed, FILED)
    else store.delete(FILED)
    await finished(transaction)
  } finally {
    db.close()
  }
}

export async function filedState(userId: string, docId: string): Promise<FiledState | null> {
  const db = await openCopy(localDbName(userId, docId))
  try {
    return (await settled(db.transaction(CUSTOM).objectStore(CUSTOM).get(FILED))) ?? null
  } finally {
    db.close()
  }
}

/** The note goes with the file, to the document that takes it over. */
export async function copyFiled(from: CopyOf, to: CopyOf): Promise<void> {
  const filed = await filedState(...from)
  if (filed) await noteFiled(...to, filed)
}
type CopyOf = readonly [userId: string, docId: string]

/** Gives another document all that this one holds. Ends when the disk has it. */
export async function copyLocalCopy(userId: string, docId: string, to: string): Promise<void> {
  const from = await openCopy(localDbName(userId, docId))
  const kept = await openCopy(localDbName(userId, to))
  try {
    const reading = from.transaction([UPDATES, CUSTOM])
    const custom = reading.objectStore(CUSTOM)
    const [updates, keys, values] = await Promise.all([
      settled(reading.objectStore(UPDATES).getAll()),
      settled(custom.getAllKeys()),
      settled(custom.getAll()),
    ])
    const transaction = writing(kept, [UPDATES, CUSTOM])
    for (const update of updates) transaction.objectStore(UPDATES).add(update)
    keys.forEach((key, i) => void transaction.objectStore(CUSTOM).put(values[i], key))
    await finished(transaction)
  } finally {
    from.close()
    kept.close()
  }
}

/** Ends once no window has the document open any more. */
export async function closedEverywhere(userId: string, docId: string): Promise<void> {
  await globalThis.navigator?.locks?.request(localDbName(userId, docId), () => undefined)
}

/** Deletes the copy once no window has the document open any more. */
export async function deleteLocalCopy(userId: string, docId: string): Promise<void> {
  const name = localDbName(userId, docId)
  const remove = async () => void globalThis.indexedDB?.deleteDatabase(name)
  const locks = globalThis.navigator?.locks
  await (locks ? locks.request(name, remove) : remove())
}
