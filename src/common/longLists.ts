// Lists as long as a document makes them. A call takes some 100,000 arguments at most, so `list.push(...cells)` and
// `Math.max(...rows)` work until somebody's document is larger, and then throw. These take any number.

export function append<T>(list: T[], more: Iterable<T>): void {
  for (const item of more) list.push(item)
}

export function highest(numbers: Iterable<number>): number {
  let found = Number.NEGATIVE_INFINITY
  for (const number of numbers) found = Math.max(found, number)
  return found
}

export function lowest(numbers: Iterable<number>): number {
  let found = Number.POSITIVE_INFINITY
  for (const number of numbers) found = Math.min(found, number)
  return found
}

const PIECE = 0x8000

/** The text that has these UTF-16 codes. */
export function textOfCodes(codes: Uint8Array | Uint16Array): string {
  const parts: string[] = []
  for (let at = 0; at < codes.length; at += PIECE)
    // Several times as fast as a spread: it needs no iterator.
    parts.push(String.fromCharCode.apply(null, codes.subarray(at, at + PIECE) as unknown as number[]))
  return parts.join('')
}
