// Turns: jobs that run one after another, each on what the one before left.

export class Turns {
  private last: Promise<unknown> = Promise.resolve()

  /** A job that fails tells its own caller; the next one runs all the same. */
  take<T>(job: () => Promise<T>): Promise<T> {
    const turn = this.last.then(job)
    this.last = turn.catch(() => undefined)
    return turn
  }
}
