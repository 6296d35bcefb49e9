// Random choices that are the same in every run, so that a failure can be repeated.

export interface Random {
  /** From `low` to `high`, both included. */
  int(low: number, high: number): number
  pick<T>(list: readonly T[]): T
}

export function randomFrom(seed: number): Random {
  let state = seed
  const int = (low: number, high: number) => {
    state = (state + 0x6d2b79f5) | 0
    let bits = Math.imul(state ^ (state >>> 15), state | 1)
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61)
    return low + (((bits ^ (bits >>> 14)) >>> 0) % (high - low + 1))
  }
  return { int, pick: list => list[int(0, list.length - 1)] }
}
