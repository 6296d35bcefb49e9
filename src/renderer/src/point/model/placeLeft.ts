// Slides, and rows and columns of a table, come back beside those that they stood beside, whatever came or went since.

/** Where one was, among those of now: behind the nearest one before it that still stands. */
export function placeLeft(name: string, before: readonly string[], now: readonly string[]): number {
  const standing = new Set(now)
  const last = before.slice(0, Math.max(0, before.indexOf(name))).findLast(each => standing.has(each))
  return last === undefined ? 0 : now.indexOf(last) + 1
}
