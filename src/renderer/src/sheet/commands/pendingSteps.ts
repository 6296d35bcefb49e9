// Steps of this window that are still being worked out. What the user does meanwhile comes after them, as after short ones,
// and so do rows and columns that others move.

import { holdMoves } from '../../../../common/sync'
import type { SheetController } from './controller'

export class PendingSteps {
  #count = 0
  #areDone = true
  #waiting: (() => void)[] = []
  #release: (() => void) | null = null
  /** Called when the last one has ended, with whether all of them were carried out. */
  onEnd: ((areDone: boolean) => void) | null = null

  constructor(private readonly ctl: SheetController) {}

  get any(): boolean {
    return this.#count > 0
  }

  /** Answers the function that ends the step. */
  begin(): (isDone: boolean) => void {
    if (!this.#count++) this.#release = holdMoves(this.ctl.book.ydoc)
    return isDone => {
      this.#areDone &&= isDone
      if (--this.#count) return
      this.#release?.()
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
