// A database of the browser that goes on working after a full disk, at which the browser closes every connection.

import { keepKeys } from './regainFocus'

export const settled = <Result>(request: IDBRequest<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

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
