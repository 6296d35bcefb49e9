// Reading and writing presentation files without holding up the page.

import { WarmWorker } from '../../lib/warmWorker'
import type { Carried } from '../../office'
import type { DeckData } from '../model'
import type { JOBS, JobAnswer, JobMessage, JobName } from './jobs'
import type { DeckFile } from './nativeFormat'
import type { PptxFile } from './pptx/write'

/**
 * Two minutes, passed to the worker along with each job.
 */
const LONGEST_MS = 120_000

/**
 * Takes a function, so creating the worker is left to `WarmWorker`. The bundler recognises a
 * worker by this literal `new URL` form.
 */
const worker = new WarmWorker<JobMessage, JobAnswer>(
  () => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }),
)

type Arguments<Name extends JobName> = Parameters<(typeof JOBS)[Name]>

/**
 * Where there is no `Worker`, the same `runJob` runs in this thread and `transfer` is ignored.
 * Either way an error comes back as a `fault` in the answer and is thrown again here, with its
 * message alone.
 */
async function ask<Name extends JobName>(name: Name, args: Arguments<Name>, transfer: Transferable[] = []) {
  const answer =
    typeof Worker === 'undefined'
      ? await (await import('./jobs')).runJob({ name, args })
      : await worker.ask({ name, args }, LONGEST_MS, transfer)
  if ('fault' in answer) throw new Error(answer.fault)
  return answer.result as Awaited<ReturnType<(typeof JOBS)[Name]>>
}

/** Fails with the message of the job's own error. */
export const work = <Name extends JobName>(name: Name, ...args: Arguments<Name>) => ask(name, args)

export const writeDodoSlide = (file: DeckFile, title: string): Promise<Uint8Array> =>
  work('packDeck', file, title)

/** `rtl` is the direction of boxes that have none of their own. */
export async function writePptx(
  deck: DeckData,
  title: string,
  rtl: boolean,
  asShow = false,
  carried?: Carried,
): Promise<PptxFile> {
  const { preparePptx } = await import('./pptx/write/prepare')
  const prepared = await preparePptx(deck, !!carried?.asRead)
  // Decoded media move to the worker instead of being copied, so `prepared.decoded` is unusable
  // here afterwards. The buffers must all differ: a transfer list with a duplicate is refused.
  const buffers = [...(prepared.decoded?.values() ?? [])].map(({ bytes }) => bytes.buffer)
  return ask('packPptx', [{ ...prepared, carried, title, rtl, asShow }], buffers)
}

export const readDodoSlide = (data: Uint8Array): Promise<DeckFile> => work('unpackDeck', data)
