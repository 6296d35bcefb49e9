// Long work that would end with its screen holds the window: a file that comes meanwhile opens in another.

const holders = new Set<object>()

/** Answers the function that lets go. */
export function holdWindow(): () => void {
  const holder = {}
  holders.add(holder)
  return () => void holders.delete(holder)
}

export const isWindowHeld = (): boolean => holders.size > 0
