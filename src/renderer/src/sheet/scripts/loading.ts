// The script tools as a page gets them: the compiler in a worker, the interpreter's binary from beside the page.

import binaryUrl from '@jitl/quickjs-wasmfile-release-sync/wasm?url'
import { WarmWorker } from '../../lib/warmWorker'
import type { Compiled } from './compile'
import { FAILURES, LIMIT_MS } from './limits'

const compiler = new WarmWorker<string, Compiled>(
  () => new Worker(new URL('./compileWorker.ts', import.meta.url), { type: 'module' }),
)

export function compileScript(script: string): Promise<Compiled> {
  return compiler
    .ask(script, LIMIT_MS)
    .catch(({ message }: Error) => ({ error: message === 'too_slow' ? FAILURES.time : message }))
}

export async function interpreterBinary(): Promise<Uint8Array> {
  const response = await fetch(binaryUrl)
  if (!response.ok) throw new Error(`the interpreter cannot be loaded (${response.status})`)
  return new Uint8Array(await response.arrayBuffer())
}
