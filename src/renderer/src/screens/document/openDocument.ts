// An open document: its shared state, the copy on this computer and the way to the account. It lives as long as its
// screen and decides when the document may be shown.

import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { accountDb } from '../../lib/accountDb'
import type { DocumentSeed } from '../../lib/documentSeed'
import { Drafts } from '../../lib/drafts'
import { localDbName } from '../../lib/serverClient'
import type { SaveState, SyncClient } from '../../lib/syncClient'
import { plantCarried } from '../../office'
import { LocalWriter } from './localWriter'
import type { Changes } from './ownChanges'

/** What the screens of one app know of their documents. */
export interface DocumentContent<Seed extends DocumentSeed = DocumentSeed> {
  isEmpty: (ydoc: Y.Doc) => boolean
  /** Writes what a new document starts with. Called inside one transaction that is no part of any undo history. */
  plant: (ydoc: Y.Doc, seed?: Seed) => void
  /** Called when the document is shown, with its first content in it. `OwnChanges` serves most apps;
   * one that never takes changes back has none. */
  watchChanges?: (ydoc: Y.Doc) => Changes
}

/** "waiting": this computer never had the document, and the server has not brought it yet. */
export type Phase = 'opening' | 'waiting' | 'open'

export interface OpenState {
  phase: Phase
  saveState: SaveState
  /** Off: changes stay on this computer until it is on again. */
  autoSave: boolean
  /** Why the account cannot take the document now, in the interface language. */
  failure?: string
  /** This computer's copy lacks the last edits, as on a full disk. */
  copyFails?: boolean
}

/** Why the screen has to go. */
export type Ending = 'deleted' | 'denied' | 'unreadable'

export interface OpenRequest<Seed extends DocumentSeed> {
  userId: string
  docId: string
  title: string
  sync: SyncClient
  content: DocumentContent<Seed>
  seed?: Seed
  onEnd: (why: Ending) => void
  /** The copy on this computer holds what the document started with. */
  onStored?: () => void
}

const PLANTING = 'planting'
/** After this time the user is told what is being waited for. */
const PATIENCE_MS = 2500
const SAVED_MS = 8000

export class OpenDocument<Seed extends DocumentSeed = DocumentSeed> {
  readonly ydoc = new Y.Doc()
  readonly awareness = new Awareness(this.ydoc)
  readonly drafts: Drafts
  /** There once the document is shown. */
  changes?: Changes
  /** Thrown away by this screen: its disappearance is no news. */
  discarded = false
  readonly #request: OpenRequest<Seed>
  readonly #local: LocalWriter
  readonly #listeners = new Set<() => void>()
  readonly #patience: ReturnType<typeof setTimeout>
  #state: OpenState = { phase: 'opening', saveState: 'offline', autoSave: true }
  #detach: () => void = () => undefined
  /** What the local copy is; undefined until it has been read. */
  #whole: boolean | undefined
  #synced = false
  #closed = false

  constructor(request: OpenRequest<Seed>) {
    this.#request = request
    const { userId, docId } = request
    this.#local = new LocalWriter(localDbName(userId, docId), this.ydoc, copyFails =>
      this.#set({ copyFails }),
    )
    this.drafts = new Drafts(accountDb(userId), docId, () => this.stored())
    window.addEventListener('pagehide', this.#onWindowEnd)
    this.#patience = setTimeout(() => {
      if (this.#state.phase === 'opening') this.#set({ phase: 'waiting' })
    }, PATIENCE_MS)
    void this.#openLocal()
  }

  getState = (): OpenState => this.#state

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }

  setAutoSave(autoSave: boolean): void {
    if (autoSave === this.#state.autoSave || this.#closed) return
    this.#set({ autoSave })
    if (autoSave) this.#attach()
    else this.#detach()
  }

  /** True once everything that was changed here has reached the server; false when it cannot now. */
  saved(): Promise<boolean> {
    return new Promise(resolve => {
      const look = () => {
        const { saveState, autoSave } = this.#state
        if (!autoSave || this.#closed || saveState === 'offline' || saveState === 'failed') end(false)
        else if (saveState === 'saved') end(true)
      }
      const end = (saved: boolean) => {
        clearTimeout(timer)
        stop()
        resolve(saved)
      }
      const timer = setTimeout(() => end(false), SAVED_MS)
      const stop = this.subscribe(look)
      look()
    })
  }

  /** True once this computer's copy, or else the server's disk, holds everything; false when neither can. */
  async stored(): Promise<boolean> {
    const { sync, docId } = this.#request
    return (await this.#local.flush()) || ((await this.saved()) && sync.flush(docId))
  }

  close(): void {
    this.#closed = true
    clearTimeout(this.#patience)
    this.#detach()
    this.changes?.close()
    window.removeEventListener('pagehide', this.#onWindowEnd)
    this.awareness.destroy()
    void this.#local.close().then(() => this.ydoc.destroy())
  }

  /** The last letters are handed over, and others no longer see a caret here. */
  #onWindowEnd = (): void => {
    void this.#local.flush()
    this.awareness.setLocalState(null)
  }

  /** The account hears of the document only then: it sends what is missing here, not everything once more. */
  async #openLocal(): Promise<void> {
    const whole = await this.#local.read()
    if (this.#closed) return
    this.#whole = whole
    this.#consider()
    if (this.#state.autoSave) this.#attach()
  }

  #attach(): void {
    if (this.#whole === undefined) return
    const { sync, docId, title, onEnd } = this.#request
    this.#detach = sync.attach(docId, this.ydoc, this.awareness, title, {
      onSynced: () => {
        this.#synced = true
        this.#consider()
      },
      onSaveState: saveState =>
        this.#set(saveState === 'failed' ? { saveState } : { saveState, failure: undefined }),
      onFailed: failure => this.#set({ failure }),
      onDeleted: () => onEnd('deleted'),
      onDenied: () => onEnd('denied'),
    })
  }

  #consider(): void {
    if (this.#closed || this.#state.phase === 'open' || this.#whole === undefined) return
    if (this.#whole) this.#show()
    else if (this.#request.seed || this.#synced) this.#start()
  }

  /** The document is known to be new, or to be all that the server has. */
  #start(): void {
    const { content, seed, onEnd, onStored } = this.#request
    try {
      if (content.isEmpty(this.ydoc)) {
        this.ydoc.transact(() => {
          content.plant(this.ydoc, seed)
          if (seed?.carried) plantCarried(this.ydoc, seed.carried)
        }, PLANTING)
      }
    } catch (error) {
      console.error('[open document]', error)
      onEnd('unreadable')
      return
    }
    this.#local.markWhole()
    void this.#local.flush().then(isStored => isStored && onStored?.())
    this.#show()
  }

  #show(): void {
    this.changes = this.#request.content.watchChanges?.(this.ydoc)
    clearTimeout(this.#patience)
    this.#set({ phase: 'open' })
  }

  #set(patch: Partial<OpenState>): void {
    const changes = Object.entries(patch).some(
      ([name, value]) => this.#state[name as keyof OpenState] !== value,
    )
    if (this.#closed || !changes) return // every key reports that it is being saved
    this.#state = { ...this.#state, ...patch }
    for (const listener of [...this.#listeners]) listener()
  }
}

/** An open document, whatever its app seeds it with. */
export type OpenedDocument = Pick<OpenDocument, keyof OpenDocument>
