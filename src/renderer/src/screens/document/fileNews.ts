// What the document's file has: the window that writes it tells the others of this computer that show the document.

import * as Y from 'yjs'

/** Writers' clocks count what they wrote, not what they deleted. */
const isWithin = (some: Y.Snapshot, all: Y.Snapshot) =>
  [...some.sv].every(([client, clock]) => clock <= (all.sv.get(client) ?? 0)) &&
  [...some.ds.clients].every(([client, ranges]) =>
    ranges.every(({ clock, len }) => {
      for (let at = clock; at < clock + len; at++)
        if (!Y.isDeleted(all.ds, Y.createID(client, at))) return false
      return true
    }),
  )

export class FileNews {
  readonly #channel: BroadcastChannel
  #held = Y.emptySnapshot
  readonly #changed = Y.createSnapshot(Y.createDeleteSet(), new Map())

  /** `onWritten`: another window has written the file, with all that was changed in this one. */
  constructor(name: string, onWritten: () => void) {
    this.#channel = new BroadcastChannel(name)
    this.#channel.onmessage = ({ data }: MessageEvent<Uint8Array>) => {
      this.#held = Y.decodeSnapshot(data)
      if (isWithin(this.#changed, this.#held)) onWritten()
    }
  }

  /** Whether a change is not in the file: another window's may come here later than the news of its file. */
  lacks({ beforeState, afterState, deleteSet }: Y.Transaction): boolean {
    const brought = [...afterState].filter(([client, clock]) => clock > (beforeState.get(client) ?? 0))
    if (isWithin(Y.createSnapshot(deleteSet, new Map(brought)), this.#held)) return false
    const { sv, ds } = this.#changed
    for (const [client, clock] of brought) sv.set(client, clock)
    for (const [client, ranges] of deleteSet.clients) {
      const known = ds.clients.get(client)
      if (known) for (const range of ranges) known.push(range)
      else ds.clients.set(client, [...ranges])
    }
    return true
  }

  /** The file was written from here, when the document was as in this snapshot. */
  tell(held: Uint8Array): void {
    this.#channel.postMessage(held)
  }

  close(): void {
    this.#channel.close()
  }
}
