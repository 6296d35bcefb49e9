// The worker that changes PDFs.

import { framed } from '../model/framed'
import { JOBS, type JobHelp } from '../model/jobs'
import { embeddable } from './pictures'
import type { FromWorker, ToWorker } from './work'

const waiting = new Map<number, (answer: ToWorker & { kind: 'help' }) => void>()
let lastCall = 0

const post = (message: FromWorker, transfer: Transferable[] = []) => self.postMessage(message, { transfer })

/** Asks the page, which alone has the renderer and the host. */
const ask =
  (name: (FromWorker & { kind: 'help' })['name']) =>
  (...args: unknown[]) =>
    new Promise<any>((resolve, reject) => {
      const call = ++lastCall
      waiting.set(call, answer =>
        'error' in answer ? reject(new Error(answer.error)) : resolve(answer.value),
      )
      post({ kind: 'help', call, name, args })
    })

const help: JobHelp = {
  print: ask('print'),
  readText: ask('readText'),
  drawPicture: ask('drawPicture'),
  readWords: ask('readWords'),
  countHiding: ask('countHiding'),
  embeddable,
  setInFrames: async texts => texts.map(text => framed(text, 0)),
}

self.onmessage = async ({ data }: MessageEvent<ToWorker>) => {
  if (data.kind === 'help') {
    waiting.get(data.call)?.(data)
    waiting.delete(data.call)
    return
  }
  try {
    const job = JOBS[data.name] as (help: JobHelp, ...input: unknown[]) => Promise<unknown>
    const result = await job(help, ...data.input)
    const bytes = (result as { bytes?: Uint8Array } | null)?.bytes
    post({ kind: 'done', result }, bytes ? [bytes.buffer] : [])
  } catch (error) {
    post({ kind: 'done', error: error instanceof Error ? error.message : String(error) })
  }
}
