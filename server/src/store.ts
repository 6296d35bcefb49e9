// Store thread: the only one that writes the database. It can be busy with a large document: nobody waits for it who
// relays what others type, or opens a document.

import { randomUUID } from 'node:crypto'
import type { MessagePort } from 'node:worker_threads'
import type { AccountUser } from '../../src/common/session'
import { createAuth, type Fields } from './auth'
import { type Calls, connect } from './calls'
import { type OwnedDocRow, openDb, ROW_BYTES, type ServerDb } from './db'
import { FEEDBACK_PER_HOUR } from './feedback'
import { HttpError } from './httpError'

export interface StoreStart {
  path: string
  accountBytes?: number
  rooms: MessagePort
  documents: MessagePort
}

const HOUR_MS = 3_600_000
export const UNTITLED = 'مستند بدون عنوان'
const LONGEST_TITLE = 200
/** A full account is counted anew after this time. */
const RECOUNT_MS = 10_000
/** No new document takes so much room before someone has written in it. */
const BLANK_BYTES = 400
const full = () => Object.assign(new Error('the account is full'), { code: 'full' })

const sizeOf = (parts: readonly Uint8Array[]) => parts.reduce((sum, { length }) => sum + length, 0)

function cleanTitle(value: unknown): string {
  const title = value === undefined || value === null ? '' : String(value)
  return title.trim().slice(0, LONGEST_TITLE) || UNTITLED
}

export interface NewFeedback {
  kind: string
  topic: string | null
  text: string
  diagnostics: string | null
  screenshot: Uint8Array | null
  screenshotType: string | null
}

export type StoreSide = ReturnType<typeof storeCalls>
export type Store = Calls<StoreSide>

/** `accountBytes`: the most that the documents and versions of one account may take; none by default. */
export function storeCalls(db: ServerDb, accountBytes = Number.POSITIVE_INFINITY) {
  const { q, raw } = db
  const auth = createAuth(db)
  const opening = randomUUID()
  const rooms = new Map<string, { used: number; counted: number }>()
  /** By document: when its last version was added, which may be dated earlier. */
  const versionAdded = new Map<string, number>()

  /**
   * Whether the account can take so much more. Where it is full, what it deleted makes way, then its oldest automatic
   * versions: nobody has asked for them, and they would keep their own document from being saved.
   */
  function accountHasRoom(owner: string, bytes: number): boolean {
    if (accountBytes === Number.POSITIVE_INFINITY) return true
    const count = () => {
      const room = { used: q.accountBytes.get(owner)?.bytes ?? 0, counted: Date.now() }
      rooms.set(owner, room)
      return room
    }
    let room = rooms.get(owner) ?? count()
    const missing = () => (bytes > 0 ? room.used + bytes - accountBytes : 0)
    // Versions that gave way to newer ones still count in the running sum.
    if (missing() > 0 && Date.now() - room.counted > RECOUNT_MS) room = count()
    if (missing() > 0) {
      const deleted = [q.emptyDeleted, q.dropDeletedVersions, q.dropDeletedTails]
      if (deleted.filter(query => query.run(owner).changes > 0).length) room = count()
    }
    if (missing() > 0 && q.thinVersions.run(owner, missing()).changes > 0) room = count()
    if (missing() > 0) return false
    room.used += bytes
    return true
  }

  function hasRoom(docId: string, bytes: number): boolean {
    const owner = q.doc.get(docId)?.owner_id
    return !owner || accountHasRoom(owner, bytes)
  }

  function addVersion(docId: string, state: Uint8Array, label: string | null, at = Date.now()): boolean {
    if (!hasRoom(docId, state.length)) return false
    q.insertVersion.run(docId, state, label, at)
    versionAdded.set(docId, Date.now())
    q.pruneVersions.run(docId, docId)
    return true
  }

  /** Adds a version of a state that the document is about to lose. */
  function keepState(docId: string, state: Uint8Array, at?: number): void {
    const newest = q.lastVersion.get(docId)
    if (newest && q.version.get(docId, newest.id)?.state.equals(state)) return
    if (!addVersion(docId, state, null, at)) console.error('[store] no room for a version of', docId)
  }

  return {
    /**
     * A newest version of at least this age gets a new one after it. The first waits for as long while the document is
     * blank. `waiting`: updates that the state has no place for yet. `leftAt`: when the stored state was left, which is
     * then kept as a version of that time. Answers whether a version has the new state.
     */
    saveState(
      docId: string,
      state: Uint8Array,
      versionIntervalMs: number,
      waiting: Uint8Array[],
      leftAt?: number,
    ): boolean {
      const left = leftAt === undefined ? null : q.docState.get(docId)?.state
      if (left && left.length >= BLANK_BYTES) keepState(docId, left, leftAt)
      const before = q.docBytes.get(docId)?.bytes ?? 0
      if (!hasRoom(docId, sizeOf([state, ...waiting]) - before)) throw full()
      raw.transaction(() => {
        q.saveState.run(state, Date.now(), docId)
        q.deleteTails.run(docId)
        for (const update of waiting) q.insertTail.run(docId, update)
        q.countSave.run(opening)
      })()
      const newest = q.lastVersion.get(docId)
      const isFilled = !newest && state.length >= BLANK_BYTES
      const since = versionAdded.get(docId) ?? (newest ?? q.doc.get(docId))?.created_at ?? 0
      // Either way: the clock may have been wrong.
      const isDue = isFilled || Math.abs(Date.now() - since) >= versionIntervalMs
      return isDue && addVersion(docId, state, null)
    },
    saveChanges(docId: string, changes: Uint8Array[]): void {
      if (!hasRoom(docId, sizeOf(changes))) throw full()
      raw.transaction(() => {
        for (const change of changes) q.insertTail.run(docId, change)
        q.countSave.run(opening)
      })()
    },
    /** Content that cannot be read is kept apart, and the document goes on from what is still sound of it. */
    replaceDamaged(docId: string, state: Uint8Array | null, changes: Uint8Array[]): void {
      raw.transaction(() => {
        q.keepDamaged.run(Date.now(), docId, docId)
        q.setState.run(state, docId)
        q.deleteTails.run(docId)
        for (const change of changes) q.insertTail.run(docId, change)
      })()
    },
    keepState,
    /** False when the document has no state yet, or its account no room. The same state is not stored twice. */
    recordVersion(docId: string, label: string | null): boolean {
      const state = q.docState.get(docId)?.state
      if (!state) return false
      const newest = q.lastVersion.get(docId)
      const isSame = newest && q.version.get(docId, newest.id)?.state.equals(state)
      if (!isSame || (newest.label && label && label !== newest.label)) return addVersion(docId, state, label)
      if (label) q.nameVersion.run(label, newest.id)
      return true
    },

    register: (fields: Fields) => auth.register(fields),
    login: (fields: Fields) => auth.login(fields),
    localSession: (id?: string) => auth.localSession(id),
    logout: (token: string) => auth.logout(token),

    /** The document, made for the user when nobody has the id; null when it is another account's. */
    claimDoc(
      user: AccountUser,
      docId: string,
      title: unknown,
    ): { doc: OwnedDocRow; created: boolean } | null {
      const existing = q.doc.get(docId)
      if (existing) return existing.owner_id === user.id ? { doc: existing, created: false } : null
      if (!accountHasRoom(user.id, ROW_BYTES)) throw new HttpError(507, 'full')
      const now = Date.now()
      q.insertDoc.run(docId, user.id, cleanTitle(title), now, now)
      q.countSave.run(opening)
      return { doc: q.doc.get(docId)!, created: true }
    },
    renameDoc(docId: string, title: unknown): OwnedDocRow {
      q.renameDoc.run(cleanTitle(title), Date.now(), docId)
      return q.doc.get(docId)!
    },
    deleteDoc(docId: string): void {
      const now = Date.now()
      q.softDeleteDoc.run(now, now, docId)
    },
    refuseDoc(docId: string): void {
      q.refuse.run(docId, Date.now())
    },
    versionState(docId: string, versionId: number): Uint8Array | null {
      const version = q.version.get(docId, versionId)
      return version ? new Uint8Array(version.state) : null
    },
    addFeedback(userId: string, item: NewFeedback): number {
      const { kind, topic, text, diagnostics, screenshot, screenshotType } = item
      const sent = q.recentFeedbackCount.get(userId, Date.now() - HOUR_MS)!.n
      if (sent >= FEEDBACK_PER_HOUR) throw new HttpError(429, 'too_many')
      const bytes = ROW_BYTES + text.length + (diagnostics?.length ?? 0) + (screenshot?.length ?? 0)
      if (!accountHasRoom(userId, bytes)) throw new HttpError(507, 'full')
      const added = q.insertFeedback.run(
        userId,
        kind,
        topic,
        text,
        diagnostics,
        screenshot,
        screenshotType,
        Date.now(),
      )
      return Number(added.lastInsertRowid)
    },

    ready: () => true,
    closeStore: () => db.close(),
  }
}

export function startStore({ path, accountBytes, rooms, documents }: StoreStart): void {
  const handlers: Record<string, (...args: any[]) => unknown> = {}
  for (const port of [rooms, documents]) connect(port, handlers)
  try {
    Object.assign(handlers, storeCalls(openDb(path), accountBytes))
  } catch (error) {
    // Whoever starts the server asks first whether it is ready, and is told why not.
    handlers.ready = () => {
      throw error
    }
  }
}
