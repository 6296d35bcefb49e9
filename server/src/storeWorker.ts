// Entry of the store thread.

import { workerData } from 'node:worker_threads'
import { startStore } from './store'

startStore(workerData)
