// One open document's exchange with the server: what each side lacks, edits, who is there, and whether all is saved.

import { type Awareness, applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { isKnown, MSG, movingDocument, type ServerMessage, takeDelivery } from '../../../../common/sync'
import { tr } from '../../i18n'
import { type AccountDb, noteInDb } from '../accountDb'
import { unconfirmedOf } from '../unconfirmed'
import type { Connection } from './connection'
import { Outbox, type Update } from './outbox'
import { Turn } from './turn'

/** "failed": this document cannot be kept in the account now; the others go on. */
export type SaveState = 'offline' | 'saving' | 'saved' | 'failed'

export interface SyncHandlers {
  /** The first full exchange with the server is done. */
  onSynced?: () => void
  onSaveState?: (state: SaveState) => void
  /** Both copies have become one here. Where the answer is false, nothing of that reaches the server. */
  onMerged?: () => boolean
  /** The save state became "failed": a message for the user, in the interface language. */
  onFailed?: (message: string) => void
  onDeleted?: () => void
  onDenied?: () => void
  /** The document was detached, by its screen or because another one attached it. */
  onDetached?: () => void
}

const FAILURES = {
  size: 'في هذا المستند جزء أكبر من أن يُرسل إلى حسابك. تبقى تغييراتك محفوظة على هذا الجهاز.',
  full: 'حسابك ممتلئ، فلا تصل إليه تغييرات هذا المستند، وهي محفوظة على هذا الجهاز. احذف مستندات لا تحتاج إليها، ثم تُرسل التغييرات تلقائيًا.',
  refused:
    'أوقف الخادم مزامنة هذا المستند لأنه شغله طويلًا. تبقى تغييراتك محفوظة على هذا الجهاز. احفظ نسخة منه في ملف، ثم افتحها لتُزامن من جديد.',
  damaged:
    'نسخة هذا المستند في حسابك تالفة ولم يمكن إصلاحها. تبقى تغييراتك محفوظة على هذا الجهاز. احفظ نسخة منه في ملف، ثم افتحها لتُزامن من جديد.',
  server: 'توجد تغييرات لم تصل إلى حسابك بعد، وتُحفظ على هذا الجهاز.',
}
type Failure = keyof typeof FAILURES
/** What its user cannot change is told as one. */
const reasonOf = (why = ''): Failure => (Object.hasOwn(FAILURES, why) ? (why as Failure) : 'server')

/** The state vector of an empty document. */
const NOTHING = new Uint8Array([0])

const ACK_DELAY_MS = 250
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
  readonly #db: AccountDb
  /** The origin of all that comes from the server. */
  readonly #origin: unknown
  readonly #outbox: Outbox
  #joined = false
  #synced = false
  #asked = 0 // ack requests made
  #step: Uint8Array[] = [] // what has changed here in this turn
  #edits = 0 // local steps so far
  #askedAt = 0 // the value of `#edits` at the last ack request
  #failure: Failure | null = null
  #unsent = false // noted in the account's database
  #isConfirmed = false // the server has all that was written here
  #missed: Update[] | null = null // what the server sends between joining and its state vector
  #arriving: { n: number; pieces: Update[] } | null = null // another device's large update, until it is whole
  readonly #turn = new Turn()
  #had: number | null = null // of what was sent here, as the next change tells that comes in and moves things
  #isMove = false // what has changed here in this turn moves things
  #movesAsked: number[] = [] // the ack requests that follow changes which move things
  #isWhole = false // all was asked for, and not only what is missing here
  #onFlushed: ((ok: boolean) => void)[] = [] // who waits for the server's disk, in the order of asking
  #ackTimer: ReturnType<typeof setTimeout> | undefined
  #retryTimer: ReturnType<typeof setTimeout> | undefined

  constructor(opened: OpenDocument, connection: Connection, db: AccountDb, origin: unknown) {
    this.opened = opened
    this.#connection = connection
    this.#db = db
    this.#origin = origin
    this.#outbox = new Outbox(opened.docId, connection, (why, hadMore) => {
      // No confirmation is asked for: it would call the document saved. The next exchange sends all that is missing.
      clearTimeout(this.#ackTimer)
      if (hadMore) this.#retryLater()
      this.#fail(why)
    })
    opened.ydoc.on('update', this.#onEdit)
    opened.awareness?.on('update', this.#onAwareness)
  }

  join(): void {
    const { docId, title } = this.opened
    this.#connection.send({ t: 'join', doc: docId, title })
  }

  /** The connection is not there, or no longer: everything is exchanged anew at the next one. */
  goOffline(): void {
    this.#joined = false
    this.#missed = null
    this.#arriving = null
    this.#outbox.clear()
    this.#stopWaiting()
    this.#report('offline')
  }

  /** Sends what waits, and takes leave of the others. */
  end(): void {
    const { docId, ydoc, awareness } = this.opened
    this.#endStep()
    ydoc.off('update', this.#onEdit)
    awareness?.off('update', this.#onAwareness)
    this.#stopWaiting()
    if (this.#isConfirmed) unconfirmedOf(ydoc).confirming()()
    if (!this.#joined) return
    this.#outbox.sendRest()
    if (awareness) {
      // An update that says "gone" without touching the screen's own awareness.
      const gone = encodeAwarenessUpdate(awareness, [awareness.clientID], new Map())
      this.#connection.sendFrame(MSG.AWARENESS, docId, gone)
    }
    this.#connection.send({ t: 'leave', doc: docId })
  }

  /** True when all that the server has confirmed of the document is on its disk. */
  flush(): Promise<boolean> {
    if (!this.#joined) return Promise.resolve(false)
    this.#connection.ask({ t: 'flush', doc: this.opened.docId })
    return new Promise(resolve => this.#onFlushed.push(resolve))
  }

  onMessage(message: Extract<ServerMessage, { doc: string }>): void {
    const { handlers } = this.opened
    switch (message.t) {
      case 'joined':
        this.#joined = true
        this.#turn.join()
        this.#startSync()
        this.#sendOwnAwareness()
        break
      case 'peer-joined':
        this.#sendOwnAwareness()
        break
      case 'pieces':
        this.#arriving = { n: message.n, pieces: [] }
        break
      case 'moves':
        this.#had = message.had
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

  onFrame(type: number, payload: Update): void {
    try {
      if (type === MSG.UPDATE) this.#onUpdate(payload)
      else if (type === MSG.AWARENESS && this.opened.awareness)
        applyAwarenessUpdate(this.opened.awareness, payload, this.#origin)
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
    const had = this.#had
    this.#arriving = this.#had = null
    const { ydoc } = this.opened
    if (this.#missed) this.#missed.push(...pieces)
    else if (movingDocument(ydoc) && this.#turn.isLate(had)) {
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
    this.#connection.sendFrame(MSG.SYNC_STEP1, docId, isWhole ? NOTHING : Y.encodeStateVector(ydoc))
  }

  /** The server has sent all that was missing here, and tells what it has itself. */
  #onStateVector(stateVector: Update): void {
    const { ydoc, handlers } = this.opened
    const moving = movingDocument(ydoc)
    const isWhole = this.#isWhole
    const missed = this.#missed
    // Where the line was merely lost, two copies of a million cells need not be compared.
    const isNews = (update: Update) => update.length > MERGED_BYTES || !isKnown(ydoc, update)
    const hasNews = !moving || isWhole || !!missed?.some(isNews)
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
    if (this.#sendUpdates([missing], moving?.hasMoved(stateVector))) this.#requestAck(0)
    if (this.#synced) return
    this.#synced = true
    handlers.onSynced?.()
  }

  /** All that one key or command changes goes as one update: others never see half of it. */
  #onEdit = (update: Uint8Array, origin: unknown, ydoc: Y.Doc, change: Y.Transaction): void => {
    if (origin === this.#origin) return
    this.#isMove ||= !!movingDocument(ydoc)?.isMove(change)
    if (this.#step.push(update) === 1) queueMicrotask(this.#endStep)
  }

  #endStep = (): void => {
    const updates = this.#step.splice(0)
    const isMove = this.#isMove
    this.#isMove = false
    if (!updates.length) return
    // A large one stays as it is: merging reads and writes it anew.
    const isSmall = updates.every(({ length }) => length < MERGED_BYTES)
    this.#send(isSmall && updates.length > 1 ? [Y.mergeUpdates(updates)] : updates, isMove)
  }

  #send(updates: readonly Uint8Array[], isMove: boolean): void {
    this.#edits++
    this.#isConfirmed = false
    this.#markUnsent()
    if (!this.#joined) {
      this.#report(this.#connection.isReady && this.#failure ? 'failed' : 'offline')
    } else if (this.#failure === 'size') {
      // What follows an update that could not go is of no use to the server alone: all of it is tried again.
      this.#retryLater()
    } else if (this.#missed && movingDocument(this.opened.ydoc)) {
      this.#reportSaving() // it goes with the exchange
    } else if (this.#sendUpdates(updates as Update[], isMove)) {
      this.#reportSaving()
      this.#requestAck(ACK_DELAY_MS)
    }
  }

  #sendUpdates(updates: readonly Update[], isMove = false): boolean {
    const { docId, ydoc } = this.opened
    const isMoving = !!movingDocument(ydoc)
    if (isMoving) this.#outbox.say({ t: 'heard', doc: docId, n: this.#turn.heard, isMove })
    const goes = this.#outbox.add(updates)
    if (!goes) this.#fail('size')
    else this.#turn.send(isMove)
    if (goes && isMove) {
      this.#asked++
      this.#movesAsked.push(this.#asked)
      this.#outbox.say({ t: 'ack?', doc: docId, n: this.#asked })
    }
    return goes
  }

  #requestAck(delay: number): void {
    clearTimeout(this.#ackTimer)
    this.#ackTimer = setTimeout(() => {
      if (!this.#outbox.isEmpty) {
        this.#requestAck(ACK_DELAY_MS)
        return
      }
      this.#asked++
      this.#askedAt = this.#edits
      this.#connection.ask({ t: 'ack?', doc: this.opened.docId, n: this.#asked })
    }, delay)
  }

  #onAck(n: number): void {
    while (this.#movesAsked[0] <= n) {
      this.#movesAsked.shift()
      this.#turn.confirm()
    }
    if (n !== this.#asked || this.#askedAt !== this.#edits) {
      this.#reportSaving()
      return
    }
    this.#failure = null
    this.#isConfirmed = !this.#missed
    if (this.#isConfirmed) unconfirmedOf(this.opened.ydoc).confirm()
    if (this.#unsent) {
      this.#unsent = false
      noteInDb(this.#db.clearUnsent(this.opened.docId))
    }
    this.#report('saved')
  }

  #markUnsent(): void {
    if (this.#unsent) return
    this.#unsent = true
    noteInDb(this.#db.markUnsent(this.opened.docId))
  }

  #fail(why: Failure): void {
    const isNews = this.#failure !== why
    this.#failure = why
    if (this.#edits) this.#markUnsent() // the disk may refuse what the server has confirmed
    this.#report('failed')
    if (isNews) this.opened.handlers.onFailed?.(tr(FAILURES[why]))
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
    clearTimeout(this.#ackTimer)
    clearTimeout(this.#retryTimer)
    this.#retryTimer = undefined
    for (const tell of this.#onFlushed.splice(0)) tell(false)
  }

  #reportSaving(): void {
    if (!this.#failure) this.#report('saving')
  }

  #report(state: SaveState): void {
    this.opened.handlers.onSaveState?.(state)
  }

  #onAwareness = (change: Record<'added' | 'updated' | 'removed', number[]>, origin: unknown): void => {
    if (origin !== this.#origin) this.#sendAwareness([...change.added, ...change.updated, ...change.removed])
  }

  #sendOwnAwareness(): void {
    const { awareness } = this.opened
    if (awareness) this.#sendAwareness([awareness.clientID])
  }

  #sendAwareness(clients: number[]): void {
    const { docId, awareness } = this.opened
    if (this.#joined && awareness)
      this.#connection.sendFrame(MSG.AWARENESS, docId, encodeAwarenessUpdate(awareness, clients))
  }
}
