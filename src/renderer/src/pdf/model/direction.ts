// Which way the text around a line runs: a line with Arabic at one end and Latin at the other does not tell by itself.

import { leaning } from './arabic'
import { endOf } from './clusters'
import { drawnText, type Line } from './lines'

const FLUSH = 0.15 // of the font size

/** By the lines that begin where this one would; by the whole page where there are none, or some on both sides. */
export function directionAround(lines: readonly Line[]): (line: Line) => boolean {
  const leanings = lines.map(line => leaning(drawnText(line)))
  const isRtlPage = leanings.reduce((sum, lean) => sum + lean, 0) >= 0
  const ltr = lines.filter((_line, i) => leanings[i]! < 0)
  const rtl = lines.filter((_line, i) => leanings[i]! > 0)
  return line => {
    const isFlush = (others: readonly Line[], edge: (line: Line) => number) =>
      others.some(other => other !== line && Math.abs(edge(other) - edge(line)) < FLUSH * line.clusters[0]!.size)
    const left = isFlush(ltr, ({ clusters }) => clusters[0]!.x)
    const right = isFlush(rtl, ({ clusters }) => endOf(clusters.at(-1)!))
    return left === right ? isRtlPage : right
  }
}
