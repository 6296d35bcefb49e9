// The order in which the lines of a page are read: that in which they were drawn, but for what was drawn late.

import type { Box } from './geometry'

export interface DrawnLine extends Box {
  drawn: number // its place in drawing order
  rtl: boolean
}

/** Lines that were drawn one after the other, never going up the page. */
interface Passage<Line> extends Box {
  lines: Line[]
}

const isAbove = (a: Box, b: Box) => a.y + a.h / 2 < b.y && a.y + a.h < b.y + b.h / 2
const sharesWidth = (a: Box, b: Box) => a.x < b.x + b.w && b.x < a.x + a.w
const contains = (a: Box, b: Box) =>
  a.x <= b.x && a.y <= b.y && a.x + a.w >= b.x + b.w && a.y + a.h >= b.y + b.h

function boundsOf(boxes: readonly Box[]): Box {
  const [x, y] = [Math.min(...boxes.map(box => box.x)), Math.min(...boxes.map(box => box.y))]
  const [right, bottom] = [
    Math.max(...boxes.map(box => box.x + box.w)),
    Math.max(...boxes.map(box => box.y + box.h)),
  ]
  return { x, y, w: right - x, h: bottom - y }
}

/** A page's foot may be drawn before its text, and a corrected line after all others. */
export function inReadingOrder<Line extends DrawnLine>(lines: readonly Line[]): Line[] {
  const runs: Line[][] = []
  for (const line of lines.toSorted((a, b) => a.drawn - b.drawn)) {
    const last = runs.at(-1)?.at(-1)
    if (last && !isAbove(line, last)) runs.at(-1)!.push(line)
    else runs.push([line])
  }
  const passages: Passage<Line>[] = []
  for (const run of runs) {
    const passage = { lines: run, ...boundsOf(run) }
    const around = passages.find(other => contains(other, passage))
    const below = passages.findIndex(other => isAbove(passage, other) && sharesWidth(passage, other))
    // Several with nothing below them are the next column.
    const isColumn = (line: Line) =>
      run.length > 1 && !around!.lines.some(other => isAbove(line, other) && sharesWidth(line, other))
    if (around) for (const line of run) insert(around.lines, line, isColumn(line))
    else passages.splice(below < 0 ? passages.length : below, 0, passage)
  }
  return passages.flatMap(passage => passage.lines)
}

/** At the end, or under the line that it stands below and among those beside it. */
function insert<Line extends DrawnLine>(lines: Line[], line: Line, atEnd: boolean): void {
  if (atEnd) return void lines.push(line)
  const isBeside = (other: Line) => !isAbove(other, line) && !isAbove(line, other)
  const rtl = line.rtl || lines.some(other => other.rtl && isBeside(other)) // a number does not tell
  const comesBefore = (other: Line) =>
    isAbove(other, line) || (isBeside(other) && (rtl ? other.x > line.x : other.x < line.x))
  let at = lines.findLastIndex(other => isAbove(other, line) && sharesWidth(other, line)) + 1
  while (at < lines.length && comesBefore(lines[at]!) && !(at && isAbove(lines[at]!, lines[at - 1]!))) at++
  lines.splice(at, 0, line)
}
