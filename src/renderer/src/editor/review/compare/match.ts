// Pairing the equal items of two lists.

export type Pair = [a: number, b: number]

/** Some 32 MB. A middle that needs more counts as replaced whole. */
const MOST_CELLS = 16_000_000

/** Places of equal items, rising in both lists. */
export function matchUp(a: readonly string[], b: readonly string[]): Pair[] {
  const shorter = Math.min(a.length, b.length)
  let head = 0
  while (head < shorter && a[head] === b[head]) head++
  let tail = 0
  while (head + tail < shorter && a[a.length - 1 - tail] === b[b.length - 1 - tail]) tail++
  const middle = longestCommon(a.slice(head, a.length - tail), b.slice(head, b.length - tail))
  return [
    ...Array.from({ length: head }, (_, i): Pair => [i, i]),
    ...middle.map(([x, y]): Pair => [head + x, head + y]),
    ...Array.from({ length: tail }, (_, i): Pair => [a.length - tail + i, b.length - tail + i]),
  ]
}

function longestCommon(first: readonly string[], second: readonly string[]): Pair[] {
  const cells = first.length * second.length
  if (!cells || cells > MOST_CELLS) return []
  const numbers = new Map([...first, ...second].map((item, i) => [item, i]))
  const [a, b] = [first, second].map(items => Int32Array.from(items, item => numbers.get(item)!))
  const width = b.length + 1
  const lengths = new Uint16Array((a.length + 1) * width)
  for (let i = a.length - 1; i >= 0; i--) {
    for (let j = b.length - 1; j >= 0; j--) {
      const at = i * width + j
      lengths[at] =
        a[i] === b[j] ? lengths[at + width + 1] + 1 : Math.max(lengths[at + width], lengths[at + 1])
    }
  }
  const pairs: Pair[] = []
  for (let i = 0, j = 0; i < a.length && j < b.length; ) {
    if (a[i] === b[j]) pairs.push([i++, j++])
    else if (lengths[(i + 1) * width + j] >= lengths[i * width + j + 1]) i++
    else j++
  }
  return pairs
}
