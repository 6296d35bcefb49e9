// The work on files that is done beside the page.

import { packDeck, unpackDeck } from './nativeFormat'
import { unpackPptx } from './pptx/read'
import { packPptx } from './pptx/write'

export const JOBS = { packDeck, unpackDeck, packPptx, unpackPptx }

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
