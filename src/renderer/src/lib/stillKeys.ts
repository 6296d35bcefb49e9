// A dialog that comes up when some work has ended, while its user has gone on typing, waits until he pauses: none of his keys shall
// answer it, or be lost in it.

const STILL_MS = 1000

export class StillKeys {
  #last = Number.NEGATIVE_INFINITY

  /** Watches the keys from now on: what was pressed before the work is followed by what it asks. */
  constructor() {
    globalThis.window?.addEventListener('keydown', this.#onKey, true)
  }

  #onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, altKey, metaKey } = event
    const isCommand = (ctrlKey || altKey || metaKey) && !event.getModifierState('AltGraph')
    if (!isCommand && !/^F\d+$/.test(key)) this.#last = performance.now()
  }

  async wait(): Promise<void> {
    const left = () => this.#last + STILL_MS - performance.now()
    while (left() > 0) await new Promise(done => setTimeout(done, left()))
  }

  end(): void {
    globalThis.window?.removeEventListener('keydown', this.#onKey, true)
  }
}
