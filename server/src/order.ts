// Order: what each window has heard of one document, and whose change comes next.
//
// Letters that two type at once can be merged, but not a row that one inserts above a cell in which another is typing. So a
// change that moves things is taken only from a window that had heard everything, and after it nothing from one that has not
// heard of it. Such a window asks for what it lacks, puts both into one order, and has the next turn.

interface Place {
  /** Updates that were sent to the window, and the last one that moved things. */
  sent: number
  moved: number
  /** Changes of its own that were taken since its last exchange. */
  taken: number
}

/** A window that was lost on the way keeps the others waiting no longer than this, in milliseconds. */
const MOST_HELD = 20_000

export class Order<Window> {
  readonly #places = new Map<Window, Place>()
  #waiting: { window: Window; work: () => Promise<void> }[] = []
  #isBusy = false
  #holder: Window | null = null
  #timer: ReturnType<typeof setTimeout> | undefined

  get windows(): Window[] {
    return [...this.#places.keys()]
  }

  enter(window: Window): void {
    this.#places.set(window, { sent: 0, moved: 0, taken: 0 })
  }

  /** False when it was not there. */
  leave(window: Window): boolean {
    this.release(window)
    return this.#places.delete(window)
  }

  /** To be called for each update that goes to the window. */
  send(window: Window, isMove = false): void {
    const place = this.#places.get(window)
    if (!place) return
    place.sent++
    if (isMove) place.moved = place.sent
  }

  takenFrom(window: Window): number {
    return this.#places.get(window)?.taken ?? 0
  }

  take(window: Window): void {
    const place = this.#places.get(window)
    if (place) place.taken++
  }

  /** It is being told all that it lacks. */
  answer(window: Window): void {
    const place = this.#places.get(window)
    if (place) place.taken = 0
  }

  /** Whether a change was made without knowing what it has to know, after so many updates had come in. */
  isLate(window: Window, heard: number, isMove: boolean): boolean {
    const place = this.#places.get(window)
    return !!place && window !== this.#holder && heard < (isMove ? place.sent : place.moved)
  }

  /** One after the other; while a window holds the turn, only what it asks for. */
  inTurn<T>(window: Window, work: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ window, work: () => work().then(resolve, reject) })
      this.#next()
    })
  }

  hold(window: Window): void {
    this.#holder = window
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.release(window), MOST_HELD)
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
