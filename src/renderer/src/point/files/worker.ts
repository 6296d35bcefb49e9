// The worker that reads and writes presentation files.

import '../../lib/yjs'
import { type JobMessage, runJob } from './jobs'

self.onmessage = async ({ data }: MessageEvent<JobMessage>) => {
  const answer = await runJob(data)
  // A written file is handed over: copying it would hold up the page.
  const { bytes } = (('result' in answer && answer.result) || {}) as { bytes?: Uint8Array<ArrayBuffer> }
  self.postMessage(answer, { transfer: bytes ? [bytes.buffer] : [] })
}
