// Which way the text around a line runs: a line with Arabic at one end and Latin at the other does not tell by itself.

import { leaning } from './arabic'
import { endOf } from './clusters'
import { drawnText, type Line } from './lines'

const FLUSH = 0.15 // of the font size
const ENOUGH = 8 // places where lines end

const leftOf = ({ clusters }: Line) => clusters[0]!.x
const rightOf = ({ clusters }: Line) => endOf(clusters.at(-1)!)

/**
 * By the lines that begin where this one would; where there are none, or some on both sides, by the edge that others share
 * with it, if they end apart, and else by the whole page.
 */
export function directionAround(lines: readonly Line[]): (line: Line) => boolean {
  const leanings = lines.map(line => leaning(drawnText(line)))
  const isRtlPage = leanings.reduce((sum, lean) => sum + lean, 0) >= 0
  return line => {
    const reach = FLUSH * line.clusters[0]!.size
    const leaningAt = (edge: (line: Line) => number) =>
      lines.reduce(
        (sum, other, i) =>
          other !== line && Math.abs(edge(other) - edge(line)) < reach ? sum + leanings[i]! : sum,
        0,
      )
    const left = leaningAt(leftOf) < 0
    const right = leaningAt(rightOf) > 0
    if (left !== right) return right
    // justified lines share their far edge too, and so end at one place
    const endsAt = (edge: (line: Line) => number, end: (line: Line) => number) => {
      const sharing = lines.filter(other => other !== line && Math.abs(edge(other) - edge(line)) < reach)
      return new Set(sharing.map(other => Math.round(end(other)))).size
    }
    const [atLeft, atRight] = [endsAt(leftOf, rightOf), endsAt(rightOf, leftOf)]
    if (Math.max(atLeft, atRight) >= ENOUGH && !Math.min(atLeft, atRight)) return atRight > 0
    return isRtlPage
  }
}
