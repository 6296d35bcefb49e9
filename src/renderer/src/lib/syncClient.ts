// Sync client: the window's one connection to the document server. It carries every open document.

import { type Awareness, applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness'
import * as Y from 'yjs'
import {
  AUTH_TIMEOUT,
  CLOSE_AUTH,
  type ClientMessage,
  type FrameType,
  frame,
  HEADER,
  MAX_FRAME_BYTES,
  MSG,
  needsSplitting,
  PIECE_BYTES,
  type PiecesMessage,
  readFrame,
  type ServerMessage,
  splitUpdate,
  takeDelivery,
} from '../../../common/sync'
import { tr } from '../i18n'
import { type AccountDb, accountDb } from './accountDb'
import { sendClosedDocs } from './closedDocs'
import { holdLocalCopy } from './localCopy'
import { WarmWorker } from './warmWorker'

/** "failed": this document cannot be kept in the account now; the others go on. */
export type SaveState = 'offline' | 'saving' | 'saved' | 'failed'

export interface SyncEvents {
  /** The server refuses the session. */
  onUnauthorized: () => void
  /** The account's list of documents may have changed. */
  onDocsChanged: () => void
  /** The connection is up, or was lost. */
  onStatus: (online: boolean) => void
  /** A document that no screen shows is about to meet the server's copy: its app may have to watch the merge. */
  onMerging?: (ydoc: Y.Doc) => Promise<void>
}

export interface SyncHandlers {
  /** The first full exchange with the server is done. */
  onSynced?: () => void
  onSaveState?: (state: SaveState) => void
  /** The save state became "failed": a message for the user, in the interface language. */
  onFailed?: (message: string) => void
  onDeleted?: () => void
  onDenied?: () => void
  /** The document was detached, by its screen or because another one attached it. */
  onDetached?: () => void
}

const FAILURES = {
  size: 'في هذا المستند جزء أكبر من أن يُرسل إلى حسابك. تبقى تغييراتك محفوظة على هذا الجهاز.',
  server: 'توجد تغييرات لم تصل إلى حسابك بعد، وتُحفظ على هذا الجهاز.',
}
type Failure = keyof typeof FAILURES

type Update = Uint8Array<ArrayBuffer>
/** Keeps the place of a large update in the outbox while it is being cut. */
type Uncut = { whole: Update }

export interface SyncAttachment {
  docId: string
  ydoc: Y.Doc
  awareness: Awareness | null // null when nobody sees the document here
  title: string
  handlers: SyncHandlers
  joined: boolean
  synced: boolean
  sent: number // ack requests made
  acked: number
  edits: number // local updates so far
  askedAt: number // the value of `edits` at the last ack request
  failure: Failure | null
  unsent: boolean // noted in the account's database
  missed: Update[] | null // what the server sends between joining and its state vector
  arriving: { n: number; pieces: Update[] } | null // another device's large update, until it is whole
  outbox: (Update | Uncut | PiecesMessage)[] // a large update, and what follows it, waiting for the line
  ackTimer: ReturnType<typeof setTimeout> | undefined
  retryTimer: ReturnType<typeof setTimeout> | undefined
  outboxTimer: ReturnType<typeof setTimeout> | undefined
  onFlushed: ((ok: boolean) => void)[] // who waits for the server's disk, in the order of asking
  dispose: () => void
}

const ACK_DELAY_MS = 250
const FIRST_BACKOFF_MS = 1000
const MAX_BACKOFF_MS = 15_000
const RETRY_MS = 30_000
/** With more than this waiting in the socket, the next piece of a large update lets others go first. */
const LINE_FULL_BYTES = 1024 * 1024
const LINE_CHECK_MS = 20
/** A question that gets no answer for so long, with nothing left to send, was asked on a dead line. */
const SILENCE_MS = 60_000

const splitter = new WarmWorker<Update, Update[]>(
  () => new Worker(new URL('./splitWorker.ts', import.meta.url), { type: 'module' }),
)
const splitHere = (update: Update) => [...splitUpdate(update, PIECE_BYTES)]
const fitsFrame = (piece: Update) => HEADER + piece.length <= MAX_FRAME_BYTES
const announced = (doc: string, pieces: Update[]): (Update | PiecesMessage)[] => [
  { t: 'pieces', doc, n: pieces.length },
  ...pieces,
]

export class SyncClient {
  readonly #address: string
  readonly #token: string
  readonly #events: SyncEvents
  readonly #userId: string
  readonly #db: AccountDb
  readonly #attachments = new Map<string, SyncAttachment>()
  /** Documents that a screen still shows with its automatic saving switched off. */
  readonly #paused = new Map<string, Y.Doc>()
  #socket: WebSocket | null = null
  #ready = false
  #stopped = false
  #online = false
  #backoff = FIRST_BACKOFF_MS
  #reconnectTimer: ReturnType<typeof setTimeout> | undefined
  #silenceTimer: ReturnType<typeof setTimeout> | undefined

  constructor(serverUrl: string, token: string, events: SyncEvents, userId: string) {
    this.#address = `${serverUrl.replace(/^http/, 'ws')}/sync`
    this.#token = token
    this.#events = events
    this.#userId = userId
    this.#db = accountDb(userId)
    globalThis.addEventListener?.('online', this.#reconnectNow)
    this.#connect()
  }

  destroy(): void {
    this.#stopped = true
    globalThis.removeEventListener?.('online', this.#reconnectNow)
    clearTimeout(this.#reconnectTimer)
    this.#socket?.close()
    for (const attachment of [...this.#attachments.values()]) this.detach(attachment)
  }

  /** Starts syncing an open document. The answer stops it: when the screen closes, or stops saving by itself. */
  attach(
    docId: string,
    ydoc: Y.Doc,
    awareness: Awareness | null,
    title: string,
    handlers: SyncHandlers,
  ): () => void {
    const before = this.#attachments.get(docId)
    if (before) this.detach(before)
    this.#paused.delete(docId)
    holdLocalCopy(this.#userId, docId, ydoc)
    const attachment: SyncAttachment = {
      docId,
      ydoc,
      awareness,
      title,
      handlers,
      joined: false,
      synced: false,
      sent: 0,
      acked: 0,
      edits: 0,
      askedAt: 0,
      failure: null,
      unsent: false,
      missed: null,
      arriving: null,
      outbox: [],
      onFlushed: [],
      ackTimer: undefined,
      retryTimer: undefined,
      outboxTimer: undefined,
      dispose: () => {
        ydoc.off('update', onUpdate)
        awareness?.off('update', onAwareness)
      },
    }
    const onUpdate = (update: Uint8Array, origin: unknown) => {
      if (origin !== this) this.#onEdit(attachment, update as Uint8Array<ArrayBuffer>)
    }
    const onAwareness = (change: Record<'added' | 'updated' | 'removed', number[]>, origin: unknown) => {
      if (origin === this) return
      this.#sendAwareness(attachment, [...change.added, ...change.updated, ...change.removed])
    }
    ydoc.on('update', onUpdate)
    awareness?.on('update', onAwareness)
    this.#attachments.set(docId, attachment)
    if (this.#ready) this.#join(attachment)
    else this.#report(attachment, 'offline')
    return () => this.detach(attachment)
  }

  detach(attachment: SyncAttachment): void {
    const { docId, ydoc, awareness } = attachment
    if (this.#attachments.get(docId) !== attachment) return
    this.#attachments.delete(docId)
    attachment.dispose()
    this.#stopWaiting(attachment)
    if (attachment.joined) {
      const rest = attachment.outbox
        .splice(0)
        .flatMap(each => ('whole' in each ? announced(docId, splitHere(each.whole)) : [each]))
      if (rest.every(each => 't' in each || fitsFrame(each))) for (const each of rest) this.#post(docId, each)
      if (awareness) {
        // An update that says "gone" without touching the screen's own awareness.
        const gone = encodeAwarenessUpdate(awareness, [awareness.clientID], new Map())
        this.#sendFrame(MSG.AWARENESS, docId, gone)
      }
      this.#send({ t: 'leave', doc: docId })
    }
    if (awareness && !this.#stopped) this.#watchPaused(docId, ydoc)
    attachment.handlers.onDetached?.()
  }

  /** True when all that the server has confirmed of the document is on its disk. */
  flush(docId: string): Promise<boolean> {
    const attachment = this.#attachments.get(docId)
    if (!attachment?.joined) return Promise.resolve(false)
    this.#send({ t: 'flush', doc: docId })
    this.#expectAnswer(this.#socket)
    return new Promise(resolve => attachment.onFlushed.push(resolve))
  }

  /** Sends the documents that are noted as unsent and that no screen shows. */
  sendClosed(): void {
    if (this.#ready) void sendClosedDocs(this, this.#db, this.#userId, this.#events.onMerging)
  }

  /** The documents that are open here, whether they are being sent or not. */
  isOpen(docId: string): boolean {
    return this.#attachments.has(docId) || this.#paused.has(docId)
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
      if (this.#paused.get(docId) === ydoc) this.#note(this.#db.forgetUnsent(docId))
    }
    ydoc.on('update', onUpdate)
    ydoc.on('destroy', stop)
  }

  #note(work: Promise<void>): void {
    work.catch(error => console.error('[account database]', error))
  }

  #reconnectNow = (): void => {
    if (this.#stopped || this.#socket) return
    clearTimeout(this.#reconnectTimer)
    this.#backoff = FIRST_BACKOFF_MS
    this.#connect()
  }

  #connect(): void {
    if (!this.#token) return // nobody is signed in: documents stay as without a connection
    const socket = new WebSocket(this.#address)
    socket.binaryType = 'arraybuffer'
    this.#socket = socket
    socket.onopen = () => this.#send({ t: 'auth', token: this.#token })
    socket.onmessage = event => {
      if (this.#stopped) return
      clearTimeout(this.#silenceTimer)
      if (typeof event.data === 'string') this.#onJson(JSON.parse(event.data))
      else this.#onBinary(new Uint8Array(event.data as ArrayBuffer))
    }
    socket.onclose = event => this.#onClose(event)
  }

  /** A computer that slept, or changed its network, is not told that its connection is gone. */
  #expectAnswer(socket: WebSocket | null): void {
    clearTimeout(this.#silenceTimer)
    this.#silenceTimer = setTimeout(() => {
      if (socket?.bufferedAmount) this.#expectAnswer(socket)
      else socket?.close()
    }, SILENCE_MS)
  }

  #onClose(event: CloseEvent): void {
    clearTimeout(this.#silenceTimer)
    this.#socket = null
    this.#ready = false
    this.#setOnline(false)
    for (const attachment of this.#attachments.values()) {
      attachment.joined = false
      attachment.missed = null
      attachment.arriving = null
      attachment.outbox = []
      this.#stopWaiting(attachment)
      this.#report(attachment, 'offline')
    }
    if (this.#stopped) return
    if (event.code === CLOSE_AUTH && event.reason !== AUTH_TIMEOUT) {
      this.#events.onUnauthorized()
      return
    }
    this.#reconnectTimer = setTimeout(() => this.#connect(), this.#backoff)
    this.#backoff = Math.min(this.#backoff * 2, MAX_BACKOFF_MS)
  }

  #setOnline(online: boolean): void {
    if (online === this.#online) return
    this.#online = online
    this.#events.onStatus(online)
  }

  #send(message: ClientMessage): void {
    if (this.#socket?.readyState === WebSocket.OPEN) this.#socket.send(JSON.stringify(message))
  }

  #sendFrame(type: FrameType, docId: string, payload: Uint8Array): void {
    if (this.#socket?.readyState === WebSocket.OPEN) this.#socket.send(frame(type, docId, payload))
  }

  #post(docId: string, next: Update | PiecesMessage): void {
    if ('t' in next) this.#send(next)
    else this.#sendFrame(MSG.UPDATE, docId, next)
  }

  #join(attachment: SyncAttachment): void {
    this.#send({ t: 'join', doc: attachment.docId, title: attachment.title })
  }

  #onJson(message: ServerMessage): void {
    if (message.t === 'ready') {
      this.#ready = true
      this.#backoff = FIRST_BACKOFF_MS
      this.#setOnline(true)
      this.#events.onDocsChanged()
      for (const attachment of this.#attachments.values()) this.#join(attachment)
      this.sendClosed()
      return
    }
    if (message.t === 'docs-changed') {
      this.#events.onDocsChanged()
      return
    }
    const attachment = this.#attachments.get(message.doc)
    if (!attachment) return
    switch (message.t) {
      case 'joined':
        attachment.joined = true
        this.#startSync(attachment)
        this.#sendOwnAwareness(attachment)
        break
      case 'peer-joined':
        this.#sendOwnAwareness(attachment)
        break
      case 'pieces':
        attachment.arriving = { n: message.n, pieces: [] }
        break
      case 'ack':
        this.#onAck(attachment, message.n)
        break
      case 'failed':
        this.#fail(attachment, 'server')
        break
      case 'writable':
        if (attachment.joined) this.#startSync(attachment)
        break
      case 'flushed':
        attachment.onFlushed.shift()?.(message.ok)
        break
      case 'deleted':
        attachment.handlers.onDeleted?.()
        break
      case 'denied':
        attachment.handlers.onDenied?.()
    }
  }

  #onBinary(message: Uint8Array<ArrayBuffer>): void {
    const received = readFrame(message)
    const attachment = received && this.#attachments.get(received.docId)
    if (!attachment) return
    try {
      this.#onFrame(attachment, received.type, received.payload)
    } catch (error) {
      // What one document cannot read must not end the connection of the others.
      console.error('[sync]', error)
      this.#fail(attachment, 'server')
    }
  }

  #onFrame(attachment: SyncAttachment, type: number, payload: Uint8Array<ArrayBuffer>): void {
    const { ydoc, awareness, handlers } = attachment
    if (type === MSG.UPDATE) this.#onUpdate(attachment, payload)
    else if (type === MSG.AWARENESS && awareness) applyAwarenessUpdate(awareness, payload, this)
    else if (type === MSG.SYNC_STEP1) {
      const updates = attachment.missed
      attachment.missed = null
      if (updates) takeDelivery(ydoc, { updates, stateVector: payload }, this)
      const missing = Y.encodeStateAsUpdate(ydoc, payload) as Uint8Array<ArrayBuffer>
      if (this.#sendUpdate(attachment, missing)) this.#requestAck(attachment, 0)
      if (attachment.synced) return
      attachment.synced = true
      handlers.onSynced?.()
    }
  }

  #onUpdate(attachment: SyncAttachment, update: Update): void {
    const { n, pieces } = attachment.arriving ?? { n: 1, pieces: [] as Update[] }
    if (pieces.push(update) < n) return
    attachment.arriving = null
    if (attachment.missed) attachment.missed.push(...pieces)
    else takeDelivery(attachment.ydoc, { updates: pieces }, this)
  }

  #startSync(attachment: SyncAttachment): void {
    const { docId, ydoc } = attachment
    // Two copies can be merged well only when all of the other is there. A first copy takes the pieces as they come.
    if (ydoc.store.clients.size) attachment.missed ??= []
    this.#sendFrame(MSG.SYNC_STEP1, docId, Y.encodeStateVector(ydoc))
  }

  #markUnsent(attachment: SyncAttachment): void {
    if (attachment.unsent) return
    attachment.unsent = true
    this.#note(this.#db.markUnsent(attachment.docId))
  }

  #onEdit(attachment: SyncAttachment, update: Uint8Array<ArrayBuffer>): void {
    attachment.edits++
    this.#markUnsent(attachment)
    if (!attachment.joined) {
      this.#report(attachment, this.#ready && attachment.failure ? 'failed' : 'offline')
    } else if (attachment.failure === 'size') {
      // What follows an update that could not go is of no use to the server alone: all of it is tried again.
      this.#retryLater(attachment)
    } else if (this.#sendUpdate(attachment, update)) {
      this.#reportSaving(attachment)
      this.#requestAck(attachment, ACK_DELAY_MS)
    }
  }

  /** False when the update is one value, and larger than the server takes. */
  #sendUpdate(attachment: SyncAttachment, update: Uint8Array<ArrayBuffer>): boolean {
    if (needsSplitting(update, PIECE_BYTES)) {
      this.#sendInPieces(attachment, update).catch(error => {
        console.error('[sync]', error)
        this.#giveUpSending(attachment, 'server')
      })
      return true
    }
    if (!fitsFrame(update)) {
      this.#fail(attachment, 'size')
      return false
    }
    attachment.outbox.push(update)
    if (update.length < LINE_FULL_BYTES) this.#empty(attachment)
    else {
      // In a turn of its own: the socket holds the page up for about as long as making the update did.
      clearTimeout(attachment.outboxTimer)
      attachment.outboxTimer = setTimeout(() => this.#empty(attachment))
    }
    return true
  }

  async #sendInPieces(attachment: SyncAttachment, whole: Update): Promise<void> {
    const uncut = { whole }
    attachment.outbox.push(uncut)
    const pieces = await splitter.ask(whole).catch(() => splitHere(whole))
    const place = attachment.outbox.indexOf(uncut)
    if (place < 0) return // detached, or the connection was lost
    if (!pieces.every(fitsFrame)) return this.#giveUpSending(attachment, 'size')
    attachment.outbox.splice(place, 1, ...announced(attachment.docId, pieces))
    this.#empty(attachment)
  }

  /** No confirmation is asked for: it would call the document saved. The next exchange sends all that is missing. */
  #giveUpSending(attachment: SyncAttachment, why: Failure): void {
    clearTimeout(attachment.ackTimer)
    if (attachment.outbox.splice(0).length > 1) this.#retryLater(attachment)
    this.#fail(attachment, why)
  }

  #empty(attachment: SyncAttachment): void {
    clearTimeout(attachment.outboxTimer)
    const { outbox, docId } = attachment
    while (outbox.length && (this.#socket?.bufferedAmount ?? 0) < LINE_FULL_BYTES) {
      const [next] = outbox
      if ('whole' in next) return
      this.#post(docId, next)
      outbox.shift()
    }
    if (outbox.length) attachment.outboxTimer = setTimeout(() => this.#empty(attachment), LINE_CHECK_MS)
  }

  #requestAck(attachment: SyncAttachment, delay: number): void {
    clearTimeout(attachment.ackTimer)
    attachment.ackTimer = setTimeout(() => {
      if (attachment.outbox.length) {
        this.#requestAck(attachment, ACK_DELAY_MS)
        return
      }
      attachment.sent++
      attachment.askedAt = attachment.edits
      this.#send({ t: 'ack?', doc: attachment.docId, n: attachment.sent })
      this.#expectAnswer(this.#socket)
    }, delay)
  }

  #onAck(attachment: SyncAttachment, n: number): void {
    attachment.acked = typeof n === 'number' ? n : 0
    const all = attachment.acked === attachment.sent && attachment.askedAt === attachment.edits
    if (!all) {
      this.#reportSaving(attachment)
      return
    }
    attachment.failure = null
    if (attachment.unsent) {
      attachment.unsent = false
      this.#note(this.#db.clearUnsent(attachment.docId))
    }
    this.#report(attachment, 'saved')
  }

  #fail(attachment: SyncAttachment, why: Failure): void {
    const first = !attachment.failure
    attachment.failure = why
    if (attachment.edits) this.#markUnsent(attachment) // the disk may refuse what the server has confirmed
    this.#report(attachment, 'failed')
    if (first) attachment.handlers.onFailed?.(tr(FAILURES[why]))
    // A part that is too large stays so until the user changes the document.
    if (why === 'server') this.#retryLater(attachment)
  }

  #retryLater(attachment: SyncAttachment): void {
    attachment.retryTimer ??= setTimeout(() => {
      attachment.retryTimer = undefined
      if (attachment.joined) this.#startSync(attachment)
      else if (this.#ready) this.#join(attachment)
    }, RETRY_MS)
  }

  #stopWaiting(attachment: SyncAttachment): void {
    clearTimeout(attachment.ackTimer)
    clearTimeout(attachment.retryTimer)
    clearTimeout(attachment.outboxTimer)
    attachment.retryTimer = undefined
    for (const tell of attachment.onFlushed.splice(0)) tell(false)
  }

  #reportSaving(attachment: SyncAttachment): void {
    if (!attachment.failure) this.#report(attachment, 'saving')
  }

  #report(attachment: SyncAttachment, state: SaveState): void {
    attachment.handlers.onSaveState?.(state)
  }

  #sendOwnAwareness(attachment: SyncAttachment): void {
    if (attachment.awareness) this.#sendAwareness(attachment, [attachment.awareness.clientID])
  }

  #sendAwareness({ joined, awareness, docId }: SyncAttachment, clients: number[]): void {
    if (joined && awareness) this.#sendFrame(MSG.AWARENESS, docId, encodeAwarenessUpdate(awareness, clients))
  }
}
