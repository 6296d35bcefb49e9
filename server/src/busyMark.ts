// Busy mark: which document the documents thread works at, and since when. It stands in memory that others can read while
// that thread is busy: Yjs takes hours for some short updates, and nothing within the thread could end that.

import { PIECE_BYTES } from '../../src/common/sync/frames'

const ID_BYTES = 36
const TIMES_BYTES = 16
/** A large document takes its time, on a busy server about half of this. It is not to be taken for a short heavy one. */
const MS_PER_MIB = 1000
const MS_PER_THOUSAND_PARTS = 20
/** Nobody has so much patience with one document. */
const MOST_MS = 60_000

/** How long its size explains, for an update of one piece. A larger one holds a single value, which takes no time. */
export const explainedByBytes = (bytes: number): number =>
  (Math.min(bytes, PIECE_BYTES) / 2 ** 20) * MS_PER_MIB

/** The same for a document of so many letters, cells and other parts. Its pictures would excuse anything. */
export const explainedByParts = (parts: number): number =>
  Math.min(MOST_MS, (parts / 1000) * MS_PER_THOUSAND_PARTS)

/** The same in all threads, whatever happens to the computer's clock. */
const now = () => Number(process.hrtime.bigint() / 1_000_000n)

export class BusyMark {
  /** Since when, and how long the document may take for its size. */
  private readonly times: Float64Array
  private readonly id: Uint8Array

  /** `isWatched`: whether anybody asks. */
  constructor(
    readonly memory = new SharedArrayBuffer(TIMES_BYTES + ID_BYTES),
    readonly isWatched = false,
  ) {
    this.times = new Float64Array(memory, 0, 2)
    this.id = new Uint8Array(memory, TIMES_BYTES, ID_BYTES)
  }

  /** `explained`: the milliseconds that its size explains. */
  during<T>(docId: string, explained: number, work: () => T): T {
    this.id.set(Buffer.from(docId.padEnd(ID_BYTES).slice(0, ID_BYTES), 'latin1'))
    this.times[1] = explained
    this.times[0] = now()
    try {
      return work()
    } finally {
      this.times[0] = 0
    }
  }

  /** The document that has held the thread for longer than this, and than its size explains. */
  heldBy(ms: number): string | null {
    const [since, more] = this.times
    return since && now() - since > ms + more ? Buffer.from(this.id).toString('latin1').trim() : null
  }
}
