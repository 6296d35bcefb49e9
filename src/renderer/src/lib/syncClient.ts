// Sync client: which documents the window exchanges with the server, over its one connection.

import type { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { readFrame, type ServerMessage } from '../../../common/sync'
import { type AccountDb, accountDb, noteInDb } from './accountDb'
import { sendClosedDocs } from './closedDocs'
import { holdLocalCopy } from './localCopy'
import { Connection } from './sync/connection'
import { DocumentSync, type SyncHandlers } from './sync/documentSync'

export type { SaveState, SyncHandlers } from './sync/documentSync'

export interface SyncEvents {
  /** The server refuses the session. */
  onUnauthorized: () => void
  /** The account's list of documents may have changed. */
  onDocsChanged: () => void
  /** The connection is up, was lost, or could not be made. */
  onStatus: (online: boolean) => void
  /**
   * A document that no screen shows is about to meet the server's copy, and its app watches the merge. The answer tells
   * whether that took away words of which their writer has to be told.
   */
  onMerging?: (ydoc: Y.Doc) => Promise<() => boolean>
}

/** A closed document waits so long for the server to confirm its last changes, in milliseconds. */
const CONFIRMED_MS = 2000
/** What the server has confirmed is in its database after this time. Then the list tells a number that counts it. */
const COUNTED_MS = 1500
/** While somebody goes on writing, the list is read so often. */
const LIST_MS = 20_000

/** It is also the origin of every change that comes from the server. */
export class SyncClient {
  readonly #connection: Connection
  readonly #events: SyncEvents
  readonly #userId: string
  readonly #db: AccountDb
  readonly #attached = new Map<string, DocumentSync>()
  /** Documents that a screen still shows with its automatic saving switched off. */
  readonly #paused = new Map<string, Y.Doc>()
  /** Those that were closed right after a change, until the server has confirmed it. */
  readonly #unconfirmed = new Map<string, DocumentSync>()
  #listTimer: ReturnType<typeof setTimeout> | undefined
  #countedAt = Number.NEGATIVE_INFINITY
  #stopped = false
  #online: boolean | undefined // not known before the first attempt to connect has ended

  constructor(serverUrl: string, token: string, events: SyncEvents, userId: string) {
    this.#events = events
    this.#userId = userId
    this.#db = accountDb(userId)
    this.#connection = new Connection(`${serverUrl.replace(/^http/, 'ws')}/sync`, token, {
      onMessage: message => this.#onMessage(message),
      onFrame: message => {
        const received = readFrame(message)
        if (received) this.#attached.get(received.docId)?.onFrame(received.type, received.payload)
      },
      onLost: () => {
        this.#setOnline(false)
        for (const sync of this.#attached.values()) sync.goOffline()
      },
      onUnauthorized: events.onUnauthorized,
    })
  }

  destroy(): void {
    this.#stopped = true
    clearTimeout(this.#listTimer)
    this.#connection.close()
    for (const sync of [...this.#attached.values()]) this.#detach(sync)
  }

  /** Starts syncing an open document. The answer stops it: when the screen closes, or stops saving by itself. */
  attach(
    docId: string,
    ydoc: Y.Doc,
    awareness: Awareness | null,
    title: string,
    handlers: SyncHandlers,
  ): () => void {
    const before = this.#attached.get(docId)
    if (before) this.#detach(before)
    this.#paused.delete(docId)
    this.#unconfirmed.delete(docId)
    if (awareness) holdLocalCopy(this.#userId, docId, ydoc) // for a screen: nobody else would ask what becomes of it
    const opened = { docId, ydoc, awareness, title, handlers }
    const sync = new DocumentSync(opened, this.#connection, this.#db, this)
    this.#attached.set(docId, sync)
    if (this.#connection.isReady) sync.join()
    else sync.goOffline()
    return () => this.#detach(sync)
  }

  #detach(sync: DocumentSync): void {
    const { docId, ydoc, awareness, handlers } = sync.opened
    if (this.#attached.get(docId) !== sync) return
    this.#attached.delete(docId)
    sync.end()
    if (awareness && !this.#stopped) {
      this.#watchPaused(docId, ydoc)
      if (sync.isUnsent) this.#watchLast(sync)
    }
    handlers.onDetached?.()
  }

  /**
   * The server confirms the last changes when the document is closed already. Where it does not, as when they came too late for their
   * turn, they are sent out of the local copy. Reading that holds the page up when the workbook is large.
   */
  #watchLast(sync: DocumentSync): void {
    const { docId, ydoc } = sync.opened
    this.#unconfirmed.set(docId, sync)
    setTimeout(() => {
      if (this.#unconfirmed.get(docId) !== sync) return
      this.#unconfirmed.delete(docId)
      if (ydoc.isDestroyed) this.sendClosed()
      else ydoc.once('destroy', () => this.sendClosed())
    }, CONFIRMED_MS)
  }

  /** True when all that the server has confirmed of the document is on its disk. */
  async flush(docId: string): Promise<boolean> {
    return (await this.#attached.get(docId)?.flush()) ?? false
  }

  /** Sends the documents that are noted as unsent and that no screen shows. */
  sendClosed(): void {
    if (this.#connection.isReady) void sendClosedDocs(this, this.#db, this.#userId, this.#events.onMerging)
  }

  /** The documents that are open here, whether they are being sent or not. */
  isOpen(docId: string): boolean {
    return this.#attached.has(docId) || this.#paused.has(docId)
  }

  /**
   * A document that is edited after its screen detached it has its automatic saving switched off: its edits wait for
   * the next attachment, and nothing else may send them.
   */
  #watchPaused(docId: string, ydoc: Y.Doc): void {
    if (ydoc.isDestroyed) return
    this.#paused.set(docId, ydoc)
    const stop = () => {
      ydoc.off('update', onUpdate)
      ydoc.off('destroy', stop)
      if (this.#paused.get(docId) === ydoc) this.#paused.delete(docId)
    }
    const onUpdate = () => {
      ydoc.off('update', onUpdate)
      if (this.#paused.get(docId) !== ydoc) return
      this.#unconfirmed.delete(docId)
      noteInDb(this.#db.holdBack(docId))
    }
    ydoc.on('update', onUpdate)
    ydoc.on('destroy', stop)
  }

  #onMessage(message: ServerMessage): void {
    if (message.t === 'ready') {
      this.#setOnline(true)
      this.#events.onDocsChanged()
      for (const sync of this.#attached.values()) sync.join()
      this.sendClosed()
    } else if (message.t === 'docs-changed') this.#events.onDocsChanged()
    else {
      if (this.#unconfirmed.get(message.doc)?.isConfirmedBy(message)) {
        this.#unconfirmed.delete(message.doc)
        noteInDb(this.#db.clearUnsent(message.doc))
        this.#readListSoon()
      }
      const sync = this.#attached.get(message.doc)
      const wasUnsent = sync?.isUnsent
      sync?.onMessage(message)
      if (wasUnsent && !sync?.isUnsent) this.#readListSoon()
    }
  }

  /** The first words after a pause are counted at once: the program may be closed right after them. */
  #readListSoon(): void {
    const wait = Math.max(COUNTED_MS, this.#countedAt + LIST_MS - performance.now())
    this.#listTimer ??= setTimeout(() => {
      this.#listTimer = undefined
      this.#countedAt = performance.now()
      this.#events.onDocsChanged()
    }, wait)
  }

  #setOnline(online: boolean): void {
    if (online === this.#online || this.#stopped) return
    this.#online = online
    this.#events.onStatus(online)
  }
}
