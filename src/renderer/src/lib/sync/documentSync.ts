// One open document's exchange with the server: what each side lacks, and edits. Beside it stand `saving.ts` (what of them has
// arrived) and `presence.ts` (who is there).

import type { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import {
  areMovesHeld,
  bothInTurn,
  type InTurn,
  isKnown,
  MOVES_FREE,
  MSG,
  movingDocument,
  type ServerMessage,
  takeDelivery,
} from '../../../../common/sync'
import type { AccountDb } from '../accountDb'
import { unconfirmedOf } from '../unconfirmed'
import type { Connection } from './connection'
import { Outbox, type Update } from './outbox'
import { Presence } from './presence'
import { type Failure, reasonOf, Saving, type SavingHandlers } from './saving'
import { type NextInTurn, Turn } from './turn'

export type { SaveState } from './saving'

export interface SyncHandlers extends SavingHandlers {
  /** The first full exchange with the server is done. */
  onSynced?: () => void
  /** Both copies have become one here. Where the answer is false, nothing of that reaches the server. */
  onMerged?: () => boolean
  onDeleted?: () => void
  onDenied?: () => void
  /** The document was detached, by its screen or because another one attached it. */
  onDetached?: () => void
}

/** The state vector of an empty document. */
const NOTHING = new Uint8Array([0])

type DocumentMessage = Extract<ServerMessage, { doc: string }>

const MERGED_BYTES = 1024 * 1024
const RETRY_MS = 30_000

export interface OpenDocument {
  docId: string
  ydoc: Y.Doc
  awareness: Awareness | null // null when nobody sees the document here
  title: string
  handlers: SyncHandlers
}

export class DocumentSync {
  readonly opened: OpenDocument
  readonly #connection: Connection
  /** The origin of all that comes from the server. */
  readonly #origin: unknown
  readonly #outbox: Outbox
  readonly #saving: Saving
  readonly #presence: Presence
  #joined = false
  #synced = false
  #step: Uint8Array[] = [] // what has changed here in this turn
  #isConfirmed = false // the server has all that was written here
  #missed: Update[] | null = null // what the server sends between joining and its state vector
  #arriving: { n: number; pieces: Update[] } | null = null // another device's large update, until it is whole
  #held: (() => void)[] = [] // what others moved under a long step of this window, and all that came after it
  readonly #turn = new Turn()
  #next: NextInTurn | null = null // the next change that comes in takes its turn
  #inTurn: InTurn = null // so does what has changed here
  #knowsBegun = false // an earlier server takes what begins something in turn only as if it moved things
  #movesAsked: number[] = [] // the confirmations that follow changes which move things
  #isWhole = false // all was asked for, and not only what is missing here
  #lastAsked = 0 // the confirmation that `end` has asked for
  #onFlushed: ((ok: boolean) => void)[] = [] // who waits for the server's disk, in the order of asking
  #retryTimer: ReturnType<typeof setTimeout> | undefined

  constructor(opened: OpenDocument, connection: Connection, db: AccountDb, origin: unknown) {
    this.opened = opened
    this.#connection = connection
    this.#origin = origin
    this.#outbox = new Outbox(opened.docId, connection, (why, hadMore) => {
      // No confirmation is asked for: it would call the document saved. The next exchange sends all that is missing.
      this.#saving.stopAsking()
      if (hadMore) this.#retryLater()
      this.#fail(why)
    })
    const { docId, handlers, awareness } = opened
    this.#saving = new Saving(docId, handlers, connection, db, this.#outbox)
    this.#presence = new Presence(docId, awareness, connection, origin, () => this.#joined)
    opened.ydoc.on('update', this.#onEdit)
    opened.ydoc.on(MOVES_FREE, this.#takeHeld)
  }

  /** The server has not confirmed all that was written here. */
  get isUnsent(): boolean {
    return this.#saving.isUnsent
  }

  join(): void {
    const { docId, title } = this.opened
    this.#connection.send({ t: 'join', doc: docId, title, begins: true })
  }

  /** The connection is not there, or no longer: everything is exchanged anew at the next one. */
  goOffline(): void {
    this.#joined = false
    this.#missed = null
    this.#arriving = null
    this.#held = []
    this.#outbox.clear()
    this.#stopWaiting()
    this.#saving.report('offline')
  }

  /** Sends what waits, and takes leave of the others. */
  end(): void {
    const { docId, ydoc } = this.opened
    this.#endStep()
    ydoc.off('update', this.#onEdit)
    ydoc.off(MOVES_FREE, this.#takeHeld)
    this.#held = []
    this.#presence.stop()
    this.#stopWaiting()
    if (this.#isConfirmed) unconfirmedOf(ydoc).confirming()()
    if (!this.#joined) return
    const isAllGoing = !this.#missed && !this.#saving.failure
    const asked = isAllGoing && this.isUnsent ? this.#saving.askBehind() : 0
    if (this.#outbox.sendRest()) this.#lastAsked = asked
    this.#presence.takeLeave()
    this.#connection.send({ t: 'leave', doc: docId })
  }

  /** After `end`: the server has taken all that was written here, as this message tells. */
  isConfirmedBy(message: DocumentMessage): boolean {
    return message.t === 'ack' && message.n === this.#lastAsked
  }

  /** True when all that the server has confirmed of the document is on its disk. */
  flush(): Promise<boolean> {
    if (!this.#joined) return Promise.resolve(false)
    this.#connection.ask({ t: 'flush', doc: this.opened.docId })
    return new Promise(resolve => this.#onFlushed.push(resolve))
  }

  onMessage(message: DocumentMessage): void {
    if (this.#held.length) this.#held.push(() => this.#takeMessage(message))
    else this.#takeMessage(message)
  }

  onFrame(type: number, payload: Update): void {
    const isMove = type === MSG.SYNC_STEP1 || this.#next?.inTurn === 'moves'
    const waits = this.#held.length > 0 || (isMove && areMovesHeld(this.opened.ydoc))
    if (waits && type !== MSG.AWARENESS) this.#held.push(() => this.#takeFrame(type, payload))
    else this.#takeFrame(type, payload)
  }

  #takeHeld = (): void => {
    while (this.#held.length) this.#held.shift()!()
  }

  #takeMessage(message: DocumentMessage): void {
    const { handlers } = this.opened
    switch (message.t) {
      case 'joined':
        this.#joined = true
        this.#knowsBegun = !!message.begins
        this.#turn.join()
        this.#startSync()
        this.#presence.tellOwn()
        break
      case 'peer-joined':
        this.#presence.tellOwn()
        break
      case 'pieces':
        this.#arriving = { n: message.n, pieces: [] }
        break
      case 'moves':
      case 'begins':
        this.#next = { inTurn: message.t, had: message.had }
        break
      case 'ack':
        this.#onAck(message.n)
        break
      case 'failed':
        this.#fail(reasonOf(message.why))
        break
      case 'writable':
        if (this.#joined) this.#startSync()
        break
      case 'flushed':
        this.#onFlushed.shift()?.(message.ok)
        break
      case 'deleted':
        handlers.onDeleted?.()
        break
      case 'denied':
        handlers.onDenied?.()
    }
  }

  #takeFrame(type: number, payload: Update): void {
    try {
      if (type === MSG.UPDATE) this.#onUpdate(payload)
      else if (type === MSG.AWARENESS) this.#presence.hear(payload)
      else if (type === MSG.SYNC_STEP1) this.#onStateVector(payload)
    } catch (error) {
      // What one document cannot read must not end the connection of the others.
      console.error('[sync]', error)
      this.#fail('server')
    }
  }

  #onUpdate(update: Update): void {
    this.#turn.arrive()
    const { n, pieces } = this.#arriving ?? { n: 1, pieces: [] as Update[] }
    if (pieces.push(update) < n) return
    const next = this.#next
    this.#arriving = this.#next = null
    const { ydoc } = this.opened
    if (this.#missed) this.#missed.push(...pieces)
    else if (movingDocument(ydoc) && this.#turn.isLate(next)) {
      this.#missed = pieces
      this.#startSync()
    } else {
      this.#turn.hear()
      takeDelivery(ydoc, { updates: pieces }, this.#origin)
    }
  }

  #startSync(isWhole = false): void {
    const { docId, ydoc } = this.opened
    this.#isWhole = isWhole
    this.#turn.exchange()
    this.#movesAsked = []
    // Two copies can be merged well only when all of the other is there. A first copy takes the pieces as they come.
    if (ydoc.store.clients.size) this.#missed ??= []
    // Behind a large step that is still being cut: after the answer, the server would take that for news of a window that lags.
    this.#outbox.ask(() =>
      this.#connection.sendFrame(MSG.SYNC_STEP1, docId, isWhole ? NOTHING : Y.encodeStateVector(ydoc)),
    )
  }

  /** The server has sent all that was missing here, and tells what it has itself. */
  #onStateVector(stateVector: Update): void {
    const { ydoc, handlers } = this.opened
    const moving = movingDocument(ydoc)
    const isWhole = this.#isWhole
    const missed = this.#missed
    // Where the line was merely lost, two copies of a million cells need not be compared. What this window had sent before
    // can come back to it: the server takes it for another one.
    const hasNews = !moving || isWhole || !!missed?.some(update => !isKnown(ydoc, update))
    if (missed && hasNews && !isWhole && moving?.needsWhole(stateVector)) {
      this.#startSync(true)
      return
    }
    this.#missed = null
    this.#turn.hear()
    if (missed) takeDelivery(ydoc, { updates: hasNews ? missed : [], stateVector, isWhole }, this.#origin)
    if (handlers.onMerged?.() === false) {
      this.#step = []
      return
    }
    const missing = Y.encodeStateAsUpdate(ydoc, stateVector) as Update
    if (moving) this.#step = [] // it is all in there
    if (this.#sendUpdates([missing], moving?.unsentInTurn(stateVector))) this.#saving.askSoon(0)
    if (this.#synced) return
    this.#synced = true
    handlers.onSynced?.()
  }

  /** All that one key or command changes goes as one update: others never see half of it. */
  #onEdit = (update: Uint8Array, origin: unknown, ydoc: Y.Doc, change: Y.Transaction): void => {
    if (origin === this.#origin) return
    this.#inTurn = bothInTurn(this.#inTurn, movingDocument(ydoc)?.inTurn(change) ?? null)
    if (this.#step.push(update) === 1) queueMicrotask(this.#endStep)
  }

  #endStep = (): void => {
    const updates = this.#step.splice(0)
    const inTurn = this.#inTurn
    this.#inTurn = null
    if (!updates.length) return
    // A large one stays as it is: merging reads and writes it anew.
    const isSmall = updates.every(({ length }) => length < MERGED_BYTES)
    this.#send(isSmall && updates.length > 1 ? [Y.mergeUpdates(updates)] : updates, inTurn)
  }

  #send(updates: readonly Uint8Array[], inTurn: InTurn): void {
    this.#isConfirmed = false
    this.#saving.noteEdit()
    if (!this.#joined) {
      this.#saving.report(this.#connection.isReady && this.#saving.failure ? 'failed' : 'offline')
    } else if (this.#saving.failure === 'size') {
      // What follows an update that could not go is of no use to the server alone: all of it is tried again.
      this.#retryLater()
    } else if (this.#missed && movingDocument(this.opened.ydoc)) {
      this.#saving.reportSaving() // it goes with the exchange
    } else if (this.#sendUpdates(updates as Update[], inTurn)) {
      this.#saving.reportSaving()
      this.#saving.askSoon()
    }
  }

  #sendUpdates(updates: readonly Update[], asked: InTurn = null): boolean {
    const inTurn = asked && !this.#knowsBegun ? 'moves' : asked
    const { docId, ydoc } = this.opened
    const isMoving = !!movingDocument(ydoc)
    const [isMove, begins] = [inTurn === 'moves', inTurn === 'begins']
    if (isMoving) this.#outbox.say({ t: 'heard', doc: docId, n: this.#turn.heard, isMove, begins })
    const goes = this.#outbox.add(updates)
    if (!goes) this.#fail('size')
    else this.#turn.send(inTurn)
    if (goes && isMove) this.#movesAsked.push(this.#saving.askBehind())
    return goes
  }

  #onAck(n: number): void {
    while (this.#movesAsked[0] <= n) {
      this.#movesAsked.shift()
      this.#turn.confirm()
    }
    if (!this.#saving.isForAll(n)) {
      this.#saving.reportSaving()
      return
    }
    this.#isConfirmed = !this.#missed
    if (this.#isConfirmed) unconfirmedOf(this.opened.ydoc).confirm()
    this.#saving.confirmed()
  }

  #fail(why: Failure): void {
    this.#saving.fail(why)
    // A part that is too large stays so until the user changes the document.
    if (why !== 'size') this.#retryLater()
  }

  #retryLater(): void {
    this.#retryTimer ??= setTimeout(() => {
      this.#retryTimer = undefined
      if (this.#joined) this.#startSync()
      else if (this.#connection.isReady) this.join()
    }, RETRY_MS)
  }

  #stopWaiting(): void {
    this.#saving.stopAsking()
    clearTimeout(this.#retryTimer)
    this.#retryTimer = undefined
    for (const tell of this.#onFlushed.splice(0)) tell(false)
  }
}
