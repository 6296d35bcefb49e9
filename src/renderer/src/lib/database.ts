// A database of the browser that goes on working after a full disk, at which the browser closes every connection.

import { keepKeys } from './regainFocus'

export const settled = <Result>(request: IDBRequest<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

/**
 * For changes: the transaction ends when the disk has them. The browser would else keep them in memory for up to half a minute, and
 * a power cut would take them.
 */
export const writing = (db: IDBDatabase, stores: string | string[]): IDBTransaction =>
  db.transaction(stores, 'readwrite', { durability: 'strict' })

/** Answers that were under way when the browser closed the connection come within this time. */
const LAST_ANSWERS_MS = 500

/**
 * Ends with the transaction, and fails where nothing of it was written. One that begins just as the browser closes the connection
 * is never told that it was aborted.
 */
export function finished(transaction: IDBTransaction): Promise<void> {
  const { db } = transaction
  const settling = new AbortController()
  return new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
    const onClose = () => setTimeout(reject, LAST_ANSWERS_MS, new Error('the connection was lost'))
    db.addEventListener('close', onClose, { signal: settling.signal })
  }).finally(() => settling.abort())
}

/** Gives the connection, and a new one after it was lost or could not be made. `create` makes the stores. */
export function connection(name: string, create: (db: IDBDatabase) => void): () => Promise<IDBDatabase> {
  let current: Promise<IDBDatabase> | undefined
  const forget = () => {
    current = undefined
  }
  const onLost = () => {
    forget()
    keepKeys()
  }
  function open(): Promise<IDBDatabase> {
    const request = indexedDB.open(name, 1)
    request.onupgradeneeded = () => create(request.result)
    const opened = settled(request)
    opened.then(db => db.addEventListener('close', onLost), forget)
    return opened
  }
  return () => (current ??= open())
}
