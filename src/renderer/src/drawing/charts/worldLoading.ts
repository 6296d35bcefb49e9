// Loads the world of map charts at its first use, and tells those who drew without it.

export type World = typeof import('./world')

let world: World | null = null
const listeners = new Set<() => void>()

export const loadedWorld = (): World | null => world

/** Never fails: without the world a map has no picture, and the next call tries again. */
export async function loadWorld(): Promise<void> {
  if (world) return
  try {
    const loaded = await import('./world')
    if (world) return
    world = loaded
  } catch (error) {
    console.error('[map chart]', error)
    return
  }
  for (const listener of [...listeners]) listener()
}

export function onWorldLoaded(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}
