// A clock that can be paused and set back.

export class Stopwatch {
  #startedAt = performance.now()
  #pausedAt: number | null = null

  get isPaused(): boolean {
    return this.#pausedAt !== null
  }

  get seconds(): number {
    return ((this.#pausedAt ?? performance.now()) - this.#startedAt) / 1000
  }

  setPaused(paused: boolean): void {
    const now = performance.now()
    this.#startedAt += now - (this.#pausedAt ?? now)
    this.#pausedAt = paused ? now : null
  }

  /** One that is paused stays so. */
  reset(): void {
    this.#startedAt = this.#pausedAt ?? performance.now()
  }
}
