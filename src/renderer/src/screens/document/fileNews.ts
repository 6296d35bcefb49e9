// What the document's file has: the window that writes it tells the others of this computer that show the document.

import type * as Y from 'yjs'

/** Up to where each writer's changes go. */
type Clocks = ReadonlyMap<number, number>

const isWithin = (some: Clocks, all: Clocks) =>
  [...some].every(([client, clock]) => clock <= (all.get(client) ?? 0))

export class FileNews {
  readonly #channel: BroadcastChannel
  #held: Clocks = new Map()
  readonly #changed = new Map<number, number>()

  /** `onWritten`: another window has written the file, with all that was changed in this one. */
  constructor(name: string, onWritten: () => void) {
    this.#channel = new BroadcastChannel(name)
    this.#channel.onmessage = ({ data }: MessageEvent<Clocks>) => {
      this.#held = data
      if (isWithin(this.#changed, data)) onWritten()
    }
  }

  /** Whether a change is not in the file: another window's may come here later than the news of its file. */
  lacks({ beforeState, afterState }: Y.Transaction): boolean {
    const brought = new Map(
      [...afterState].filter(([client, clock]) => clock > (beforeState.get(client) ?? 0)),
    )
    if (brought.size && isWithin(brought, this.#held)) return false
    for (const [client, clock] of brought) this.#changed.set(client, clock)
    return true
  }

  /** The file was written from here. */
  tell(held: Clocks): void {
    this.#channel.postMessage(held)
  }

  close(): void {
    this.#channel.close()
  }
}
