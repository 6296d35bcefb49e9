// What the speaker's pointer does on the slide at this moment. Every picture of the slide draws it.

import type { StagePoint } from '../ink'
import type { ShowStroke } from './records'

export interface Pointed {
  /** Being drawn; it joins the slide's ink when the pointer is lifted. */
  stroke?: ShowStroke
  laser?: StagePoint
}

/** Apart from the show's state: a move redraws the ink and nothing else. */
export class Pointing {
  state: Pointed = {}
  readonly #listeners = new Set<() => void>()

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  set = (state: Pointed): void => {
    this.state = state
    for (const listener of this.#listeners) listener()
  }
}
