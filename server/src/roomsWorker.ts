// Entry of the rooms thread.

import { workerData } from 'node:worker_threads'
import { startListener } from './listener'

startListener(workerData)
