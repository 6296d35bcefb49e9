// Files that someone opens: while one is being read, the window says so.

let count = 0
/** How much of it is read, from 0 to 1, where that is told. */
let done: number | undefined
const listeners = new Set<() => void>()

function change(by: 1 | -1) {
  count += by
  tellReading(undefined)
}

export function tellReading(share: number | undefined): void {
  done = share
  for (const listener of listeners) listener()
}

export async function whileReading<T>(reading: Promise<T>): Promise<T> {
  change(1)
  try {
    return await reading
  } finally {
    change(-1)
  }
}

export const isReading = (): boolean => count > 0
export const readShare = (): number | undefined => done

export function onReading(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
