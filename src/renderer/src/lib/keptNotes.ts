// Kept notes: what a device has to know of its unconfirmed changes lies in the database of its local copy, also of windows that
// are gone. Most changes are confirmed before anything is written.

import type { IndexeddbPersistence } from 'y-indexeddb'
import type * as Y from 'yjs'
import { finished, settled, writing } from './database'
import { CUSTOM } from './localCopy'
import { type Unconfirmed, unconfirmedOf } from './unconfirmed'

const PREFIX = 'unconfirmed:'
const LATE_MS = 8000

const report = (error: unknown) => console.error('[kept notes]', error)

export class KeptNotes {
  readonly #local: IndexeddbPersistence
  readonly #notes: Unconfirmed
  readonly #window = crypto.randomUUID()
  /** By their keys in the database. */
  readonly #kept = new Map<string, readonly unknown[]>()
  #timer: ReturnType<typeof setTimeout> | undefined
  #last: Promise<unknown> = Promise.resolve()

  constructor(local: IndexeddbPersistence, ydoc: Y.Doc) {
    this.#local = local
    this.#notes = unconfirmedOf(ydoc)
    this.#notes.onChange = () => {
      this.#timer ??= setTimeout(() => void this.flush(), LATE_MS)
    }
  }

  /** Those of earlier windows. To be called once the copy has been read. */
  async read(): Promise<void> {
    try {
      const store = (await this.#local._db).transaction(CUSTOM).objectStore(CUSTOM)
      const range = IDBKeyRange.bound(PREFIX, `${PREFIX}\uffff`)
      const [keys, values] = await Promise.all([
        settled(store.getAllKeys(range)),
        settled(store.getAll(range)),
      ])
      keys.forEach((key, i) => {
        if (Array.isArray(values[i])) this.#kept.set(String(key), values[i])
      })
      this.#notes.add([...this.#kept.values()].flat())
    } catch (error) {
      report(error)
    }
  }

  /** Writes what is new, and removes what has been confirmed. */
  flush(): Promise<unknown> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const now = new Set(this.#notes.notes)
    const over = [...this.#kept].filter(([, notes]) => !notes.some(note => now.has(note)))
    for (const note of [...this.#kept.values()].flat()) now.delete(note)
    if (over.length || now.size) {
      for (const [key] of over) this.#kept.delete(key)
      const key = `${PREFIX}${this.#window}:${Date.now()}`
      if (now.size) this.#kept.set(key, [...now])
      this.#last = this.#write(
        over.map(([old]) => old),
        now.size ? { key, notes: [...now] } : null,
      ).catch(report)
    }
    return this.#last
  }

  close(): Promise<unknown> {
    this.leave()
    return this.flush()
  }

  /** What the database holds stays as it is. */
  leave(): void {
    this.#notes.onChange = null
    clearTimeout(this.#timer)
  }

  async #write(over: readonly string[], added: { key: string; notes: unknown[] } | null): Promise<void> {
    const db = this.#local.db ?? (await this.#local._db)
    const transaction = writing(db, CUSTOM)
    const store = transaction.objectStore(CUSTOM)
    for (const key of over) store.delete(key)
    if (added) store.put(added.notes, added.key)
    await finished(transaction)
  }
}
