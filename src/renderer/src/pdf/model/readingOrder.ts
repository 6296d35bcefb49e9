// The order in which the lines of a page are read: that in which they were drawn, but for what was drawn late.

import { leaning } from './arabic'
import type { Box } from './geometry'
import { isOtherSize } from './lines'

export interface DrawnLine extends Box {
  text: string
  drawn: number // its place in drawing order
  rtl: boolean
}

/** Lines that were drawn one after the other, never going up the page. */
interface Passage<Line> extends Box {
  lines: Line[]
}

const isAbove = (a: Box, b: Box) => a.y + a.h / 2 < b.y && a.y + a.h < b.y + b.h / 2
/** In one row. */
export const isBeside = (a: Box, b: Box) => Math.abs(a.y - b.y) < a.h / 2
const sharesWidth = (a: Box, b: Box) => a.x < b.x + b.w && b.x < a.x + a.w
/** A heading may reach a little into the next column. */
const sharesColumn = (a: Box, b: Box) =>
  Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x) > Math.min(a.w, b.w) / 2
const meets = (a: Box, b: Box) => sharesColumn(a, b) && a.y < b.y + b.h && b.y < a.y + a.h

function boundsOf(boxes: readonly Box[]): Box {
  const [x, y] = [Math.min(...boxes.map(box => box.x)), Math.min(...boxes.map(box => box.y))]
  const [right, bottom] = [
    Math.max(...boxes.map(box => box.x + box.w)),
    Math.max(...boxes.map(box => box.y + box.h)),
  ]
  return { x, y, w: right - x, h: bottom - y }
}

/** Some programs draw rows of Arabic from the left. Those of a table are all read alike, or its titles would move. */
function fromTheRight<Line extends DrawnLine>(drawn: readonly Line[]): Line[] {
  const rows: Line[][] = []
  for (const line of drawn) {
    const last = rows.at(-1)?.at(-1)
    if (last && isBeside(last, line) && last.x < line.x) rows.at(-1)!.push(line)
    else rows.push([line])
  }
  const sides = rows.map(row => {
    if (row.length < 2) return undefined
    const words = row.map(({ text }) => Math.sign(leaning(text))).filter(Boolean)
    return words.length > 1 ? words.reduce((sum, side) => sum + side, 0) : 0 // an English list may have Arabic names
  })
  return rows.flatMap((row, i) => {
    if (sides[i] === undefined) return row
    const from = sides.lastIndexOf(undefined, i) + 1
    const end = sides.indexOf(undefined, i)
    const side = sides.slice(from, end < 0 ? undefined : end).reduce<number>((sum, own) => sum + own!, 0)
    return side > 0 ? row.toReversed() : row
  })
}

/** Whether smaller lines stand on it, as on a watermark. */
export const isBehind = (line: Box, lines: readonly Box[]): boolean =>
  lines.some(other => {
    const [x, y] = [other.x + other.w / 2 - line.x, other.y + other.h / 2 - line.y]
    return other.h < line.h && isOtherSize(other.h, line.h) && x > 0 && x < line.w && y > 0 && y < line.h
  })

/** What stands behind the text comes last, or it would part a sentence. */
export function inReadingOrder<Line extends DrawnLine>(lines: readonly Line[]): Line[] {
  const behind = new Set(lines.filter(line => line.drawn < Infinity && isBehind(line, lines)))
  return [...inOneText(lines.filter(line => !behind.has(line))), ...behind]
}

/** A page's foot may be drawn before its text, and a corrected line after all others. */
function inOneText<Line extends DrawnLine>(lines: readonly Line[]): Line[] {
  const runs: Line[][] = []
  for (const line of fromTheRight(lines.toSorted((a, b) => a.drawn - b.drawn))) {
    const last = runs.at(-1)?.at(-1)
    if (last && !isAbove(line, last)) runs.at(-1)!.push(line)
    else runs.push([line])
  }
  const passages: Passage<Line>[] = []
  for (const run of runs) {
    const passage = { lines: run, ...boundsOf(run) }
    // Corrected lines reach from the first to the last of them, over lines that were left as they are.
    const around = passages.find(other => meets(other, passage))
    const below = passages.findIndex(other => isAbove(passage, other) && sharesWidth(passage, other))
    // Several with nothing below them are the next column.
    const isColumn =
      run.length > 1 &&
      !around?.lines.some(other => run.some(line => isAbove(line, other) && sharesWidth(line, other)))
    if (around)
      for (const line of run) {
        const own = (!isColumn && passages.find(other => meets(other, line))) || around
        insert(own.lines, line, isColumn)
        Object.assign(own, boundsOf([own, line]))
      }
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

/** A line as a part of a paragraph. */
export interface TextLine extends Box {
  text: string
  rtl: boolean
  size: number
  words?: readonly { w: number }[]
}

// In font sizes.
const FLUSH = 0.5
const MIN_FULL = 15 // shorter lines are a list's, or a table's
const BLANK = 0.3
const LEADING_PLAY = 0.2
const MOST_LEADING = 4 // lines with more between them, such as a picture, are no paragraph

const MIN_STEPS = 4 // from line to line; fewer do not tell how far apart those of a paragraph stand

const ENDS_SENTENCE = /[.:;!?؟؛…][\p{Pe}\p{Pf}"']*$/u
/** A letter and a sign may also begin "e.g.", "e-mail" or what Arabic writes for a currency or a kind of company. */
const STARTS_ITEM =
  /^\p{N}{1,3}\s?[.)\-–](?!\p{N})|^\p{L}\s?(?:\)(?!\p{N})|[.\-–](?![\p{L}\p{N}]))|^\p{Script=Arabic}\s?[-–](?!\p{N})|^[•▪◦\-–—*]/u
/** Up to the middle of a word, or of a bracket. */
const IS_OPEN = /[\p{L}\p{N}]-$|\([^)]*$/u

/**
 * For each line whether its paragraph goes on in the next one: it reaches so far that the next one's first word had no
 * room. A sentence that ends there may as well end the paragraph, unless the page parts paragraphs by more than lines.
 */
export function wrappedLines(lines: readonly TextLine[]): boolean[] {
  const directed = lines.map((line, i) => {
    const isNumber = !/\p{L}/u.test(line.text) // which runs as the line before it
    return isNumber && i ? { ...line, rtl: lines[i - 1]!.rtl } : line
  })
  // An Arabic text may stand flush left: then the lines' other ends tell.
  const [byStarts, byEnds] = [wrappedBy(directed, false), wrappedBy(directed, true)]
  return byStarts.map((isWrapped, i) => isWrapped || byEnds[i]!)
}

function wrappedBy(lines: readonly TextLine[], ends: boolean): boolean[] {
  const startOf = ({ rtl, x, w }: TextLine) => (rtl !== ends ? -x - w : x)
  const endOf = (line: TextLine) => startOf(line) + line.w
  const isSameSize = (a: TextLine, b: TextLine) => Math.abs(a.size - b.size) < 0.1
  const sharesStart = (a: TextLine, b: TextLine) =>
    a.rtl === b.rtl && Math.abs(startOf(a) - startOf(b)) < FLUSH * a.size
  const steps = lines.map((line, i) => {
    const next = lines[i + 1]
    const goesOn = next && line.w >= MIN_FULL * line.size && isSameSize(line, next)
    const step = goesOn && !isBeside(line, next) && sharesStart(line, next) ? next.y - line.y : 0
    return step > 0 && step <= MOST_LEADING * line.size ? step : Infinity
  })
  const stepsOf = (isOwn: (other: TextLine) => boolean) =>
    steps.filter((step, at) => step < Infinity && isOwn(lines[at]!))
  return lines.map((line, i) => {
    const next = lines[i + 1]
    if (!next || steps[i] === Infinity) return false
    if (STARTS_ITEM.test(next.text) && !IS_OPEN.test(line.text)) return false
    const column = lines.filter(other => sharesStart(line, other))
    const end = Math.max(...column.map(endOf))
    const hasRoom = (last: TextLine, { words }: TextLine) =>
      end - endOf(last) >= (words?.[0]?.w ?? 0) + BLANK * line.size
    if (hasRoom(line, next)) return false
    const own = stepsOf(other => sharesStart(line, other))
    const told = own.length >= MIN_STEPS ? own : stepsOf(other => isSameSize(line, other))
    const step = Math.min(...told) + LEADING_PLAY * line.size
    if (steps[i]! >= step) return false
    if (!ENDS_SENTENCE.test(line.text)) return true
    const parted = column.flatMap((last, at) => {
      const first = column[at + 1]
      return first && isSameSize(last, first) && hasRoom(last, first) ? first.y - last.y : []
    })
    return parted.length > 0 && Math.min(...parted) >= step
  })
}
