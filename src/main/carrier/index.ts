// The carrier: brings large pieces of bytes to pages and from them, in a thread of its own.
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { holdPort } from '../heldPort'
import { threadSocket } from '../instance'
import { workerFile } from '../workers'
import type { CarrierStart, FromCarrier, Part, ToCarrier } from './records'

export type { Part } from './records'

const RESTART_MS = 200

export class Carrier {
  readonly port: Promise<number>
  private readonly takers = new Map<string, (bytes: Uint8Array | null) => void>()
  private readonly tickets = new Set<string>()
  private readonly start: CarrierStart
  private worker: Worker

  /** It answers only to this host name, and only pages of this origin. */
  constructor(host: string, origin: string) {
    this.start = { host, origin, socket: threadSocket('carrier') }
    this.worker = this.startThread()
    this.port = once(this.worker, 'message').then(() => holdPort(0, this.start.socket))
  }

  admit(ticket: string): void {
    this.tickets.add(ticket)
    this.post({ kind: 'admit', ticket })
  }

  dismiss(ticket: string): void {
    this.tickets.delete(ticket)
    this.post({ kind: 'dismiss', ticket })
  }

  offer(ticket: string, name: string, parts: Part[]): void {
    this.post({ kind: 'offer', ticket, name, parts })
  }

  /** What a page has sent under this name; null when nothing came. */
  take(ticket: string, name: string): Promise<Uint8Array | null> {
    return new Promise(resolve => {
      this.takers.set(name, resolve)
      this.post({ kind: 'take', ticket, name })
    })
  }

  private startThread(): Worker {
    const worker = new Worker(workerFile('carrier'), {
      workerData: this.start,
      trackUnmanagedFds: false, // the host opens the files that it closes
    })
    worker.on('error', error => console.error('[carrier]', error))
    worker.on('exit', () => setTimeout(() => this.restart(), RESTART_MS))
    worker.on('message', (message: FromCarrier) => {
      if (message.kind !== 'taken') return
      this.takers.get(message.name)?.(message.bytes)
      this.takers.delete(message.name)
    })
    return worker
  }

  /** What was on its way is lost, and whoever waits for it is told. */
  private restart() {
    for (const taker of this.takers.values()) taker(null)
    this.takers.clear()
    this.worker = this.startThread()
    for (const ticket of this.tickets) this.post({ kind: 'admit', ticket })
  }

  private post(message: ToCarrier) {
    this.worker.postMessage(message)
  }
}
