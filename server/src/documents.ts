// Documents thread: the server's copies of the documents that are open somewhere. They take every update, answer every
// device that joins, and are sent whole to the store.

import type { MessagePort } from 'node:worker_threads'
import * as Y from 'yjs'
import { type Failure, frame, MSG, PIECE_BYTES, splitUpdate } from '../../src/common/sync'
import { BusyMark, explainedByBytes, explainedByParts } from './busyMark'
import { connect } from './calls'
import { openReader, type ServerDb } from './db'
import { askForRebuilding, isUnreadable } from './rebuilding'
import { Replica } from './replica'
import type { RoomsSide } from './rooms'
import type { StoreSide } from './store'
import type { WholeState } from './wholeState'

export interface SaveOptions {
  saveDelayMs?: number // from the first unsaved change to the save
  versionIntervalMs?: number // the age of the newest version from which a save records another
}

interface OpenDoc {
  id: string
  replica: Replica
  parts: number // as they were last counted
  wanted: boolean // a device has it open
  dirty: boolean // its state in the database lacks something
  leftAt: number | undefined // when the stored state was left; missing once this sitting has written
  failing: false | Failure // why the last save failed
  timer: NodeJS.Timeout | undefined
  /** The end of the last save: true when it worked. The next one waits for it. */
  saved: Promise<boolean>
  /** For a large document: not to be written whole before this time. Its changes alone are kept meanwhile. */
  restUntil: number
  changes: Uint8Array[]
  changesTimer: NodeJS.Timeout | undefined
  /** A state has been taken, and is not with the store yet. */
  isEncoding: boolean
}

const SAVE_DELAY_MS = 500
const VERSION_INTERVAL_MS = 600_000
/** Whoever comes back sooner, as after a broken line, goes on with the same sitting. */
const BREAK_MS = 120_000
const RETRY_MS = 2000
const AFTER_ENCODING_MS = 20
const LARGE_BYTES = 1024 * 1024
const FIRST_REST_MS = 30_000
/** A large document that is edited without a pause is being written for at most a twentieth of the time. */
const REST_PER_SAVE = 20

const DAY_MS = 86_400_000
/** Whoever has had so many refused within a day opens no other one. */
const MOST_REFUSED = 3

/** It held the server for too long once, and would do so at every opening; so might the next one of its owner. */
function isRefused(q: ServerDb['q'], docId: string): boolean {
  if (q.refused.get(docId)) return true
  return (q.recentlyRefused.get(docId, Date.now() - DAY_MS)?.n ?? 0) >= MOST_REFUSED
}

/** What the documents need of the store thread. */
export type Writer = Pick<
  ReturnType<typeof connect<StoreSide>>,
  'saveState' | 'saveChanges' | 'recordVersion' | 'keepState' | 'replaceDamaged'
>
export type DocumentsSide = ReturnType<typeof createDocuments> & { close(): Promise<void> }
export type Documents = ReturnType<typeof connect<DocumentsSide>>

export interface DocumentsNeeds {
  reader: () => ServerDb
  writer: Writer
  options: SaveOptions
  /** Hears when the saves of a document begin to fail, and when one succeeds again. */
  onFailing?: (docId: string, failing: false | Failure) => void
  /** The database has pages that cannot be read. */
  onUnreadable?: () => void
  busy?: BusyMark
}

export function createDocuments({
  reader,
  writer,
  options: { saveDelayMs = SAVE_DELAY_MS, versionIntervalMs = VERSION_INTERVAL_MS },
  onFailing = () => undefined,
  onUnreadable = () => undefined,
  busy = new BusyMark(),
}: DocumentsNeeds) {
  const open = new Map<string, OpenDoc>()
  /** When they were last written. The list has that too, but a new name changes it. */
  const savedAt = new Map<string, number>()

  function schedule(doc: OpenDoc): void {
    const rest = doc.restUntil - Date.now()
    const delay = doc.failing ? RETRY_MS : Math.max(saveDelayMs, rest)
    doc.timer ??= setTimeout(save, delay, doc)
    if (rest > saveDelayMs) doc.changesTimer ??= setTimeout(saveChanges, saveDelayMs, doc)
  }

  function changed(doc: OpenDoc, change: Uint8Array): void {
    doc.dirty = true
    if (doc.restUntil) doc.changes.push(change)
    schedule(doc)
  }

  function saveChanges(doc: OpenDoc): void {
    doc.changesTimer = undefined
    if (!doc.changes.length) return
    // Later changes must not overtake a state: storing it clears away all that were kept before.
    if (doc.isEncoding) {
      doc.changesTimer = setTimeout(saveChanges, AFTER_ENCODING_MS, doc)
      return
    }
    const changes = doc.changes.splice(0).map(change => change.slice()) // the other thread keeps what it is sent
    writer.saveChanges(doc.id, changes).catch(error => {
      console.error('[documents]', doc.id, error)
      void save(doc) // fails too, or has everything
    })
  }

  /** Answers false when the disk refuses: the document then stays due, and open until it has been written. */
  function save(doc: OpenDoc): Promise<boolean> {
    clearTimeout(doc.timer)
    doc.timer = undefined
    doc.saved = doc.saved.then(() => write(doc))
    return doc.saved
  }

  async function write(doc: OpenDoc): Promise<boolean> {
    if (doc.dirty) await writeState(doc)
    if (!doc.dirty && !doc.wanted && open.get(doc.id) === doc) {
      clearTimeout(doc.timer)
      clearTimeout(doc.changesTimer)
      open.delete(doc.id)
      doc.replica.destroy()
    }
    return !doc.failing
  }

  async function writeState(doc: OpenDoc): Promise<void> {
    const { changes, failing } = doc
    const start = Date.now()
    doc.dirty = false
    doc.changes = []
    try {
      const { state, waiting, onStored } = during(doc, () => doc.replica.snapshot())
      const isLarge = state.leastSize > LARGE_BYTES
      doc.restUntil = isLarge ? start + FIRST_REST_MS : 0
      doc.isEncoding = true
      const bytes = await state.encode().finally(() => {
        doc.isEncoding = false
      })
      onStored(await writer.saveState(doc.id, bytes, versionIntervalMs, waiting, doc.leftAt))
      doc.leftAt = undefined
      doc.failing = false
      const end = Date.now()
      savedAt.set(doc.id, end)
      if (isLarge) doc.restUntil = end + (end - start) * REST_PER_SAVE
    } catch (error) {
      console.error('[documents]', doc.id, error)
      doc.dirty = true
      doc.failing = (error as { code?: unknown }).code === 'full' ? 'full' : 'disk'
      doc.changes = [...changes, ...doc.changes]
      schedule(doc)
    }
    if (doc.failing !== failing) onFailing(doc.id, doc.failing)
  }

  /** Before the next save, so that the versions follow each other as the document did. */
  function keepBefore(doc: OpenDoc, before: WholeState): void {
    const keep = async () => writer.keepState(doc.id, await before.encode())
    const { saved } = doc
    doc.saved = saved
      .then(keep)
      .catch(error => console.error('[documents]', doc.id, error))
      .then(() => saved)
  }

  function live(docId: string): OpenDoc {
    const doc = open.get(docId)
    if (!doc) throw new Error(`${docId} is not open`)
    return doc
  }

  /** An update that did not fit leaves the document to be built anew, which is done here. */
  function count(doc: OpenDoc): void {
    doc.parts = busy.during(doc.id, explainedByParts(doc.parts), () => doc.replica.parts)
  }

  /** Work that goes through the document once. */
  const during = <T>(doc: OpenDoc, work: () => T): T => {
    count(doc)
    return busy.during(doc.id, explainedByParts(doc.parts), work)
  }

  /** What a stored state is made of. Reading takes no longer than its bytes explain; putting it together may. */
  function partsOf(docId: string, state: Uint8Array | null): number {
    if (!busy.isWatched || !state || state.length < LARGE_BYTES) return 0
    return busy.during(docId, explainedByBytes(state.length), () => Y.decodeUpdate(state).structs.length)
  }

  /** Throws when something of the stored content cannot be read. */
  function readStored(docId: string): Replica {
    const { q } = reader()
    const stored = () => {
      const state = q.docState.get(docId)?.state
      return state ? new Uint8Array(state) : null
    }
    return busy.during(docId, explainedByParts(partsOf(docId, stored())), () => {
      const read = new Replica(stored)
      for (const { changes } of q.tails.all(docId)) read.take(new Uint8Array(changes))
      return read
    })
  }

  /**
   * Whoever has a copy of the document brings what is missing, at the next exchange. For those who have none, it goes on
   * from its newest version that can be read.
   */
  async function mend(docId: string): Promise<void> {
    const { q } = reader()
    const isSound = (state: Uint8Array) => {
      try {
        const explained = explainedByParts(partsOf(docId, state))
        busy.during(docId, explained, () => new Replica(() => state).destroy())
        return true
      } catch {
        return false
      }
    }
    function* candidates(): Generator<Uint8Array> {
      const state = q.docState.get(docId)?.state
      if (state) yield new Uint8Array(state)
      for (const { id } of q.listVersions.all(docId)) yield new Uint8Array(q.version.get(docId, id)!.state)
    }
    let sound: Uint8Array | null = null
    for (const state of candidates()) {
      if (!isSound(state)) continue
      sound = state
      break
    }
    const changes = q.tails.all(docId).map(tail => new Uint8Array(tail.changes))
    await writer.replaceDamaged(docId, sound, changes.filter(isSound))
  }

  /** Answers why not when it cannot be opened. */
  async function openDoc(docId: string): Promise<true | Failure> {
    const doc = open.get(docId)
    if (doc) {
      doc.wanted = true
      if (doc.failing) onFailing(docId, doc.failing) // those who heard of it have left
      return true
    }
    const { q } = reader()
    if (isRefused(q, docId)) return 'refused'
    const size = q.docBytes.get(docId)?.bytes ?? 0
    let replica: Replica
    try {
      replica = readStored(docId)
    } catch (error) {
      console.error('[documents] unreadable', docId, error)
      try {
        await mend(docId)
        if (open.has(docId)) return openDoc(docId) // somebody else was faster
        replica = readStored(docId)
      } catch (failure) {
        console.error('[documents] not to be mended', docId, failure)
        if (isUnreadable(failure)) onUnreadable()
        return 'damaged'
      }
    }
    const hasTails = q.tails.get(docId) !== undefined
    const writtenAt = savedAt.get(docId)
    const isSameSitting = writtenAt !== undefined && Date.now() - writtenAt < BREAK_MS
    const loaded: OpenDoc = {
      id: docId,
      replica,
      parts: 0,
      wanted: true,
      dirty: hasTails,
      leftAt: hasTails || isSameSitting ? undefined : (writtenAt ?? q.doc.get(docId)?.updated_at),
      failing: false,
      timer: undefined,
      saved: Promise.resolve(true),
      restUntil: size > LARGE_BYTES ? Date.now() + FIRST_REST_MS : 0,
      changes: [],
      changesTimer: undefined,
      isEncoding: false,
    }
    open.set(docId, loaded)
    if (hasTails || loaded.leftAt !== undefined) replica.noteVersion()
    if (hasTails) {
      // After a crash, no stored state is how the document was left.
      keepBefore(loaded, during(loaded, () => replica.snapshot()).state)
      schedule(loaded)
    }
    return true
  }

  /** The last device has left: the document is written, and forgotten once that has worked. */
  function closeDoc(docId: string): void {
    const doc = open.get(docId)
    if (!doc) return
    doc.wanted = false
    void save(doc)
  }

  return {
    openDoc,
    closeDoc,

    /**
     * Answers with what to relay: to the other devices, and to all. Null when the update does not fit the document.
     * Throws for bytes that are no update.
     */
    update(docId: string, bytes: Uint8Array): { toOthers: Uint8Array[]; toAll: Uint8Array[] } | null {
      const doc = live(docId)
      count(doc)
      // Before an update that takes most of the document away, it is written down: many times as quick as building it.
      const explained = explainedByBytes(bytes.length) + explainedByParts(doc.parts) / 10
      const taken = busy.during(docId, explained, () => doc.replica.take(bytes))
      if (!taken) return null
      const { changes, freed, isWaiting, before } = taken
      if (before) keepBefore(doc, before)
      // Parts that wait for others change nothing yet, but they must be kept as well.
      if (changes.length || isWaiting) changed(doc, bytes)
      return { toOthers: changes, toAll: freed }
    },

    /** The frames that answer a sync step: what the other side lacks, then what this side has. */
    answerSync(docId: string, stateVector: Uint8Array): Uint8Array[] {
      const doc = live(docId)
      const { replica } = doc
      const missing = during(doc, () => replica.difference(stateVector)) as Uint8Array<ArrayBuffer>
      const frames: Uint8Array[] = []
      for (const piece of splitUpdate(missing, PIECE_BYTES)) frames.push(frame(MSG.UPDATE, docId, piece))
      frames.push(frame(MSG.SYNC_STEP1, docId, replica.stateVector()))
      return frames
    },

    /** Writes the document now; false when the disk refuses. */
    flush: (docId: string): Promise<boolean> => save(live(docId)),

    /** False when the document has never been saved. */
    async saveVersion(docId: string, label: string | null): Promise<boolean> {
      // After a crash, what was typed last may still stand beside the state.
      if (!open.has(docId) && reader().q.tails.get(docId) && (await openDoc(docId)) === true) closeDoc(docId)
      const doc = open.get(docId)
      if (doc && !(await save(doc))) throw new Error(`${docId} could not be saved`)
      return writer.recordVersion(docId, label)
    },

    /** Fails when the disk refuses a document; the others are written all the same. */
    async flushAll(): Promise<void> {
      const refused = (await Promise.all([...open.values()].map(save))).filter(isSaved => !isSaved).length
      if (refused) throw new Error(`${refused} of the open documents could not be saved`)
    },
  }
}

export interface DocumentsStart {
  path: string
  options: SaveOptions
  busy: SharedArrayBuffer
  isWatched: boolean
  rooms: MessagePort
  store: MessagePort
}

export function startDocuments({
  path,
  options,
  busy,
  isWatched,
  rooms: roomsPort,
  store,
}: DocumentsStart): void {
  let reader: ServerDb | undefined
  // The store thread makes the database; nobody asks for a document before it has.
  const openedReader = () => (reader ??= openReader(path))
  const handlers: Record<string, (...args: any[]) => unknown> = {}
  const rooms = connect<RoomsSide>(roomsPort, handlers)
  const report = (docId: string, failing: false | Failure) => {
    rooms.saveFailing(docId, failing).catch(error => console.error('[documents]', error))
  }
  // All threads start again when one breaks off, and the database is rebuilt before that.
  const startAnew = () => {
    if (!askForRebuilding(path)) return
    documents
      .flushAll()
      .catch(() => undefined) // devices bring it again
      .finally(() => {
        throw new Error('the database has pages that cannot be read')
      })
  }
  const documents = createDocuments({
    reader: openedReader,
    writer: connect<StoreSide>(store),
    options,
    onFailing: report,
    onUnreadable: startAnew,
    busy: new BusyMark(busy, isWatched),
  })
  const close = () => documents.flushAll().finally(() => reader?.close())
  Object.assign(handlers, documents, { close })
}
