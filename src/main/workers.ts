// Workers: the entry files of the host's threads. A build bundles each into `<name>.js` beside the host's own file.

const WORKERS = {
  carrier: 'src/main/carrier/thread.ts',
  proofing: 'src/main/proofing/thread.ts',
} as const

export const workerFile = (name: keyof typeof WORKERS): URL => new URL(`${name}.js`, import.meta.url)
