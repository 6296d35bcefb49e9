// Office files show a photograph as its px lie, pages upright. Its frame goes back by what a page has turned:
// `angle` is that of its `PictureSize`.

interface Turn {
  rot?: number
  flipH?: boolean
  flipV?: boolean
}

export const turnAroundUpright = ({ rot = 0, flipH, flipV }: Turn, angle: number): number =>
  (rot + (!flipH === !flipV ? 360 - angle : angle)) % 360

export type Sides = Record<'l' | 't' | 'r' | 'b', number>

/** What is cut away at each side. */
export function cropOfUpright({ l, t, r, b }: Sides, angle: number): Sides {
  const sides = [l, t, r, b]
  const [left, top, right, bottom] = sides.map((_side, i) => sides[(i + 4 - angle / 90) % 4])
  return { l: left, t: top, r: right, b: bottom }
}
