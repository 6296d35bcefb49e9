// Holds the pictures of a film to 30 a second. Of those painted within one frame's time the last counts.

const FRAME_MS = 1000 / 30

/** `at` is in ms since the epoch. */
type Emit = (jpeg: Buffer, at: number) => void

export class FramePacer {
  private held: { jpeg: Buffer; at: number; slot: number } | null = null
  private sentSlot = -1
  private latest = 0
  private timer: NodeJS.Timeout | undefined

  constructor(private readonly emit: Emit) {}

  add(jpeg: Buffer, at: number): void {
    if (at < this.latest) return // the browser encodes several at once
    this.latest = at
    const painted = Math.floor(at / FRAME_MS)
    if (this.held && painted > this.held.slot) this.flush()
    // One that comes too late for its frame may be the last for long: it takes the next.
    const slot = Math.max(painted, this.sentSlot + 1)
    this.held = { jpeg, slot, at: Math.max(at, Math.ceil(slot * FRAME_MS)) }
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.flush(), 2 * FRAME_MS)
  }

  flush(): void {
    const { held } = this
    clearTimeout(this.timer)
    if (!held) return
    this.held = null
    this.sentSlot = held.slot
    this.emit(held.jpeg, held.at)
  }
}
