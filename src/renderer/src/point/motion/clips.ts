// The clip paths through which elements and slides are uncovered, from nothing to the whole. Numbers are percent.

type Vertex = readonly [number, number]

export const FULL = 'inset(0% 0% 0% 0%)'
const EDGES = new Map([
  ['l', 'inset(0% 100% 0% 0%)'],
  ['r', 'inset(0% 0% 0% 100%)'],
  ['t', 'inset(0% 0% 100% 0%)'],
])

export const upTo = (last: number): number[] => Array.from({ length: last + 1 }, (_, index) => index)

const polygon = (vertices: readonly Vertex[]) =>
  `polygon(${vertices.map(([x, y]) => `${+x.toFixed(3)}% ${+y.toFixed(3)}%`).join(', ')})`

/** From the side l, r or t; else from the bottom. */
export const wipeClips = (side: string): string[] => [EDGES.get(side) ?? 'inset(100% 0% 0% 0%)', FULL]

export const splitClips = (option: string): string[] => [
  option.startsWith('horz') ? 'inset(50% 0% 50% 0%)' : 'inset(0% 50% 0% 50%)',
  FULL,
]

const diamond = (reach: number) =>
  polygon([
    [50, 50 - reach],
    [50 + reach, 50],
    [50, 50 + reach],
    [50 - reach, 50],
  ])

function plus(k: number): string {
  const xs = [-1, 1, 1, 3, 3, 1, 1, -1, -1, -3, -3, -1]
  const ys = [-3, -3, -1, -1, 1, 1, 3, 3, 1, 1, -1, -1]
  return polygon(xs.map((x, index) => [50 + x * k, 50 + ys[index] * k]))
}

export function shapeClips(shape: string, reach: { circle: number; diamond: number }): string[] {
  if (shape === 'diamond') return [diamond(0), diamond(reach.diamond)]
  if (shape === 'plus') return [plus(0), plus(30)]
  return ['circle(0% at 50% 50%)', `circle(${reach.circle}% at 50% 50%)`]
}

/** A sector that grows from twelve o'clock. */
export function sweepClips(steps: number, turning: 1 | -1 = 1): string[] {
  const rim = upTo(steps).map((step): Vertex => {
    const angle = (turning * step * 2 * Math.PI) / steps
    return [50 + 75 * Math.sin(angle), 50 - 75 * Math.cos(angle)]
  })
  return upTo(steps).map(k => polygon([[50, 50], ...rim.map((_, step) => rim[Math.min(k, step)])]))
}

/** Bars side by side, each open by its share. One outline joins them along the edge. */
export function barsClip(shares: readonly number[], way: 'vert' | 'horz'): string {
  const size = 100 / shares.length
  const outline = shares.flatMap((share, index): Vertex[] => {
    const a = index * size
    const b = a + share * size
    return [
      [a, 0],
      [b, 0],
      [b, 100],
      [a, 100],
      [a, 0],
    ]
  })
  return polygon(way === 'vert' ? outline : outline.map(([x, y]) => [y, x]))
}

export function randomBarClips(count: number, way: 'vert' | 'horz'): string[] {
  const turns: number[] = []
  for (let turn = 0; turn < count; turn++) turns.splice(Math.floor(Math.random() * (turn + 1)), 0, turn)
  return upTo(count).map(k =>
    barsClip(
      turns.map(turn => (turn < k ? 1 : 0)),
      way,
    ),
  )
}
