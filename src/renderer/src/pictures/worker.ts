// The worker that picture jobs run in.
import { type JobMessage, runJob } from './jobs'

self.onmessage = async ({ data }: MessageEvent<JobMessage>) => {
  try {
    const answer = await runJob(data)
    // The bytes are handed over, not copied, so the worker cannot use them afterwards.
    self.postMessage(answer, { transfer: 'src' in answer ? [answer.src.buffer] : [] })
  } catch (error) {
    // Carries the job's id, without which the waiting page would ignore the answer.
    self.postMessage({ id: data.id, error: error instanceof Error ? error.message : String(error) })
  }
}
