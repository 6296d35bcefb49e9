/** A small generator with a seed, so that a failure can be repeated. */
export function random(seed: number): (limit: number) => number {
  let state = seed * 2654435761 + 1
  return limit => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 374761393) | 0
    return ((state ^ (state >>> 13)) >>> 0) % limit
  }
}
