// Reading and writing presentation files without holding up the page.

import { WarmWorker } from '../../lib/warmWorker'
import type { DeckData } from '../model'
import type { JOBS, JobAnswer, JobMessage, JobName } from './jobs'

const LONGEST_MS = 120_000

const worker = new WarmWorker<JobMessage, JobAnswer>(
  () => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }),
)

/** Fails with the message of the job's own error. */
export async function work<Name extends JobName>(name: Name, ...args: Parameters<(typeof JOBS)[Name]>) {
  const answer =
    typeof Worker === 'undefined'
      ? await (await import('./jobs')).runJob({ name, args })
      : await worker.ask({ name, args }, LONGEST_MS)
  if ('fault' in answer) throw new Error(answer.fault)
  return answer.result as Awaited<ReturnType<(typeof JOBS)[Name]>>
}

export const writeDodoSlide = (deck: DeckData, title: string): Promise<Uint8Array> =>
  work('packDeck', deck, title)

export const readDodoSlide = (data: Uint8Array): Promise<DeckData> => work('unpackDeck', data)
