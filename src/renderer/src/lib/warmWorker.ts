// A worker that stays for a while: one that has read or written before does it three times as fast as a new one.

const IDLE_MS = 60_000
/** What takes longer leaves a worker full of memory, which all workers of a page share with it: that one ends at once. */
const LONG_WORK_MS = 4000

/** Whoever asked has given it up. */
export class GivenUp extends Error {}

export interface Watch {
  /** How much is done, from 0 to 1. */
  tell: (done: number) => void
  /** Ends the work. */
  signal: AbortSignal
}

/** Does one thing after the other. A number that the worker sends before its answer tells how much is done. */
export class WarmWorker<Message, Answer> {
  private worker: Worker | null = null
  private queue: Promise<unknown> = Promise.resolve()
  private idle: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly start: () => Worker) {}

  /** Fails with "too_slow" after `limit` ms, and with "too_large" when the answer does not fit into the page. */
  ask(message: Message, limit?: number, transfer: Transferable[] = [], watch?: Watch): Promise<Answer> {
    const answer = this.queue.then(() => this.send(message, transfer, limit, watch))
    const done = () => undefined // whoever asked hears of a failure; the next one is asked all the same
    this.queue = answer.then(done, done)
    return answer
  }

  private async send(
    message: Message,
    transfer: Transferable[],
    limit?: number,
    watch?: Watch,
  ): Promise<Answer> {
    if (watch?.signal.aborted) throw new GivenUp()
    clearTimeout(this.idle)
    const started = performance.now()
    this.worker ??= this.start()
    const { worker } = this
    let timer: ReturnType<typeof setTimeout> | undefined
    try {
      return await new Promise<Answer>((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<Answer | number>) => {
          if (typeof data === 'number') watch?.tell(data)
          else resolve(data)
        }
        watch?.signal.addEventListener('abort', () => reject(new GivenUp()), { once: true })
        worker.onerror = event => reject(new Error(event.message || 'the worker stopped'))
        worker.onmessageerror = () => reject(new Error('too_large'))
        if (limit) timer = setTimeout(() => reject(new Error('too_slow')), limit)
        worker.postMessage(message, transfer)
      })
    } catch (error) {
      this.stop()
      throw error
    } finally {
      clearTimeout(timer)
      const isLong = performance.now() - started > LONG_WORK_MS
      this.idle = setTimeout(() => this.stop(), isLong ? 0 : IDLE_MS)
    }
  }

  private stop(): void {
    this.worker?.terminate()
    this.worker = null
  }
}
