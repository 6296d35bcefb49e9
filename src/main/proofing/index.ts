// Proofing: spelling, thesaurus, protection hash and translation, as pages ask for them.
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Host, Service } from '../host'
import { resource } from '../resources'
import { workerFile } from '../workers'
import type { Jobs, Outcome, Task, ThreadData } from './thread'
import { translate } from './translation'

/**
 * The two ends of a promise given out by `ask`, kept until its answer comes or the worker exits.
 */
interface Waiting {
  resolve: (answer: any) => void
  reject: (error: Error) => void
}

/** Started by the first question; after a crash by the next one. */
class ProofingThread {
  private worker: Worker | null = null
  /**
   * Counts on across restarts of the worker, so an id is not used twice.
   */
  private lastId = 0

  constructor(private readonly data: ThreadData) {}

  /**
   * Questions may overlap: each is entered under its id before it is posted, and the answer finds
   * its promise by that id, whatever the order.
   */
  ask<J extends keyof Jobs>(job: J, ...args: Parameters<Jobs[J]>): Promise<Awaited<ReturnType<Jobs[J]>>> {
    this.worker ??= this.start()
    const task: Task = { id: ++this.lastId, job, args }
    return new Promise((resolve, reject) => {
      this.waiting.set(task.id, { resolve, reject })
      this.worker!.postMessage(task)
    })
  }

  private readonly waiting = new Map<number, Waiting>()

  private start(): Worker {
    const worker = new Worker(workerFile('proofing'), { workerData: this.data })
    worker.on('message', (outcome: Outcome) => {
      const asked = this.waiting.get(outcome.id)
      this.waiting.delete(outcome.id)
      if ('error' in outcome) asked?.reject(new Error(outcome.error))
      else asked?.resolve(outcome.answer)
    })
    // Only logged here. A worker that fails with an uncaught error also exits, and the promises
    // are settled there.
    worker.on('error', error => console.error('[proofing]', error))
    // Questions still open would otherwise wait forever. They are rejected, not asked again;
    // clearing `worker` lets the next `ask` start a new one.
    worker.on('exit', () => {
      this.worker = null
      for (const { reject } of this.waiting.values()) reject(new Error('proofing has stopped'))
      this.waiting.clear()
    })
    return worker
  }
}

/**
 * Registering the handlers does not start the worker yet.
 */
export const proofingService: Service = ({ door, folder, windows }: Host) => {
  const thread = new ProofingThread({
    lists: resource('dict'),
    ownWords: join(folder, 'personal-dictionary.json'),
  })

  door.handle('spell:check', (_guest, words) => thread.ask('check', words))
  door.handle('spell:suggest', (_guest, word) => thread.ask('suggest', word))
  door.handle('spell:add', (_guest, word) => thread.ask('add', word))
  door.handle('thesaurus:lookup', (_guest, word) => thread.ask('lookUp', String(word)))
  door.handle('protect:hash', (guest, password, salt) => {
    // Word windows get the hash made from the older key's text, with `plain` beside it; others,
    // also a guest without a known window, get the ordinary one. The 100,000 rounds run in the
    // worker, so the host's thread stays free.
    const kind = windows.ofGuest(guest)?.app === 'word' ? 'wordProtectionHash' : 'protectionHash'
    return thread.ask(kind, String(password), salt)
  })
  // The only request here that does not go through the worker.
  door.handle('translate:text', (_guest, text, from, to) => translate(text, from, to))
}
