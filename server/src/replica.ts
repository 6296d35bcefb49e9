// Replica: the server's copy of one open document. An update is taken whole or not at all, although Yjs can throw
// halfway through one and leave its document broken.

import * as Y from 'yjs'
import { goesBack, losesMuch, type Versioned } from './loss'
import { type WholeState, wholeState } from './wholeState'

/** An update that builds on what has not come yet. */
interface Waiting {
  bytes: Uint8Array
  /** By client: the clock that must be passed before another try. */
  missing: Map<number, number>
}

export interface Taken {
  /** What the update changed, if anything. */
  changes: Uint8Array[]
  /** What earlier updates changed that had waited for this one. */
  freed: Uint8Array[]
  isWaiting: boolean
  /** The document before an update that took much of it away. */
  before: WholeState | null
}

/**
 * Whoever cuts, pastes and takes back has one version of that: what was written since is soon made again, and many versions
 * would push out those of the days before.
 */
const LOSS_INTERVAL_MS = 600_000

/** Beyond this the oldest is dropped: its sender brings it again with its next exchange. */
const MOST_WAITING = 2000

/** Yjs reads these without complaint, and fails on them later, in every copy of the document. */
function isSound({ structs, ds }: ReturnType<typeof Y.decodeUpdate>): boolean {
  const isSpan = (clock: number, length: number) => length > 0 && Number.isSafeInteger(clock + length)
  const isOwnFuture = (item: Y.Item, id: unknown) =>
    id instanceof Y.ID && id.client === item.id.client && id.clock >= item.id.clock
  for (const struct of structs) {
    if (!isSpan(struct.id.clock, struct.length)) return false
    if (!(struct instanceof Y.Item)) continue
    if ([struct.origin, struct.rightOrigin, struct.parent].some(id => isOwnFuture(struct, id))) return false
  }
  return [...ds.clients.values()].every(spans => spans.every(({ clock, len }) => isSpan(clock, len)))
}

export class Replica {
  /** Null while it has to be built anew. */
  #built: Y.Doc | null = null
  /** The changes that the stored state may lack. */
  #journal: Uint8Array[] = []
  /** Kept outside the document: inside, a bad one would break the good update that frees it, and reach other devices. */
  #waiting: Waiting[] = []
  #versioned: Versioned = new Map()
  /** When an update last took much away. */
  #lostAt = 0
  readonly #stored: () => Uint8Array | null

  /** Throws when the stored state cannot be read. */
  constructor(stored: () => Uint8Array | null) {
    this.#stored = stored
    this.#rebuild()
  }

  /** Null when the update does not fit the document, which then is as before. Throws for bytes that are no update. */
  take(bytes: Uint8Array): Taken | null {
    const update = Y.decodeUpdate(bytes)
    if (!isSound(update)) return null
    const isSoon = Date.now() - this.#lostAt < LOSS_INTERVAL_MS
    const isLost = losesMuch(this.#ydoc, update, this.#versioned, isSoon) || goesBack(this.#ydoc, update)
    const before = isLost ? wholeState(this.#ydoc) : null
    if (isLost) {
      this.noteVersion()
      this.#lostAt = Date.now()
    }
    const own = this.#apply(bytes)
    if (!own) return null
    const freed: Uint8Array[] = []
    for (let next = this.#nextDue(); next; next = this.#nextDue()) {
      freed.push(...(this.#apply(next.bytes)?.changes ?? []))
    }
    return { ...own, freed, before }
  }

  /** Letters, cells and whatever else it is made of. An update that did not fit leaves it to be built anew. */
  get parts(): number {
    let parts = 0
    for (const own of this.#ydoc.store.clients.values()) parts += own.length
    return parts
  }

  /** What a device with this state vector lacks. */
  difference(stateVector: Uint8Array): Uint8Array {
    return Y.encodeStateAsUpdate(this.#ydoc, stateVector)
  }

  stateVector(): Uint8Array {
    return Y.encodeStateVector(this.#ydoc)
  }

  /** A version has, or is about to have, all that was written up to now, or up to that state. */
  noteVersion(stateVector = this.stateVector()): void {
    this.#versioned = Y.decodeStateVector(stateVector)
  }

  /** All that there is to store; `onStored` is called once it has been, and told whether a version has it, too. */
  snapshot(): { state: WholeState; waiting: Uint8Array[]; onStored: (isVersion: boolean) => void } {
    const { length } = this.#journal
    const stateVector = this.stateVector()
    return {
      state: wholeState(this.#ydoc),
      waiting: this.#waiting.map(({ bytes }) => bytes.slice()),
      onStored: isVersion => {
        this.#journal.splice(0, length)
        if (isVersion) this.noteVersion(stateVector)
      },
    }
  }

  destroy(): void {
    this.#built?.destroy()
  }

  /** Throws as long as the stored state cannot be read: half a document would be saved over the whole. */
  get #ydoc(): Y.Doc {
    return this.#built ?? this.#rebuild()
  }

  #apply(bytes: Uint8Array): Omit<Taken, 'freed' | 'before'> | null {
    const changes: Uint8Array[] = []
    const onUpdate = (update: Uint8Array) => void changes.push(update)
    this.#ydoc.on('update', onUpdate)
    try {
      Y.applyUpdate(this.#ydoc, bytes)
      this.#ydoc.off('update', onUpdate)
      const isWaiting = this.#setAside(this.#ydoc)
      this.#journal.push(...changes)
      return { changes, isWaiting }
    } catch (error) {
      console.error('[documents] an update does not fit:', error instanceof Error ? error.message : error)
      this.#built = null
      return null
    }
  }

  /** Takes out of the document what Yjs could not place; answers whether there was something. */
  #setAside({ store }: Y.Doc): boolean {
    const { pendingStructs, pendingDs } = store
    if (!pendingStructs && !pendingDs) return false
    store.pendingStructs = store.pendingDs = null
    const parts: Waiting[] = []
    if (pendingStructs)
      parts.push({
        bytes: Y.convertUpdateFormatV2ToV1(pendingStructs.update),
        missing: pendingStructs.missing,
      })
    if (pendingDs) {
      const { clients } = Y.decodeUpdateV2(pendingDs).ds
      const missing = new Map([...clients].map(([client, spans]) => [client, spans[0].clock]))
      parts.push({ bytes: Y.convertUpdateFormatV2ToV1(pendingDs), missing })
    }
    // Whatever Yjs names, a part is tried again only after the document has grown.
    for (const { missing } of parts)
      for (const [client, clock] of missing) missing.set(client, Math.max(clock, Y.getState(store, client)))
    this.#waiting = [...this.#waiting, ...parts].slice(-MOST_WAITING)
    return true
  }

  #nextDue(): Waiting | undefined {
    const at = this.#waiting.findIndex(({ missing }) => {
      for (const [client, clock] of missing) if (clock < Y.getState(this.#ydoc.store, client)) return true
      return false
    })
    return at < 0 ? undefined : this.#waiting.splice(at, 1)[0]
  }

  #rebuild(): Y.Doc {
    const ydoc = new Y.Doc()
    // Behind a change from elsewhere, Yjs tidies the marks of a text. Each device does that for all; what this copy deleted
    // by itself, the sender of the change would never hear of.
    ydoc.on('beforeObserverCalls', change => {
      change.local = true
    })
    const state = this.#stored()
    if (state) Y.applyUpdate(ydoc, state)
    this.#setAside(ydoc)
    for (const change of this.#journal) Y.applyUpdate(ydoc, change)
    this.#built = ydoc
    return ydoc
  }
}
