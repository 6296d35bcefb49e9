// The way that a motion path leads: its points in turn, curves cut into straight pieces.

import { rounded } from './frames'

type Point = [x: number, y: number]

const PIECES = 12 // of a curve
const MOST_POINTS = 400
const TAKES: Record<string, number> = { M: 1, L: 1, C: 3 } // points for each step

function curve([a, b, c, d]: Point[]): Point[] {
  return Array.from({ length: PIECES }, (_piece, i) => {
    const t = (i + 1) / PIECES
    const at = (side: 0 | 1) =>
      a[side] * (1 - t) ** 3 +
      3 * b[side] * t * (1 - t) ** 2 +
      3 * c[side] * t ** 2 * (1 - t) +
      d[side] * t ** 3
    return [at(0), at(1)]
  })
}

/** `path` is in fractions of the slide, whose size on the stage is `size`. Small letters count from the last point. */
export function wayAlong(path: string, size: { w: number; h: number }): number[] | undefined {
  const points: Point[] = []
  let start: Point = [0, 0]
  for (const [, letter, list] of path.matchAll(/([a-z])([^a-df-z]*)/gi)) {
    const command = letter.toUpperCase()
    if (command === 'Z') points.push(start)
    const numbers = (list.match(/-?\d*\.?\d+(?:e[-+]?\d+)?/gi) ?? []).map(Number)
    const takes = TAKES[command]
    for (let i = 0; takes && i + 2 * takes <= numbers.length; i += 2 * takes) {
      const from = points.at(-1) ?? [0, 0]
      const [dx, dy] = letter === command ? [0, 0] : from
      const next = Array.from({ length: takes }, (_point, at): Point => {
        const [x, y] = numbers.slice(i + 2 * at)
        return [x + dx, y + dy]
      })
      if (command === 'M') start = next[0]
      points.push(...(command === 'C' ? curve([from, ...next]) : next))
    }
  }
  const step = Math.ceil(points.length / MOST_POINTS)
  const chosen = points.filter((_point, i) => i % step === 0 || i === points.length - 1)
  return chosen.length ? chosen.flatMap(([x, y]) => [rounded(x * size.w), rounded(y * size.h)]) : undefined
}
