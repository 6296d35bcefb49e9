// Entry of the documents thread.

import { workerData } from 'node:worker_threads'
import { startDocuments } from './documents'

startDocuments(workerData)
