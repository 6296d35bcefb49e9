// The worker that reads and writes presentation files.

import { type JobMessage, runJob } from './jobs'

self.onmessage = async ({ data }: MessageEvent<JobMessage>) => self.postMessage(await runJob(data))
