// Account database: small records that the windows of one account share on this computer.
// A change is on the disk at once, while local storage may reach it seconds later.

import { connection, finished, settled, writing } from './database'

const RECORDS = 'records'
const UNSENT = 'unsent'
// In place of the window that has edits.
const LOST = 'lost'
const HELD_BACK = 'held back'

export const draftsKey = (docId: string) => `drafts:${docId}`
/** What is being typed into a cell. */
export const entryKey = (docId: string) => `entry:${docId}`
/** All that is typed beside a document, and no part of it yet. */
const typedKeys = (docId: string) => [draftsKey(docId), entryKey(docId)]

/** The notes of every window. */
const ofDoc = (docId: string) => IDBKeyRange.bound([docId], [docId, []]) // an array sorts after every text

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

  async #run<T>(
    store: string,
    mode: 'readonly' | 'readwrite',
    work: (store: IDBObjectStore) => T,
  ): Promise<T> {
    const db = await this.#db?.()
    if (!db) throw new Error('no local databases here')
    const transaction = mode === 'readwrite' ? writing(db, store) : db.transaction(store)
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

  /** Another document, which no server has, takes over what was typed beside one. */
  async passOn(from: string, to: string): Promise<void> {
    for (const [i, key] of typedKeys(from).entries()) {
      const typed = await this.change(key, saved => saved)
      if (typed !== undefined) await this.change(typedKeys(to)[i], () => typed)
    }
    await this.markUnsent(to)
  }

  async forgetTyped(docId: string): Promise<void> {
    for (const key of typedKeys(docId)) await this.change(key, () => undefined)
  }

  /** Notes that this window has edits of the document that no server has confirmed. */
  async markUnsent(docId: string): Promise<void> {
    if (this.#db) await this.#run(UNSENT, 'readwrite', store => void store.put(true, [docId, this.#window]))
  }

  /** Notes that the server may have lost the documents: what this computer has of them is to meet it once more. */
  async markLost(docIds: readonly string[]): Promise<void> {
    if (!this.#db) return
    await this.#run(UNSENT, 'readwrite', store => {
      for (const docId of docIds) store.put(true, [docId, LOST])
    })
  }

  /** Notes that the document has edits which only a screen may send: its automatic saving is off. */
  async holdBack(docId: string): Promise<void> {
    if (!this.#db) return
    await this.#run(UNSENT, 'readwrite', store => {
      const before = store.count(ofDoc(docId))
      before.onsuccess = () => {
        store.delete(ofDoc(docId))
        store.put({ areAll: !before.result }, [docId, HELD_BACK])
      }
    })
  }

  /** Those edits were taken back, and the local copy knows. What had not been sent before them is due again. */
  async dropHeldBack(docId: string): Promise<void> {
    if (!this.#db) return
    await this.#run(UNSENT, 'readwrite', store => {
      const noted = store.get([docId, HELD_BACK])
      noted.onsuccess = () => {
        if (!noted.result) return
        store.delete([docId, HELD_BACK])
        if (!noted.result.areAll) store.put(true, [docId, this.#window])
      }
    })
  }

  /** The server has confirmed all that this window shows. */
  async clearUnsent(docId: string): Promise<void> {
    if (!this.#db) return
    await this.#run(UNSENT, 'readwrite', store => {
      for (const by of [this.#window, HELD_BACK]) store.delete([docId, by])
    })
  }

  /** Forgets the notes of every window, also of those that are gone. */
  async forgetUnsent(docId: string): Promise<void> {
    if (this.#db) await this.#run(UNSENT, 'readwrite', store => void store.delete(ofDoc(docId)))
  }

  /** Those to be sent: with edits that no server has confirmed, and those that it may have lost. */
  async unsentDocs(): Promise<string[]> {
    return [...new Set((await this.#unsent()).flatMap(([docId, by]) => (by === HELD_BACK ? [] : docId)))]
  }

  /** Those with edits that no server has confirmed, to be sent or not. */
  async editedDocs(): Promise<string[]> {
    return [...new Set((await this.#unsent()).flatMap(([docId, by]) => (by === LOST ? [] : docId)))]
  }

  async #unsent(): Promise<[docId: string, by: string][]> {
    if (!this.#db) return []
    const keys = await this.#run(UNSENT, 'readonly', store => settled(store.getAllKeys()))
    return (await keys) as [string, string][]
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
