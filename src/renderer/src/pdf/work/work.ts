// Handing work on a PDF's objects to a worker, one job after the other: each may need several times the file's size.

import type { JobHelp, JobInput, JobName, JobResult } from '../model/jobs'
import { print } from './print'

type Help = Omit<JobHelp, 'embeddable' | 'setInFrames'>

export type ToWorker =
  | { kind: 'job'; name: JobName; input: unknown[] }
  | { kind: 'help'; call: number; value: unknown }
  | { kind: 'help'; call: number; error: string }
export type FromWorker =
  | { kind: 'help'; call: number; name: keyof Help; args: unknown[] }
  | { kind: 'done'; result: unknown }
  | { kind: 'done'; error: string }

const IDLE_MS = 20_000
const LARGE = 16 * 1024 * 1024 // after files from this size on, the worker and its memory go at once

let worker: Worker | null = null
let queue: Promise<unknown> = Promise.resolve()
let rest: ReturnType<typeof setTimeout> | undefined

const noHelp = () => Promise.reject(new Error('no help for this job'))
const PRINTER_ALONE: Help = {
  print,
  readText: noHelp,
  drawPicture: noHelp,
  readWords: noHelp,
  countHiding: noHelp,
}

/** Fails with the job's own error: "last_page", "bad_order", "bad_image", or what the library says. */
export function work<Name extends JobName>(
  name: Name,
  input: JobInput<Name>,
  help: Help = PRINTER_ALONE,
): Promise<JobResult<Name>> {
  const job = queue.then(() => run(name, input, help))
  queue = job.catch(() => null) // the caller hears of it; the next job runs all the same
  return job as Promise<JobResult<Name>>
}

const sizeOf = (value: unknown): number =>
  value instanceof Blob
    ? value.size
    : Array.isArray(value)
      ? value.reduce((sum: number, item) => sum + sizeOf(item), 0)
      : 0

async function run(name: JobName, input: readonly unknown[], help: Help): Promise<unknown> {
  clearTimeout(rest)
  worker ??= new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  const current = worker
  const send = (message: ToWorker, transfer: Transferable[] = []) =>
    current.postMessage(message, { transfer })
  try {
    return await new Promise((resolve, reject) => {
      current.onmessage = ({ data }: MessageEvent<FromWorker>) => {
        if (data.kind === 'help') void answer(data, help, send)
        else if ('error' in data) reject(new Error(data.error))
        else resolve(data.result)
      }
      current.onerror = event => {
        stop()
        reject(new Error(event.message || 'the PDF worker stopped'))
      }
      send({ kind: 'job', name, input: [...input] })
    })
  } finally {
    if (sizeOf(input) > LARGE) stop()
    else rest = setTimeout(stop, IDLE_MS)
  }
}

async function answer(
  { call, name, args }: FromWorker & { kind: 'help' },
  help: Help,
  send: (message: ToWorker) => void,
): Promise<void> {
  try {
    const value = await (help[name] as (...args: unknown[]) => Promise<unknown>)(...args)
    send({ kind: 'help', call, value })
  } catch (error) {
    send({ kind: 'help', call, error: error instanceof Error ? error.message : String(error) })
  }
}

function stop(): void {
  worker?.terminate()
  worker = null
}
