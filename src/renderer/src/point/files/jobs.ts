// The work on files that is done beside the page.

import { packDeck, unpackDeck } from './nativeFormat'
import { savedPptx } from './pptx/original'
import { unpackPptx } from './pptx/read'

export const JOBS = { packDeck, unpackDeck, packPptx: savedPptx, unpackPptx }

export type JobName = keyof typeof JOBS

export interface JobMessage {
  name: JobName
  args: unknown[]
}

export type JobAnswer = { result: unknown } | { fault: string }

export async function runJob({ name, args }: JobMessage): Promise<JobAnswer> {
  try {
    return { result: await (JOBS[name] as (...args: unknown[]) => unknown)(...args) }
  } catch (error) {
    return { fault: error instanceof Error ? error.message : String(error) }
  }
}
