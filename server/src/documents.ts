// Documents: the server's copies of the documents that are open somewhere. They take every update and are written whole.

import * as Y from 'yjs'
import { frame, MSG, PIECE_BYTES, splitUpdate } from '../../src/common/sync'
import type { ServerDb } from './db'

export interface SaveOptions {
  saveDelayMs?: number // from the first unsaved change to the save
  versionIntervalMs?: number // the age of the newest version from which a save records another
}

interface OpenDoc {
  id: string
  ydoc: Y.Doc
  wanted: boolean // a device has it open
  dirty: boolean // its state in the database lacks something
  failing: boolean // the last save failed
  timer: NodeJS.Timeout | undefined
  /** For a large document: not to be written whole before this time. Its changes alone are kept meanwhile. */
  restUntil: number
  changes: Uint8Array[]
  changesTimer: NodeJS.Timeout | undefined
}

const SAVE_DELAY_MS = 500
const VERSION_INTERVAL_MS = 600_000
const RETRY_MS = 2000
const LARGE_BYTES = 1024 * 1024
const FIRST_REST_MS = 30_000
/** A large document that is edited without a pause is being written for at most a twentieth of the time. */
const REST_PER_SAVE = 20

export type Documents = ReturnType<typeof createDocuments>

/** `onFailing` hears when the saves of a document begin to fail, and when one succeeds again. */
export function createDocuments(
  { q, raw }: ServerDb,
  { saveDelayMs = SAVE_DELAY_MS, versionIntervalMs = VERSION_INTERVAL_MS }: SaveOptions,
  onFailing: (docId: string, failing: boolean) => void,
) {
  const open = new Map<string, OpenDoc>()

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
    try {
      q.insertTail.run(doc.id, Y.mergeUpdates(doc.changes))
      doc.changes = []
    } catch (error) {
      console.error('[store]', doc.id, error)
      save(doc) // fails too, or has everything
    }
  }

  function recordVersion(docId: string, state: Uint8Array, label: string | null): void {
    q.insertVersion.run(docId, state, label, Date.now())
    q.pruneVersions.run(docId, docId)
  }

  function write(doc: OpenDoc): void {
    const start = Date.now()
    const state = Y.encodeStateAsUpdate(doc.ydoc)
    raw.transaction(() => {
      q.saveState.run(state, Date.now(), doc.id)
      q.deleteTails.run(doc.id)
    })()
    doc.changes = []
    const newest = q.lastVersion.get(doc.id)
    if (!newest || Date.now() - newest.created_at >= versionIntervalMs) recordVersion(doc.id, state, null)
    const end = Date.now()
    doc.restUntil = state.length > LARGE_BYTES ? end + (end - start) * REST_PER_SAVE : 0
  }

  /** False when the disk refuses: the document then stays due, and open until it has been written. */
  function save(doc: OpenDoc): boolean {
    clearTimeout(doc.timer)
    doc.timer = undefined
    if (doc.dirty) {
      const failedBefore = doc.failing
      try {
        write(doc)
        doc.dirty = false
        doc.failing = false
      } catch (error) {
        console.error('[store]', doc.id, error)
        doc.failing = true
        schedule(doc)
      }
      if (doc.failing !== failedBefore) onFailing(doc.id, doc.failing)
    }
    if (!doc.dirty && !doc.wanted) {
      clearTimeout(doc.changesTimer)
      open.delete(doc.id)
      doc.ydoc.destroy()
    }
    return !doc.dirty
  }

  function live(docId: string): OpenDoc {
    const doc = open.get(docId)
    if (!doc) throw new Error(`${docId} is not open`)
    return doc
  }

  /** False when the stored state cannot be read. */
  function openDoc(docId: string): boolean {
    const doc = open.get(docId)
    if (doc) {
      doc.wanted = true
      return true
    }
    const ydoc = new Y.Doc()
    const state = q.docState.get(docId)?.state
    const tails = q.tails.all(docId)
    try {
      if (state) Y.applyUpdate(ydoc, new Uint8Array(state))
      for (const { changes } of tails) Y.applyUpdate(ydoc, new Uint8Array(changes))
    } catch (error) {
      console.error('[store] unreadable document', docId, error)
      ydoc.destroy()
      return false
    }
    const loaded: OpenDoc = {
      id: docId,
      ydoc,
      wanted: true,
      dirty: tails.length > 0,
      failing: false,
      timer: undefined,
      restUntil: state && state.length > LARGE_BYTES ? Date.now() + FIRST_REST_MS : 0,
      changes: [],
      changesTimer: undefined,
    }
    if (loaded.dirty) schedule(loaded)
    ydoc.on('update', (change: Uint8Array) => changed(loaded, change))
    open.set(docId, loaded)
    return true
  }

  /** The last device has left: the document is written, and forgotten once that has worked. */
  function closeDoc(docId: string): void {
    const doc = open.get(docId)
    if (!doc) return
    doc.wanted = false
    save(doc)
  }

  return {
    openDoc,
    closeDoc,

    update(docId: string, bytes: Uint8Array): void {
      const doc = live(docId)
      const { store } = doc.ydoc
      const { pendingStructs, pendingDs } = store
      Y.applyUpdate(doc.ydoc, bytes)
      // Parts that wait for others change nothing yet, but they must be kept as well.
      if (store.pendingStructs !== pendingStructs || store.pendingDs !== pendingDs) changed(doc, bytes)
    },

    /** The frames that answer a sync step: what the other side lacks, then what this side has. */
    answerSync(docId: string, stateVector: Uint8Array): Uint8Array[] {
      const { ydoc } = live(docId)
      const missing = Y.encodeStateAsUpdate(ydoc, stateVector) as Uint8Array<ArrayBuffer>
      const frames: Uint8Array[] = []
      for (const piece of splitUpdate(missing, PIECE_BYTES)) frames.push(frame(MSG.UPDATE, docId, piece))
      frames.push(frame(MSG.SYNC_STEP1, docId, Y.encodeStateVector(ydoc)))
      return frames
    },

    /** False when the document has never been saved. */
    saveVersion(docId: string, label: string | null): boolean {
      // After a crash, what was typed last may still stand beside the state.
      if (!open.has(docId) && q.tails.get(docId) && openDoc(docId)) closeDoc(docId)
      const doc = open.get(docId)
      if (doc && !save(doc)) throw new Error(`${docId} could not be saved`)
      const state = q.docState.get(docId)?.state
      if (!state) return false
      recordVersion(docId, state, label)
      return true
    },

    flushAll(): void {
      for (const doc of [...open.values()]) save(doc)
    },
  }
}
