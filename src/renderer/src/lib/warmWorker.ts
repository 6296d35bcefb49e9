// A worker that stays for a while: one that has read or written before does it three times as fast as a new one.

const IDLE_MS = 60_000

/** Does one thing after the other. */
export class WarmWorker<Message, Answer> {
  private worker: Worker | null = null
  private queue: Promise<unknown> = Promise.resolve()
  private idle: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly start: () => Worker) {}

  /** Fails with "too_slow" after `limit` ms, and with "too_large" when the answer does not fit into the page. */
  ask(message: Message, limit?: number, transfer: Transferable[] = []): Promise<Answer> {
    const answer = this.queue.then(() => this.send(message, transfer, limit))
    const done = () => undefined // whoever asked hears of a failure; the next one is asked all the same
    this.queue = answer.then(done, done)
    return answer
  }

  private async send(message: Message, transfer: Transferable[], limit?: number): Promise<Answer> {
    clearTimeout(this.idle)
    this.worker ??= this.start()
    const { worker } = this
    let timer: ReturnType<typeof setTimeout> | undefined
    try {
      return await new Promise<Answer>((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<Answer>) => resolve(data)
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
      this.idle = setTimeout(() => this.stop(), IDLE_MS)
    }
  }

  private stop(): void {
    this.worker?.terminate()
    this.worker = null
  }
}
