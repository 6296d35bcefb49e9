// Busy mark: which document the documents thread works at, and since when. It stands in memory that others can read while
// that thread is busy: Yjs takes hours for some short updates, and nothing within the thread could end that.

const ID_BYTES = 36

export class BusyMark {
  private readonly since: Float64Array
  private readonly id: Uint8Array

  constructor(readonly memory = new SharedArrayBuffer(8 + ID_BYTES)) {
    this.since = new Float64Array(memory, 0, 1)
    this.id = new Uint8Array(memory, 8, ID_BYTES)
  }

  during<T>(docId: string, work: () => T): T {
    this.id.set(Buffer.from(docId.padEnd(ID_BYTES).slice(0, ID_BYTES), 'latin1'))
    this.since[0] = Date.now()
    try {
      return work()
    } finally {
      this.since[0] = 0
    }
  }

  /** The document that has held the thread for longer than this. */
  heldBy(ms: number): string | null {
    const since = this.since[0]
    return since && Date.now() - since > ms ? Buffer.from(this.id).toString('latin1').trim() : null
  }
}
