// Writes a document to this computer's copy, and knows whether the copy holds everything. It writes a moment late: a
// letter is painted before it goes into the database, and letters that follow each other quickly go in together.

import { IndexeddbPersistence, PREFERRED_TRIM_SIZE } from 'y-indexeddb'
import * as Y from 'yjs'
import { finished, writing } from '../../lib/database'
import { KeptNotes } from '../../lib/keptNotes'
import { CUSTOM, openCopy, UPDATES } from '../../lib/localCopy'
import { localDbName } from '../../lib/serverClient'
import { WarmWorker } from '../../lib/warmWorker'
import type { CompactJob } from './compactWorker'

/** A power cut takes no more than this. */
const LATE_MS = 250
const RETRY_MS = 2000
const MERGED_BYTES = 64 * 1024
/** After so many bytes of updates the copy is written anew, without what they have replaced. */
const COMPACT_BYTES = 96 * 2 ** 20

/** Writing anew holds the page up for as long as the document is large: past so many entries it is done more rarely. */
const SMALL_DOCUMENT = 50_000

/** The document was made here, or once came from the server whole. */
const WHOLE = 'whole'

/** From this size on, an update that makes most of the document is not added to the copy, but written in its place. */
const ANEW_BYTES = 4 * 2 ** 20

const makesMost = ({ store }: Y.Doc, { beforeState }: Y.Transaction): boolean => {
  let [made, all] = [0, 0]
  for (const [client, structs] of store.clients) {
    all += structs.length
    const start = beforeState.get(client) ?? 0
    if (start < Y.getState(store, client)) made += structs.length - Y.findIndexSS(structs, start)
  }
  return 2 * made > all
}

const report = (error: unknown) => console.error('[local copy]', error)

const compactor = new WarmWorker<CompactJob, string | null>(
  () => new Worker(new URL('./compactWorker.ts', import.meta.url), { type: 'module' }),
)

/** Small updates that follow each other become one. A large one stays as it is: merging reads and writes it anew. */
function recordsOf(updates: Uint8Array[]): Uint8Array[] {
  const runs: Uint8Array[][] = []
  for (const update of updates) {
    const run = runs.at(-1)
    if (run && run[0].length < MERGED_BYTES && update.length < MERGED_BYTES) run.push(update)
    else runs.push([update])
  }
  return runs.map(run => (run.length > 1 ? Y.mergeUpdates(run) : run[0]))
}

export class LocalWriter {
  readonly #local: IndexeddbPersistence
  readonly #notes: KeptNotes
  readonly #ydoc: Y.Doc
  readonly #onFailing: (failing: boolean) => void
  readonly #noted: () => Promise<unknown>
  #waiting: Uint8Array[] = []
  /** What waits is the whole document: it takes the place of all that this window knows of the copy. */
  #isAnew = false
  /** The keys of what it has written there. */
  #written: IDBValidKey[] = []
  #timer: ReturnType<typeof setTimeout> | undefined
  #last: Promise<boolean> = Promise.resolve(true)
  /** The copy lacks something: only the whole document mends it. */
  #failing = false
  #whole = false
  #closed = false
  #sinceCompacted = { updates: 0, bytes: 0 }

  /** `noted`: what has to be known of the changes before they are in the copy is noted. */
  constructor(
    name: string,
    ydoc: Y.Doc,
    onFailing: (failing: boolean) => void,
    noted: () => Promise<unknown> = async () => undefined,
  ) {
    this.#ydoc = ydoc
    this.#onFailing = onFailing
    this.#noted = noted
    this.#local = new IndexeddbPersistence(name, ydoc)
    this.#notes = new KeptNotes(this.#local, ydoc)
    ydoc.off('update', this.#local._storeUpdate)
    ydoc.on('update', this.#onUpdate)
  }

  /** Reads the copy into the document; answers whether it is a whole one. */
  async read(): Promise<boolean> {
    try {
      // Asked first: a database that cannot be opened says so here, while its loading would never end.
      this.#whole = Boolean(await this.#local.get(WHOLE))
      await this.#local.whenSynced
      await this.#notes.read()
    } catch (error) {
      report(error)
    }
    return this.#whole
  }

  /** Noted together with the next write: a copy that calls itself whole holds everything. */
  markWhole(): void {
    this.#whole = true
    this.#write(this.#waiting.splice(0))
  }

  /** Writes now whatever is waiting; true when the copy then holds everything. */
  flush(): Promise<boolean> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (this.#failing) this.#last = this.#last.then(() => this.#mend())
    else if (this.#waiting.length) this.#write(this.#waiting.splice(0))
    return this.#last
  }

  /** The window ends: nothing may wait any longer. */
  flushAll(): Promise<unknown> {
    return Promise.all([this.flush(), this.#notes.flush()])
  }

  /** Empties the copy, which is not written any more: a window that ends now leaves nothing of the document behind. */
  async erase(): Promise<void> {
    this.#ydoc.off('update', this.#onUpdate)
    clearTimeout(this.#timer)
    this.#waiting = []
    await Promise.all([this.#last, this.#notes.close()])
    this.#failing = false // mending would write it all again
    const db = this.#local.db ?? (await this.#local._db)
    const transaction = writing(db, [UPDATES, CUSTOM])
    transaction.objectStore(UPDATES).clear()
    transaction.objectStore(CUSTOM).clear()
    await finished(transaction)
  }

  async close(): Promise<void> {
    this.#ydoc.off('update', this.#onUpdate)
    const last = Promise.all([this.flush(), this.#notes.close()])
    this.#closed = true
    await last
    await this.#local.destroy().catch(report)
  }

  #onUpdate = (update: Uint8Array, origin: unknown, ydoc: Y.Doc, change: Y.Transaction): void => {
    if (origin === this.#local) return
    // A sort of a million cells would else stand there beside the one before, and both would be read at opening.
    if (update.length >= ANEW_BYTES && makesMost(ydoc, change)) {
      this.#waiting = [Y.encodeStateAsUpdate(ydoc)]
      this.#isAnew = true
    } else this.#waiting.push(update)
    this.#flushAfter(LATE_MS)
  }

  #flushAfter(ms: number): void {
    if (!this.#closed) this.#timer ??= setTimeout(() => void this.#noted().then(() => this.flush()), ms)
  }

  /** Begun at once, not after the write before: the window may be closing. */
  #write(updates: Uint8Array[]): void {
    if (this.#failing) return
    const isAnew = this.#isAnew
    this.#isAnew = false
    const written = this.#add(updates, isAnew).catch(this.#fail)
    this.#last = Promise.all([this.#last, written]).then(() => !this.#failing)
  }

  async #mend(): Promise<boolean> {
    if (!this.#failing) return true
    try {
      // The browser closes every connection to a database that met a full disk.
      const local = this.#local
      local.db?.close()
      local.db = await openCopy(local.name)
      local._db = Promise.resolve(local.db)
      this.#waiting = []
      await this.#add([Y.encodeStateAsUpdate(this.#ydoc)])
      // What was typed meanwhile.
      while (this.#waiting.length) await this.#add(this.#waiting.splice(0))
      this.#failing = false
      this.#onFailing(false)
    } catch (error) {
      this.#fail(error)
    }
    return !this.#failing
  }

  #fail = (error: unknown): void => {
    if (!this.#failing) report(error)
    this.#failing = true
    this.#onFailing(true)
    this.#flushAfter(RETRY_MS)
  }

  /** All of them or none. */
  async #add(updates: Uint8Array[], isAnew = false): Promise<void> {
    const records = recordsOf(updates)
    const db = this.#local.db ?? (await this.#local._db)
    const transaction = writing(db, [UPDATES, CUSTOM])
    const store = transaction.objectStore(UPDATES)
    if (isAnew) {
      store.delete(IDBKeyRange.upperBound(this.#local._dbref, true))
      for (const key of this.#written.splice(0)) store.delete(key)
      this.#local._dbsize = 0
      this.#sinceCompacted = { updates: 0, bytes: 0 }
    }
    for (const record of records) {
      const request = store.add(record)
      request.addEventListener('success', () => this.#written.push(request.result))
    }
    if (this.#whole) transaction.objectStore(CUSTOM).put(1, WHOLE)
    await finished(transaction)
    this.#compactIfDue(records)
  }

  #compactIfDue(written: Uint8Array[]): void {
    const since = this.#sinceCompacted
    since.updates += written.length
    for (const { length } of written) since.bytes += length
    const entries = [...this.#ydoc.store.clients.values()].reduce((sum, structs) => sum + structs.length, 0)
    const most = PREFERRED_TRIM_SIZE * Math.max(1, entries / SMALL_DOCUMENT)
    const isDue = this.#local._dbsize + since.updates >= most || since.bytes >= COMPACT_BYTES
    if (!isDue || this.#closed) return
    this.#sinceCompacted = { updates: 0, bytes: 0 }
    this.#local._dbsize = 0
    compactor
      .ask({ database: this.#local.name, store: UPDATES })
      .then(fault => fault && report(fault), report)
  }
}

/** Makes the copy of a new document, of which this is all. The page does not wait until a long one is read. */
export async function makeLocalCopy(userId: string, docId: string, state: Uint8Array): Promise<void> {
  const db = await openCopy(localDbName(userId, docId))
  try {
    const transaction = writing(db, [UPDATES, CUSTOM])
    transaction.objectStore(UPDATES).add(state)
    transaction.objectStore(CUSTOM).put(1, WHOLE)
    await finished(transaction)
  } finally {
    db.close()
  }
}

/** Puts a state into the copy of a document that no window shows. */
export async function addToLocalCopy(userId: string, docId: string, state: Uint8Array): Promise<void> {
  const ydoc = new Y.Doc()
  const writer = new LocalWriter(localDbName(userId, docId), ydoc, () => undefined)
  try {
    await writer.read()
    Y.applyUpdate(ydoc, state)
    if (!(await writer.flush())) throw new Error('there is no room for the copy')
  } finally {
    await writer.close()
    ydoc.destroy()
  }
}
