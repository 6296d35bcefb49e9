// Account database: small records that the windows of one account share on this computer.
// A change is on the disk at once, while local storage may reach it seconds later.

import { connection, finished, settled } from './database'

const RECORDS = 'records'
const UNSENT = 'unsent'

export const draftsKey = (docId: string) => `drafts:${docId}`
/** What is being typed into a cell. */
export const entryKey = (docId: string) => `entry:${docId}`
/** All that is typed beside a document, and no part of it yet. */
const typedKeys = (docId: string) => [draftsKey(docId), entryKey(docId)]

function createStores(db: IDBDatabase): void {
  db.createObjectStore(RECORDS)
  db.createObjectStore(UNSENT)
}

export class AccountDb {
  /** Null where there are no databases: then the records last as long as the page. */
  readonly #db: (() => Promise<IDBDatabase>) | null
  readonly #memory = new Map<string, unknown>()
  readonly #window: string = crypto.randomUUID()

  constructor(userId: string) {
    this.#db = typeof indexedDB === 'undefined' ? null : connection(`quorvel:${userId}`, createStores)
  }

  async #run<T>(store: string, mode: IDBTransactionMode, work: (store: IDBObjectStore) => T): Promise<T> {
    const db = await this.#db?.()
    if (!db) throw new Error('no local databases here')
    const transaction = db.transaction(store, mode)
    const [result] = await Promise.all([work(transaction.objectStore(store)), finished(transaction)])
    return result as T
  }

  /** Reads, changes and writes a record as one step that no other window can come between. Undefined removes it. */
  async change<T>(key: string, change: (saved: unknown) => T): Promise<T> {
    let result!: T
    if (!this.#db) {
      this.#memory.set(key, (result = change(this.#memory.get(key))))
      return result
    }
    await this.#run(RECORDS, 'readwrite', store => {
      const saved = store.get(key)
      saved.onsuccess = () => {
        result = change(saved.result)
        if (result === undefined) store.delete(key)
        else store.put(result, key)
      }
    })
    return result
  }

  /** Another document takes over what was typed beside one. */
  async copyTyped(from: string, to: string): Promise<void> {
    for (const [i, key] of typedKeys(from).entries()) {
      const typed = await this.change(key, saved => saved)
      if (typed !== undefined) await this.change(typedKeys(to)[i], () => typed)
    }
  }

  async forgetTyped(docId: string): Promise<void> {
    for (const key of typedKeys(docId)) await this.change(key, () => undefined)
  }

  /** Notes that this window has edits of the document that no server has confirmed. */
  async markUnsent(docId: string): Promise<void> {
    if (this.#db) await this.#run(UNSENT, 'readwrite', store => void store.put(true, [docId, this.#window]))
  }

  async clearUnsent(docId: string): Promise<void> {
    if (this.#db) await this.#run(UNSENT, 'readwrite', store => void store.delete([docId, this.#window]))
  }

  /** Forgets the notes of every window, also of those that are gone. */
  async forgetUnsent(docId: string): Promise<void> {
    const ofDoc = () => IDBKeyRange.bound([docId], [docId, []]) // an array sorts after every text
    if (this.#db) await this.#run(UNSENT, 'readwrite', store => void store.delete(ofDoc()))
  }

  async unsentDocs(): Promise<string[]> {
    if (!this.#db) return []
    const keys = await this.#run(UNSENT, 'readonly', store => settled(store.getAllKeys()))
    return [...new Set((await keys).map(key => String((key as IDBValidKey[])[0])))]
  }
}

const databases = new Map<string, AccountDb>()

export function accountDb(userId: string): AccountDb {
  let db = databases.get(userId)
  if (!db) databases.set(userId, (db = new AccountDb(userId)))
  return db
}

/** For a note that nobody waits for. */
export function noteInDb(work: Promise<void>): void {
  work.catch(error => console.error('[account database]', error))
}

/** Runs the work while no other window of this origin runs work of the same name. */
export async function alone<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks
  return locks ? ((await locks.request(name, work)) as T) : work()
}
