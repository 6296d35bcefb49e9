// Nelder and Mead's search: a figure of n + 1 corners tumbles downhill, and stretches along a narrow valley.

import type { Steps } from '../model/slices'

export interface Corner {
  point: number[]
  score: number
}

const byScore = (a: Corner, b: Corner) => (a.score === b.score ? 0 : a.score - b.score)

/** The best corner after at most so many turns. Only the coordinates at the indexes `free` move. */
export function* nelderMead(
  scoreOf: (point: number[]) => number,
  start: readonly number[],
  free: readonly number[],
  turns: number,
): Steps<Corner> {
  const cornerAt = (point: number[]): Corner => ({ point, score: scoreOf(point) })
  const between = (from: number[], to: number[], share: number) =>
    cornerAt(from.map((value, i) => value + share * (to[i] - value)))
  const n = free.length
  // Gao and Han's factors: the classic ones let a figure of many corners collapse.
  const ease = 1 / Math.max(2, n)

  let corners = [cornerAt([...start])]
  for (const i of free)
    corners.push(cornerAt(start.with(i, start[i] + 0.05 * Math.max(1, Math.abs(start[i])))))
  for (let turn = 0; turn < turns; turn++) {
    corners.sort(byScore)
    const [best, worst] = [corners[0], corners[n]]
    if (!(worst.score - best.score > 1e-14 * Math.abs(best.score) + 1e-20)) break
    const others = corners.slice(0, n)
    const centre = best.point.map(
      (value, i) => value + others.reduce((sum, { point }) => sum + point[i] - value, 0) / n,
    )
    const mirrored = between(centre, worst.point, -1)
    if (mirrored.score < best.score) {
      const further = between(centre, mirrored.point, 1 + 2 * ease)
      corners[n] = further.score < mirrored.score ? further : mirrored
    } else if (mirrored.score < corners[n - 1].score) corners[n] = mirrored
    else {
      const better = mirrored.score < worst.score ? mirrored : worst
      const nearer = between(centre, better.point, 0.75 - ease / 2)
      if (nearer.score < better.score) corners[n] = nearer
      else corners = corners.map(({ point }) => between(best.point, point, 1 - ease))
    }
    yield
  }
  return corners.sort(byScore)[0]
}
