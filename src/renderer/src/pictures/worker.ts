// The worker that picture jobs run in.
import { type JobAnswer, type JobMessage, runJob } from './jobs'

self.onmessage = async ({ data }: MessageEvent<JobMessage>) => {
  const answer: JobAnswer = await runJob(data).then(
    result => ({ id: data.id, result }),
    error => ({ id: data.id, error: error instanceof Error ? error.message : String(error) }),
  )
  self.postMessage(answer)
}
