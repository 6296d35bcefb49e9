// An open document: its shared state, the copy on this computer and the way to the account. It lives as long as its
// screen and decides when the document may be shown.

import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { accountDb } from '../../lib/accountDb'
import type { DocumentSeed } from '../../lib/documentSeed'
import { Drafts } from '../../lib/drafts'
import { isHeldElsewhere, letGo } from '../../lib/localCopy'
import { localDbName } from '../../lib/serverClient'
import type { SaveState, SyncClient } from '../../lib/syncClient'
import type { Watch } from '../../lib/warmWorker'
import { isCommon } from '../../lib/yjs'
import { plantCarried } from '../../office'
import { FileNews } from './fileNews'
import { LocalWriter } from './localWriter'
import type { Changes } from './ownChanges'

/** What the screens of one app know of their documents. */
export interface DocumentContent<Seed extends DocumentSeed = DocumentSeed> {
  isEmpty: (ydoc: Y.Doc) => boolean
  /**
   * Makes ready what `plant` would else hold the page up for; null where that is short. Nothing is written yet, so that a
   * document is there whole or not at all.
   */
  prepare?: (ydoc: Y.Doc, seed: Seed, watch: Watch) => Promise<void> | null
  /** Writes what a new document starts with. Called inside one transaction that is no part of any undo history. */
  plant: (ydoc: Y.Doc, seed?: Seed) => void
  /**
   * Called when the document is shown, with its first content in it, and when its file was written (`isSaved`).
   * `OwnChanges` serves most apps.
   */
  watchChanges: (ydoc: Y.Doc, isSaved?: boolean) => Changes
  /** Whether a change is only how somebody looks at the document, which saving writes down: no file is older for it. */
  isLook?: (change: Y.Transaction) => boolean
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
  /** How much of its first content is ready, from 0 to 1, where that takes long. */
  ready?: number
  /** Something was changed since the document was opened or its file written: here, or by others alone. */
  edited?: 'here' | 'others'
  /** Its file is being written. */
  isWriting?: boolean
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
  /** What the list learned up to now of the document and its file is on this computer's disk. */
  listed?: () => Promise<unknown>
}

const PLANTING = 'planting'
/** After this time the user is told what is being waited for. */
const PATIENCE_MS = 2500
const SAVED_MS = 8000
/** So long a document may be on its way from the device that has just made it: the account lists it before it has its content. */
const MAKING_MS = 60_000
/** Changes are looked for this long after the first of them: its letter is painted, and a window that is ended has noted it. */
const LOOK_MS = 50
const NOTED_MS = 1000

export class OpenDocument<Seed extends DocumentSeed = DocumentSeed> {
  readonly ydoc = new Y.Doc()
  readonly awareness = new Awareness(this.ydoc)
  readonly drafts: Drafts
  /** The document beside which is kept what is typed here: this one, or the one that takes over all that it held. */
  heir: string
  /** It shows its first page, as a template does, and a file whether or not it had become a document before. */
  readonly atStart: boolean
  /** There once the document is shown. */
  changes?: Changes
  /** Thrown away by this screen: its disappearance is no news. */
  discarded = false
  /** The file was written from here: "Don't Save" goes back to that. */
  hasSaved = false
  readonly #request: OpenRequest<Seed>
  readonly #local: LocalWriter
  readonly #file: FileNews
  readonly #listeners = new Set<() => void>()
  #patience: ReturnType<typeof setTimeout> | undefined
  #state: OpenState = { phase: 'opening', saveState: 'offline', autoSave: true }
  #detach: () => void = () => undefined
  /** What the local copy is; undefined until it has been read. */
  #whole: boolean | undefined
  #synced = false
  #making: ReturnType<typeof setTimeout> | undefined
  /** Nobody brings its content any more. */
  #isLeft = false
  #isAttached = false
  #closed = false
  #preparing: AbortController | undefined
  #heard = false // of changes made elsewhere
  #writers = 0 // of its file
  #look: ReturnType<typeof setTimeout> | undefined

  constructor(request: OpenRequest<Seed>) {
    this.#request = request
    const { userId, docId } = request
    this.heir = docId
    this.atStart = request.seed?.atStart === true
    if (request.seed?.isThere) this.#request = { ...request, seed: undefined }
    const onFailing = (copyFails: boolean) => this.#set({ copyFails })
    this.#local = new LocalWriter(localDbName(userId, docId), this.ydoc, onFailing, () => this.#noted())
    this.#file = new FileNews(localDbName(userId, docId), () => this.#takeAsSaved())
    this.drafts = new Drafts(accountDb(userId), docId, () => this.stored())
    window.addEventListener('pagehide', this.#onWindowEnd)
    this.ydoc.on('update', this.#noteEdit)
    void this.#openLocal()
  }

  /** Notes what was changed. That is done a moment after each change; leaving also knows whether anything is left of it. */
  noteEdited(isOwnLeft = !!this.changes?.happened()): OpenState['edited'] {
    clearTimeout(this.#look)
    this.#look = undefined
    const edited = isOwnLeft ? 'here' : this.#heard ? 'others' : undefined
    this.#set({ edited })
    return edited
  }

  /**
   * That the file lacks a change is noted before the copy has the change: after a power cut between the two, the program says too
   * much rather than too little. The copy waits no longer than a moment for it, whatever becomes of the list.
   */
  async #noted(): Promise<void> {
    let timer: ReturnType<typeof setTimeout> | undefined
    const isLate = new Promise(resolve => {
      timer = setTimeout(resolve, NOTED_MS)
    })
    try {
      if (this.#look) this.noteEdited()
      await Promise.race([this.#request.listed?.(), isLate])
    } catch (error) {
      console.error('[open document]', error)
    }
    clearTimeout(timer)
  }

  /** Others have changed it since it was opened, or since its file was written from here. */
  get hasOthersChanges(): boolean {
    return this.#heard
  }

  /** Its first content is still being made ready: nothing is stored of it. */
  get isUnmade(): boolean {
    return !!this.#preparing && this.#state.phase !== 'open'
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
    await this.#noted()
    return (await this.#local.flush()) || ((await this.saved()) && sync.flush(docId))
  }

  /**
   * Made for this screen, and nobody else's: others neither wrote in it nor have it open. Its file, once written, makes
   * it a document like any other.
   */
  async isNew(): Promise<boolean> {
    if (!this.#request.seed?.fresh || this.hasSaved) return false
    const writers = [...this.ydoc.store.clients.keys()].filter(client => !isCommon(client))
    const readers = [...this.awareness.getStates().keys()]
    if ([...writers, ...readers].some(client => client !== this.ydoc.clientID)) return false
    return !(await this.isShownElsewhere())
  }

  /** Another window of this computer shows it too. */
  isShownElsewhere(): Promise<boolean> {
    const { userId, docId } = this.#request
    return isHeldElsewhere(userId, docId)
  }

  /** Nobody named it or brought anything into it: where nothing was changed here either, it goes. */
  async isAsMade(title: string): Promise<boolean> {
    const { seed, title: first } = this.#request
    return !seed?.ownWork && title === first && (await this.isNew())
  }

  /** Others have deleted it, and another one takes over all that it held, with what is still being typed. */
  passOn(heir: string): void {
    this.heir = heir
    this.drafts.passOn(heir)
  }

  /** The document is thrown away: nothing of it stays on this computer. */
  async discard(): Promise<void> {
    this.discarded = true
    this.#detach()
    await this.#local.erase().catch(error => console.error('[local copy]', error))
  }

  /** What is changed from now on is not in the file that is being written. To be told whether it was written. */
  beginSaving = (): ((isWritten: boolean) => void) => {
    const { watchChanges } = this.#request.content
    const next = watchChanges(this.ydoc, true)
    const held = Y.encodeSnapshot(Y.snapshot(this.ydoc))
    const heard = this.#heard
    this.#heard = false
    this.#set({ isWriting: ++this.#writers > 0 })
    let isSettled = false
    return isWritten => {
      if (isSettled) return
      isSettled = true
      this.#set({ isWriting: --this.#writers > 0 })
      if (!isWritten || this.#closed) {
        this.#heard ||= heard
        return next.close()
      }
      this.#goOnFrom(next)
      if (this.#state.autoSave) this.#file.tell(held)
    }
  }

  #goOnFrom(changes: Changes): void {
    this.changes?.close()
    this.changes = changes
    this.hasSaved = true
    this.#set({ edited: undefined }) // whoever noted the file as lacking changes hears of those made meanwhile
    this.noteEdited()
  }

  /** Another window has written the file, with all that was changed here. */
  #takeAsSaved(): void {
    if (this.#closed || !this.changes || !this.#state.autoSave) return // the file has what never came here
    this.#heard = false
    this.#goOnFrom(this.#request.content.watchChanges(this.ydoc, true))
  }

  close(): void {
    this.#closed = true
    this.#preparing?.abort()
    clearTimeout(this.#patience)
    clearTimeout(this.#making)
    clearTimeout(this.#look)
    this.#detach()
    this.changes?.close()
    window.removeEventListener('pagehide', this.#onWindowEnd)
    this.awareness.destroy()
    this.#file.close()
    void this.#local.close().then(() => this.ydoc.destroy())
  }

  /** The last letters are handed over, and others no longer see a caret here. */
  #onWindowEnd = (): void => {
    if (this.#look) this.noteEdited()
    void this.#local.flushAll()
    this.awareness.setLocalState(null)
    letGo(this.ydoc)
  }

  /** The account hears of the document only then: it sends what is missing here, not everything once more. */
  async #openLocal(): Promise<void> {
    const whole = await this.#local.read()
    if (this.#closed) return
    this.#whole = whole
    this.#consider()
    if (this.#state.phase === 'open' || this.#preparing) return
    // Only now is it known that this computer lacks it: a long one takes its time to be read.
    this.#patience = setTimeout(() => {
      if (this.#state.phase === 'opening') this.#set({ phase: 'waiting' })
    }, PATIENCE_MS)
    if (this.#state.autoSave) this.#attach()
  }

  /**
   * The document is on the screen. Only now does it meet the account's copy: what others did to words that were written here
   * is put right, and told, by the app that shows them.
   */
  meetAccount(): void {
    if (!this.#isAttached && this.#state.autoSave) this.#attach()
  }

  #attach(): void {
    if (this.#whole === undefined || this.#closed) return
    this.#isAttached = true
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
    if (this.#closed || this.#preparing || this.#state.phase === 'open' || this.#whole === undefined) return
    if (this.#whole && !this.#request.seed?.state) this.#show()
    else if (this.#request.seed || (this.#synced && this.#hasArrived())) this.#prepare()
  }

  /** Who makes a document brings its content. What another device put into it before would stand beside that. */
  #hasArrived(): boolean {
    if (this.#isLeft || !this.#request.content.isEmpty(this.ydoc)) return true
    this.#making ??= setTimeout(() => {
      this.#making = undefined
      this.#isLeft = this.awareness.getStates().size <= 1
      this.#consider()
    }, MAKING_MS)
    return false
  }

  #prepare(): void {
    const { content, seed } = this.#request
    const preparing = new AbortController()
    const tell = (ready: number) => this.#set({ ready })
    const prepared = seed && content.prepare?.(this.ydoc, seed, { tell, signal: preparing.signal })
    if (!prepared) {
      this.#start()
      return
    }
    clearTimeout(this.#patience) // nothing is being waited for
    this.#preparing = preparing
    prepared.then(
      () => this.#closed || this.#start(),
      error => this.#fail(error),
    )
  }

  #fail(error: unknown): void {
    console.error('[open document]', error)
    this.#request.onEnd('unreadable')
  }

  /** The document is known to be new, or to be all that the server has. */
  #start(): void {
    const { content, seed, onStored } = this.#request
    try {
      if (seed?.state) Y.applyUpdate(this.ydoc, seed.state, PLANTING)
      if (content.isEmpty(this.ydoc)) {
        this.ydoc.transact(() => {
          content.plant(this.ydoc, seed)
          if (seed?.carried) plantCarried(this.ydoc, seed.carried)
        }, PLANTING)
      }
    } catch (error) {
      this.#fail(error)
      return
    }
    this.#local.markWhole()
    void this.#local.flush().then(isStored => isStored && onStored?.())
    this.#show()
  }

  #noteEdit = (_update: Uint8Array, origin: unknown, _ydoc: Y.Doc, change: Y.Transaction): void => {
    if (this.#making) this.#consider()
    if (this.#state.phase !== 'open') return
    const isOthers = !change.local && origin !== this.changes
    const isLook = isOthers && this.#request.content.isLook?.(change)
    if (!isLook && this.#file.lacks(change)) this.#heard ||= isOthers
    if (this.#state.edited !== 'here') this.#look ??= setTimeout(() => this.noteEdited(), LOOK_MS)
  }

  #show(): void {
    this.changes = this.#request.content.watchChanges(this.ydoc)
    clearTimeout(this.#patience)
    clearTimeout(this.#making)
    this.#making = undefined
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
