// Workers: the entry files of the server's threads. A build bundles each into `<name>.js` beside the host's own file.

const WORKERS = {
  'server-rooms': 'server/src/roomsWorker.ts',
  'server-documents': 'server/src/documentsWorker.ts',
  'server-store': 'server/src/storeWorker.ts',
} as const

export type WorkerName = keyof typeof WORKERS
