// Order: what each window has heard of one document, and whose change comes next.
//
// Letters that two type at once can be merged, but not a row that one inserts above a cell in which another is typing. So a
// change that moves things is taken only from a window that had heard everything, and after it nothing from one that has not
// heard of it. Nor can two records be merged that were begun in one free row: after the first, none is begun by a window that has
// not heard of it. Such a window asks for what it lacks, puts both into one order, and has the next turn.

import type { InTurn } from '../../src/common/sync/messages'

interface Place {
  /** Updates that were sent to the window, the last one that moved things, and the last that did so or began something. */
  sent: number
  moved: number
  begun: number
  /** Changes of its own that were taken since its last exchange. */
  taken: number
  /** The turn was taken from it before it could use it. */
  isSlow: boolean
  /** Windows of earlier versions know only of changes that move things. */
  knowsBegun: boolean
}

/** A window that was lost on the way keeps the others waiting no longer than this, in milliseconds. */
const MOST_HELD = 20_000
/** Nor than this, where it merely began something. One that comes back too late has the longer time then. */
const BRIEFLY_HELD = 3000

export class Order<Window> {
  readonly #places = new Map<Window, Place>()
  #waiting: { window: Window; work: () => Promise<void> }[] = []
  #isBusy = false
  #holder: Window | null = null
  #timer: ReturnType<typeof setTimeout> | undefined

  get windows(): Window[] {
    return [...this.#places.keys()]
  }

  enter(window: Window, knowsBegun = true): void {
    this.#places.set(window, { sent: 0, moved: 0, begun: 0, taken: 0, isSlow: false, knowsBegun })
  }

  /** False when it was not there. */
  leave(window: Window): boolean {
    this.release(window)
    return this.#places.delete(window)
  }

  /** To be called for each update that goes to the window. */
  send(window: Window, inTurn: InTurn = null): void {
    const place = this.#places.get(window)
    if (!place) return
    place.sent++
    if (inTurn) place.begun = place.sent
    if (inTurn === 'moves') place.moved = place.sent
  }

  #knowsBegun(window: Window | undefined): boolean {
    return (window && this.#places.get(window)?.knowsBegun) ?? true
  }

  /** What a change is, as its window says. Any change of an earlier version may begin something. */
  saidBy(window: Window, inTurn: InTurn): InTurn {
    return inTurn ?? (this.#knowsBegun(window) ? null : 'begins')
  }

  /** What a window is told of that. Two of earlier versions part by themselves what both have begun. */
  toldTo(window: Window, inTurn: InTurn, sender?: Window): InTurn {
    if (inTurn !== 'begins' || this.#knowsBegun(window)) return inTurn
    return this.#knowsBegun(sender) ? 'moves' : null
  }

  takenFrom(window: Window): number {
    return this.#places.get(window)?.taken ?? 0
  }

  take(window: Window): void {
    const place = this.#places.get(window)
    if (!place) return
    place.taken++
    place.isSlow = false
  }

  /** It is being told all that it lacks. */
  answer(window: Window): void {
    const place = this.#places.get(window)
    if (place) place.taken = 0
  }

  /** Whether a change was made without knowing what it has to know, after so many updates had come in. */
  isLate(window: Window, heard: number, inTurn: InTurn): boolean {
    const place = this.#places.get(window)
    if (!place || window === this.#holder) return false
    return heard < { moves: place.sent, begins: place.begun, plain: place.moved }[inTurn ?? 'plain']
  }

  /** One after the other; while a window holds the turn, only what it asks for. */
  inTurn<T>(window: Window, work: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ window, work: () => work().then(resolve, reject) })
      this.#next()
    })
  }

  hold(window: Window, isBrief = false): void {
    const place = this.#places.get(window)
    this.#holder = window
    clearTimeout(this.#timer)
    const end = () => {
      if (place) place.isSlow = true
      this.release(window)
    }
    this.#timer = setTimeout(end, isBrief && !place?.isSlow ? BRIEFLY_HELD : MOST_HELD)
    this.#timer.unref()
  }

  release(window: Window): void {
    if (this.#holder !== window) return
    clearTimeout(this.#timer)
    this.#holder = null
    this.#next()
  }

  #next(): void {
    if (this.#isBusy) return
    const at = this.#waiting.findIndex(({ window }) => !this.#holder || window === this.#holder)
    if (at < 0) return
    const [{ work }] = this.#waiting.splice(at, 1)
    this.#isBusy = true
    void work().then(() => {
      this.#isBusy = false
      this.#next()
    })
  }
}
