// Which way the text around a line runs: a line with Arabic at one end and Latin at the other does not tell by itself.

import { leaning } from './arabic'
import { endOf } from './clusters'
import { drawnText, type Line } from './lines'

const FLUSH = 0.15 // of the font size

/** By the lines that begin where this one would; by the whole page where there are none, or some on both sides. */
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
    const left = leaningAt(({ clusters }) => clusters[0]!.x) < 0
    const right = leaningAt(({ clusters }) => endOf(clusters.at(-1)!)) > 0
    return left === right ? isRtlPage : right
  }
}
