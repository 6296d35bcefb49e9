// Which lines of two texts may stand for each other in lists, so that accepting and rejecting give back either of them.
import type { Line } from './lines'

/** Rising pairs of places. */
export function soundPairs(
  pairs: ReadonlyMap<number, number>,
  first: readonly Line[],
  second: readonly Line[],
): [number, number][] {
  const partner = new Map<Line, Line>()
  return [...pairs]
    .sort(([a], [b]) => a - b)
    .filter(([a, b]) => {
      const [one, other] = [first[a], second[b]]
      if (!isSound(one, other, partner)) return false
      partner.set(one, other).set(other, one)
      return true
    })
}

/** What a line stands under has to be the same line, or the last one before it that both texts have. */
function isSound(one: Line, other: Line, partner: ReadonlyMap<Line, Line>): boolean {
  const above = ({ places, isMarked }: Line) => places.at(isMarked ? -2 : -1)?.item
  const [over, under] = [above(one), above(other)]
  if (!over?.first || !under?.first) return over === under
  if (partner.get(over.first) === under.first) return true
  if (!one.isMarked) return false
  const standing = (item: typeof over) => {
    let at: typeof over | undefined = item
    while (at?.first && !partner.has(at.first)) at = at.before
    return at?.first
  }
  const [from, to] = [standing(over), standing(under)]
  return from !== undefined && partner.get(from) === to && (from === over.first || to === under.first)
}
