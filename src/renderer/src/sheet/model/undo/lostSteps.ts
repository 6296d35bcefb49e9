// Lost steps: whoever takes a step back whose cells others have deleted finds nothing to write. Once these bring the cells back,
// that is done, and can be repeated with the rest of the step; so it is with a step that is repeated.

import type * as Y from 'yjs'
import { type Edit, hasMoved } from './edits'
import { type Change, isMove } from './rebasing'
import type { Step, Timeline } from './timeline'

export type Way = 'undo' | 'redo'

export const otherWay = (way: Way): Way => (way === 'undo' ? 'redo' : 'undo')

export interface LostStep {
  /** Which way it was taken back. */
  way: Way
  /** What it wrote in these cells, with all that others have changed since; the whole step where it moved cells itself. */
  part: Timeline
  /** What stands for it among the steps by now; none is left of it once others were made in its place. */
  step: Step
  /** Unless its user has gone the other way again since. */
  isBack: boolean
}

/** How many are remembered. */
const MOST = 50

export class LostSteps {
  #all: LostStep[] = []
  #isAsked = false

  /** `finish` gets steps once all their cells are there. */
  constructor(
    private readonly ydoc: Y.Doc,
    private readonly finish: (lost: readonly LostStep[]) => void,
  ) {}

  get size(): number {
    return this.#all.length
  }

  /** The timelines of which others' changes have to be told. */
  get timelines(): Timeline[] {
    return this.#all.map(({ part }) => part)
  }

  /** A step was taken back or repeated: another one stands for it now, which leads the other way. */
  replayed(way: Way, part: Timeline | null, before: Step, step: Step): void {
    const known = this.#all.find(lost => lost.step === before)
    this.wrote(step.edits, known)
    if (known) Object.assign(known, { step, isBack: !known.isBack })
    else if (part) this.#all = [...this.#all, { way, part, step, isBack: true }].slice(-MOST)
  }

  /** Its user has gone on. Where cells have moved before or since, a step no longer tells where its own stand. */
  wrote(edits: readonly Edit[], but?: LostStep): void {
    const isAnywhere = hasMoved(edits)
    this.#all = this.#all.filter(lost => lost === but || !(isAnywhere || hasMoved(lost.part.last?.edits)))
  }

  /** Others have changed something: their change has to be complete before any cell is written. */
  follow(changes: readonly Change[]): void {
    const hasReturned = changes.some(
      change => isMove(change) && change.move.kind === 'shift' && change.move.count > 0,
    )
    if (this.#isAsked || !this.#all.length || !hasReturned) return
    this.#isAsked = true
    this.ydoc.once('afterAllTransactions', () => {
      this.#isAsked = false
      const back = this.#all.filter(({ part }) => !part.isLastLost())
      this.#all = this.#all.filter(lost => !back.includes(lost))
      if (back.length) this.finish(back)
    })
  }

  clear(): void {
    this.#all = []
  }
}
