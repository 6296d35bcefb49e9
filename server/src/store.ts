// Store thread: the only one that writes the database. It can be busy with a large document: nobody waits for it who
// relays what others type, or opens a document.

import type { MessagePort } from 'node:worker_threads'
import type { AccountUser } from '../../src/common/session'
import { createAuth, type Fields } from './auth'
import { type Calls, connect } from './calls'
import { type OwnedDocRow, openDb, type ServerDb } from './db'

export interface StoreStart {
  path: string
  rooms: MessagePort
  documents: MessagePort
}

export const UNTITLED = 'مستند بدون عنوان'
const LONGEST_TITLE = 200
/** No new document takes so much room before someone has written in it. */
const BLANK_BYTES = 400

export function cleanTitle(value: unknown): string {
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

export function storeCalls(db: ServerDb) {
  const { q, raw } = db
  const auth = createAuth(db)

  function addVersion(docId: string, state: Uint8Array, label: string | null): void {
    q.insertVersion.run(docId, state, label, Date.now())
    q.pruneVersions.run(docId, docId)
  }

  return {
    /**
     * A newest version of at least this age gets a new one after it. The first waits for as long while the document is
     * blank. `waiting`: updates that the state has no place for yet.
     */
    saveState(docId: string, state: Uint8Array, versionIntervalMs: number, waiting: Uint8Array[]): void {
      raw.transaction(() => {
        q.saveState.run(state, Date.now(), docId)
        q.deleteTails.run(docId)
        for (const update of waiting) q.insertTail.run(docId, update)
      })()
      const newest = q.lastVersion.get(docId)
      const isFilled = !newest && state.length >= BLANK_BYTES
      const since = (newest ?? q.doc.get(docId))?.created_at ?? 0
      if (isFilled || Date.now() - since >= versionIntervalMs) addVersion(docId, state, null)
    },
    saveChanges(docId: string, changes: Uint8Array[]): void {
      raw.transaction(() => {
        for (const change of changes) q.insertTail.run(docId, change)
      })()
    },
    /** False when the document has no state yet. */
    recordVersion(docId: string, label: string | null): boolean {
      const state = q.docState.get(docId)?.state
      if (state) addVersion(docId, state, label)
      return !!state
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
      const now = Date.now()
      q.insertDoc.run(docId, user.id, cleanTitle(title), now, now)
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
    versionState(docId: string, versionId: number): Uint8Array | null {
      const version = q.version.get(docId, versionId)
      return version ? new Uint8Array(version.state) : null
    },
    addFeedback(userId: string, item: NewFeedback): number {
      const { kind, topic, text, diagnostics, screenshot, screenshotType } = item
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

export function startStore({ path, rooms, documents }: StoreStart): void {
  const handlers: Record<string, (...args: any[]) => unknown> = {}
  for (const port of [rooms, documents]) connect(port, handlers)
  try {
    Object.assign(handlers, storeCalls(openDb(path)))
  } catch (error) {
    // Whoever starts the server asks first whether it is ready, and is told why not.
    handlers.ready = () => {
      throw error
    }
  }
}
