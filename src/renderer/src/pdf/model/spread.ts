// Lines that are set from end to end: programs widen their blanks, all alike, or draw strokes between Arabic letters.

import { highest } from '../../../../common/longLists'
import { RTL_LETTER } from './arabic'
import { type Cluster, endOf, isBlank } from './clusters'
import type { Line } from './lines'

// In font sizes.
const SPREAD = 0.015
const EVEN = 0.012
const SAME = 0.001
const UNEVEN = 0.007

const SPACED = 0.03 // font sizes
const MOST_ROUNDED = 0.6 // points that a letter on dots of a screen may be wider
const FEWEST_SPACED = 4 // letters
const MOST_SPACED = 0.75 // of the gaps are alike
const MOST = 0.6 // of a line's blanks are widened alike
const OTHER_WIDTH = 1 // point
const DOT = 0.8 // points, a little more than a screen's
const WHOLE = 1.1 // points: some programs put each word on a whole one
// In font sizes.
const NEXT = 4 // lower, at most
const INDENT = 3

const widthOf = ({ clusters }: Line) => endOf(clusters.at(-1)!) - clusters[0]!.x
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

/** Some programs tell the page how wide blanks are, others place each word. */
const toldOf = ({ glyphs }: Cluster) => glyphs.reduce((sum, { widened = 0 }) => sum + widened, 0)

/** By how much the blanks of a line are wider than its font has them; 0 where they are not all alike. */
function widening(clusters: readonly Cluster[]): number {
  const size = highest(clusters.map(cluster => cluster.size))
  const gaps = clusters.slice(1).map((next, i) => next.x - endOf(clusters[i]!))
  const isBeside = (i: number) => isBlank(clusters[i]!) || isBlank(clusters[i + 1]!)
  const inWords = gaps.filter((_gap, i) => !isBeside(i))
  const spacing = median(inWords) // a title's letters may all stand closer
  // Letters that a browser puts on dots of a screen stand unevenly: then only a blank's own advance tells.
  const isOnDots = median(inWords.map(gap => Math.abs(gap - spacing))) > UNEVEN * size
  const more = clusters.flatMap((blank, i) =>
    isBlank(blank) && blank.glyphs.length
      ? (toldOf(blank) + (isOnDots ? gaps[i]! : gaps[i - 1]! + gaps[i]! - 2 * spacing)) / size
      : [],
  )
  const middle = median(more)
  const uneven = isOnDots ? WHOLE / size : EVEN
  const even = more.filter(one => Math.abs(one - middle) < uneven)
  const least = isOnDots ? Math.max(SPREAD, DOT / 2 / size) : SPREAD
  return more.length > 1 && Math.abs(middle) > least && even.length >= MOST * more.length ? middle : 0
}

/** What stands between all letters of a title, in font sizes; nothing where they stand as their font has them. */
export function spacingOf({ clusters }: Line): number | undefined {
  const letters = clusters.filter(({ text }) => /\p{L}/u.test(text))
  if (letters.length < FEWEST_SPACED || clusters.some(({ text }) => RTL_LETTER.test(text))) return undefined
  const gaps = clusters.slice(1).flatMap((next, i) => {
    const last = clusters[i]!
    // The dots of a table of contents have their own way.
    if (![last, next].every(({ text }) => /[\p{L}\p{N}]/u.test(text))) return []
    return (next.x - endOf(last) + (last.spacing ?? 0)) / last.size
  })
  const middle = median(gaps)
  const even = gaps.filter(gap => Math.abs(gap - middle) < SPACED)
  const { size, spacing } = letters[0]!
  const least = spacing ? SPACED : Math.max(SPACED, MOST_ROUNDED / size)
  return middle > least && even.length >= MOST_SPACED * gaps.length ? middle : undefined
}

/** A paragraph's last line is not filled: below any other one stands the next, which begins or ends near it. */
function goesOn({ clusters, baseline }: Line, lines: readonly Line[]): boolean {
  const size = highest(clusters.map(cluster => cluster.size))
  const isNear = (a: number, b: number) => Math.abs(a - b) < INDENT * size
  return lines.some(next => {
    const lower = next.baseline - baseline
    if (lower < size / 2 || lower > NEXT * size) return false
    return (
      isNear(next.clusters[0]!.x, clusters[0]!.x) ||
      isNear(endOf(next.clusters.at(-1)!), endOf(clusters.at(-1)!))
    )
  })
}

/** Blanks that are widened as much in lines of other widths are the document's own, and fill nothing. */
export function spreadIn(lines: readonly Line[]): (line: Line) => boolean {
  const widened = lines
    .map(line => ({ line, more: widening(line.clusters), w: widthOf(line) }))
    .filter(({ more }) => more)
  const spread = widened.filter(({ line, more, w }) => {
    const alike = widened.filter(
      other => Math.abs(other.more - more) < SAME && Math.abs(other.w - w) > OTHER_WIDTH,
    )
    const isAlone = alike.length < Math.min(2, widened.length - 1) || !alike.length
    return isAlone && goesOn(line, lines)
  })
  const found = new Set(spread.map(({ line }) => line))
  return line => found.has(line) || line.clusters.some(cluster => cluster.isStretched)
}
