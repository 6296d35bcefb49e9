// The carrier: brings large pieces of bytes to pages and from them, in a thread of its own.
import { Worker } from 'node:worker_threads'
import { workerFile } from '../workers'
import type { FromCarrier, Part, ToCarrier } from './records'

export type { Part } from './records'

export class Carrier {
  readonly port: Promise<number>
  private readonly takers = new Map<string, (bytes: Uint8Array | null) => void>()
  private readonly worker: Worker

  /** It answers only to this host name, and only pages of this origin. */
  constructor(host: string, origin: string) {
    this.worker = new Worker(workerFile('carrier'), {
      workerData: { host, origin },
      trackUnmanagedFds: false, // the host opens the files that it closes
    })
    this.worker.on('error', error => console.error('[carrier]', error))
    this.port = new Promise(resolve => {
      this.worker.on('message', (message: FromCarrier) => {
        if (message.kind === 'port') return resolve(message.port)
        this.takers.get(message.name)?.(message.bytes)
        this.takers.delete(message.name)
      })
    })
  }

  admit(secret: string): void {
    this.post({ kind: 'admit', secret })
  }

  dismiss(secret: string): void {
    this.post({ kind: 'dismiss', secret })
  }

  offer(secret: string, name: string, parts: Part[]): void {
    this.post({ kind: 'offer', secret, name, parts })
  }

  /** What a page has sent under this name; null when nothing came. */
  take(secret: string, name: string): Promise<Uint8Array | null> {
    return new Promise(resolve => {
      this.takers.set(name, resolve)
      this.post({ kind: 'take', secret, name })
    })
  }

  private post(message: ToCarrier) {
    this.worker.postMessage(message)
  }
}
