// The page's own database: older versions of a file, and unsaved work that a crash must not take.

import { connection, settled, writing } from '../../lib/database'
import type { Edits, PdfSnap } from '../model/edits'

/** The file that the work is on, and its time when it was read or written; a new one has only a name. */
export interface KeptFile {
  name: string
  path?: string
  modified?: number
}

export interface LostWork extends KeptFile {
  id: string
  data: Blob
  edits: Edits
  covered: readonly number[]
  /** The page was loaded anew: it takes this up again. */
  comesBack?: { isSaved: boolean }
}

interface WorkRecord extends Omit<LostWork, 'data'> {
  bytes: string // the key of the version that the edits apply to
  time: number
}

const DATABASE = 'pagora'
/**
 * In local storage, the time at which work was saved or given up: a page that goes has no time to clear its database.
 * Later work outdates it. Removing it would not do, for local storage reaches the disk only seconds later.
 */
const DONE = 'pagora.done.'
/** In the window's own storage: the work that its next page takes up. */
const HANDED_OVER = 'pagora.handedOver'
/** A window that has not come back by then is gone. */
const RELOADED_MS = 60_000

const openDatabase = connection(DATABASE, db => {
  db.createObjectStore('work', { keyPath: 'id' })
  db.createObjectStore('bytes')
})

async function store(name: 'work' | 'bytes', mode: 'readonly' | 'readwrite' = 'readwrite') {
  const db = await openDatabase()
  return (mode === 'readwrite' ? writing(db, name) : db.transaction(name)).objectStore(name)
}

/** Earlier versions kept the raised letters of a line alone. */
const withParts = (edits: Edits): Edits =>
  new Map(
    [...edits].map(([key, edit]) => [key, 'raised' in edit ? { ...edit, parts: edit.raised } : edit]),
  ) as Edits

/** All versions of one file's bytes. */
const versionsOf = (id: string) => IDBKeyRange.bound(`${id}/`, `${id}/\uffff`)

/** Held while a window works on the file. */
const lockName = (id: string) => `pagora.work.${id}`

function markDone(id: string, isDone: boolean): void {
  try {
    if (isDone) localStorage.setItem(`${DONE}${id}`, String(Date.now()))
    else localStorage.removeItem(`${DONE}${id}`)
  } catch (error) {
    console.warn('[storage]', error)
  }
}

async function remove(id: string): Promise<void> {
  await settled((await store('work')).delete(id))
  await settled((await store('bytes')).delete(versionsOf(id)))
  markDone(id, false)
}

/** What one window keeps of one file. */
export class KeptWork {
  private readonly stored = new Map<Blob, string>()
  private release: () => void = () => undefined
  private writing: Promise<void> = Promise.resolve()
  private isOver = false
  private isDone = false // also for a write that is still on its way
  private next: LostWork['comesBack']
  /** The next page of this window goes on with the work. */
  isHandedOver = false

  constructor(readonly id: string) {}

  /** Until `end`: others leave the work alone. For a screen that stands; one that is only begun never ends. */
  hold(): void {
    void navigator.locks?.request(
      lockName(this.id),
      () =>
        new Promise<void>(resolve => {
          this.release = resolve
          if (this.isOver) resolve()
        }),
    )
  }

  /** The same bytes on the disk, out of memory; the given ones where there is no room. */
  async keepBytes(data: Blob): Promise<Blob> {
    const known = this.stored.get(data)
    if (known) return data
    const key = `${this.id}/${crypto.randomUUID()}`
    try {
      await settled((await store('bytes')).put(data, key))
      const kept = (await settled((await store('bytes', 'readonly')).get(key))) as Blob
      this.stored.set(kept, key)
      return kept
    } catch (error) {
      console.warn('[pdf] the file stays in memory:', error)
      return data
    }
  }

  /** Writes come one after the other, so that the last one stands. */
  keep({ name, path, modified }: KeptFile, { data, edits, covered }: PdfSnap): Promise<void> {
    if (this.isOver) return this.writing
    this.isDone = false
    const write = async () => {
      if (this.isOver) return
      const kept = this.stored.has(data) ? data : await this.keepBytes(data)
      const bytes = this.stored.get(kept)
      if (!bytes || this.isOver) return
      this.stored.set(data, bytes)
      const record: WorkRecord = {
        id: this.id,
        name,
        path,
        modified,
        edits,
        covered,
        bytes,
        time: Date.now(),
        comesBack: this.next,
      }
      if (this.isDone) return
      await settled((await store('work')).put(record))
      if (this.isDone) markDone(this.id, true)
      this.isHandedOver = !!this.next
    }
    this.writing = this.writing
      .then(write)
      .catch(error => console.warn('[pdf] unsaved work is not kept:', error))
    return this.writing
  }

  /** Before the page is loaded anew. */
  async handOver(file: KeptFile, snap: PdfSnap, isSaved: boolean): Promise<void> {
    this.next = { isSaved }
    await this.keep(file, snap)
    if (this.isHandedOver) sessionStorage.setItem(HANDED_OVER, this.id)
  }

  /** Nothing is unsaved any more, or someone gave it up. */
  forget(): void {
    this.isDone = true
    markDone(this.id, true)
  }

  /** The window leaves the file. Work that is not done can be taken up again. */
  end(isDone: boolean): void {
    const leave = () => {
      this.isOver = true
      this.release()
    }
    if (!isDone) {
      void this.writing.then(leave)
      return
    }
    leave()
    if (this.isHandedOver) return
    this.forget()
    remove(this.id).catch(error => console.warn('[pdf]', error))
  }
}

const isGivenUp = ({ id, time }: WorkRecord) => Number(localStorage.getItem(`${DONE}${id}`)) >= time

async function readWork({ bytes, time: _time, ...work }: WorkRecord): Promise<LostWork | null> {
  const data: Blob | undefined = await settled((await store('bytes', 'readonly')).get(bytes))
  return data ? { ...work, data, edits: withParts(work.edits) } : null
}

/** What was unsaved in a screen that failed. */
export async function workLeftUnder(id: string): Promise<LostWork | null> {
  await navigator.locks?.request(lockName(id), () => undefined) // it is held until the last write ends
  const record: WorkRecord | undefined = await settled((await store('work', 'readonly')).get(id))
  return record && !isGivenUp(record) ? readWork(record) : null
}

/** Unsaved work that no window holds, of any file or on the given one as it still is; what was given up is cleared away. */
export async function findLostWork(on?: Omit<KeptFile, 'name'>): Promise<LostWork | null> {
  if (!navigator.locks) return null
  const { held = [] } = await navigator.locks.query()
  const isHeld = (id: string) => held.some(lock => lock.name === lockName(id))
  const records: WorkRecord[] = await settled((await store('work', 'readonly')).getAll())
  const isAwaited = ({ comesBack, time }: WorkRecord) => comesBack && Date.now() - time < RELOADED_MS
  const free = records
    .filter(record => !isHeld(record.id) && !isAwaited(record))
    .sort((a, b) => b.time - a.time)
  let found: LostWork | null = null
  for (const record of free) {
    if (isGivenUp(record)) await remove(record.id)
    else if (!on || (record.path === on.path && record.modified === on.modified))
      found ??= await readWork({ ...record, comesBack: undefined })
  }
  await removeLoose(isHeld)
  return found
}

/** What this window showed before it was loaded anew. */
export async function takeHandedOver(): Promise<LostWork | null> {
  const id = sessionStorage.getItem(HANDED_OVER)
  if (!id) return null
  sessionStorage.removeItem(HANDED_OVER)
  const record: WorkRecord | undefined = await settled((await store('work', 'readonly')).get(id))
  return record ? readWork(record) : null
}

/** Versions of files whose window went without leaving any work. */
async function removeLoose(isHeld: (id: string) => boolean): Promise<void> {
  const known = new Set(await settled((await store('work', 'readonly')).getAllKeys()))
  const keys = (await settled((await store('bytes', 'readonly')).getAllKeys())) as string[]
  for (const id of new Set(keys.map(key => key.split('/')[0]!)))
    if (!known.has(id) && !isHeld(id)) await settled((await store('bytes')).delete(versionsOf(id)))
}
