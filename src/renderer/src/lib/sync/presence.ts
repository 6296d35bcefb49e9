// Who is in a document, and where: told to the others, and heard from them.

import { type Awareness, applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness'
import { MSG } from '../../../../common/sync'
import type { Connection } from './connection'
import type { Update } from './outbox'

export class Presence {
  readonly #docId: string
  readonly #awareness: Awareness | null
  readonly #connection: Connection
  readonly #origin: unknown
  readonly #isJoined: () => boolean

  /** `awareness` is null when nobody sees the document here. */
  constructor(
    docId: string,
    awareness: Awareness | null,
    connection: Connection,
    origin: unknown,
    isJoined: () => boolean,
  ) {
    this.#docId = docId
    this.#awareness = awareness
    this.#connection = connection
    this.#origin = origin
    this.#isJoined = isJoined
    awareness?.on('update', this.#onUpdate)
  }

  hear(payload: Update): void {
    if (this.#awareness) applyAwarenessUpdate(this.#awareness, payload, this.#origin)
  }

  tellOwn(): void {
    if (this.#awareness) this.#tell([this.#awareness.clientID])
  }

  stop(): void {
    this.#awareness?.off('update', this.#onUpdate)
  }

  /** With an update that says "gone" and doesn't touch the screen's own awareness. */
  takeLeave(): void {
    if (!this.#awareness) return
    const gone = encodeAwarenessUpdate(this.#awareness, [this.#awareness.clientID], new Map())
    this.#connection.sendFrame(MSG.AWARENESS, this.#docId, gone)
  }

  #onUpdate = (change: Record<'added' | 'updated' | 'removed', number[]>, origin: unknown): void => {
    if (origin !== this.#origin) this.#tell([...change.added, ...change.updated, ...change.removed])
  }

  #tell(clients: number[]): void {
    if (this.#isJoined() && this.#awareness)
      this.#connection.sendFrame(MSG.AWARENESS, this.#docId, encodeAwarenessUpdate(this.#awareness, clients))
  }
}
