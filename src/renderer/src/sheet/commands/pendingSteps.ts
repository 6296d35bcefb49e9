// Steps of this window that are still being worked out. What the user does meanwhile comes after them, as after short ones.

/** Once the page has been drawn with what changed now. */
export const painted = () =>
  new Promise<void>(resolve => {
    requestAnimationFrame(() => requestAnimationFrame(() => resolve()))
    setTimeout(resolve, 100) // a hidden window has no frames
  })

export class PendingSteps {
  #count = 0
  #areDone = true
  #waiting: (() => void)[] = []
  /** Called when the last one has ended, with whether all of them were carried out. */
  onEnd: ((areDone: boolean) => void) | null = null

  get any(): boolean {
    return this.#count > 0
  }

  /** Answers the function that ends the step. */
  begin(): (isDone: boolean) => void {
    this.#count++
    return isDone => {
      this.#areDone &&= isDone
      if (--this.#count) return
      const areDone = this.#areDone
      this.#areDone = true
      for (const resolve of this.#waiting.splice(0)) resolve()
      this.onEnd?.(areDone)
    }
  }

  /** Null when there is none. */
  ended(): Promise<void> | null {
    return this.any ? new Promise(resolve => this.#waiting.push(resolve)) : null
  }
}
