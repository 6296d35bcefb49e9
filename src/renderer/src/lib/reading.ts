// Files that someone opens: while one is being read, the window says so.

import type { Watch } from './warmWorker'

let count = 0
/** How much of it is read, from 0 to 1, where that is told. */
let done: number | undefined
/** Where it can be given up. */
let ending: AbortController | undefined
const listeners = new Set<() => void>()

function tell(share: number | undefined): void {
  done = share
  for (const listener of listeners) listener()
}

function change(by: 1 | -1) {
  count += by
  if (!count) ending = undefined
  tell(undefined)
}

export async function whileReading<T>(reading: Promise<T>): Promise<T> {
  change(1)
  try {
    return await reading
  } finally {
    change(-1)
  }
}

/** For a worker that reads: with it, the window has a bar and Cancel. */
export function readingWatch(): Watch {
  ending ??= new AbortController()
  return { tell, signal: ending.signal }
}

export const giveUpReading = (): void => ending?.abort()

export const isReading = (): boolean => count > 0
export const canGiveUpReading = (): boolean => !!ending
export const readShare = (): number | undefined => done

export function onReading(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
