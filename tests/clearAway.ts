// Clearing away a browser's folder: its processes write a little longer than the browser lives.
import { rmSync } from 'node:fs'

const TRIES = 30
const PAUSE_MS = 100

/** Starts over when new files came in meanwhile, which `rmSync` by itself never does. */
export function clearAway(folder: string): void {
  for (let tries = 1; ; tries++) {
    try {
      rmSync(folder, { recursive: true, force: true })
      return
    } catch (error) {
      if (tries === TRIES) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS)
    }
  }
}
