// A line's frame: how far it may reach, and which point of it stays when its words change. Its own look tells whether it
// fills its column; else its cell, its neighbours and the lines above and below tell how it stands.

import { lowest } from '../../../../common/longLists'
import { endOf } from './clusters'
import { type Box, holds } from './geometry'

export interface LineFrame {
  from: number
  to: number
  at: number // the point that stays
  share: number // of the line that stands to the left of it
  size: number // of its letters, where they have room
  /** Blanks are widened or narrowed until it reaches from end to end. */
  isFilled?: boolean
  /** Of a text that was put on the page: it moves before it is set smaller, and goes on in as many lines as fit. */
  height?: number
  above?: number // a field reaches this far above the text's first place
  /** Of a form's field: the text stands at the side at which its language begins. */
  isField?: boolean
  isAtRight?: boolean // begun at the right end of a writing line
  box?: number // the middle of the printed box that it was begun in: a single sign ticks it
}

export interface FramedLine extends Box {
  text: string
  rtl: boolean
  size: number
  fullSize?: number // before it was set smaller to fit
  isJustified?: boolean // its blanks are not as wide as its font has them
  field?: string // of a form, whose value it is: what leaves the field is cut off
  cell?: Box // of a ruled table
}

/** The dots between an entry and its page number or its amount. */
export const LEADERS =
  /([.…·_])\1{3,}(?=\s*(?:[ivxlc]+|(?:[\p{L}\p{Sc}]{1,4}\s?)?\p{N}[\p{N}.,٫٬]*(?:\s?[\p{L}\p{Sc}.]{1,5})?)$)/u

/** What is written there stands beside its label, wherever the dots end. */
const TO_WRITE_ON = /[._…]{4,}\s*$/

type Span = readonly [from: number, to: number]

const FLUSH = 1
const ROWS = 4 // so many line heights up and down, a column is looked at
const GAP = 0.3 // of the line's height, to its neighbour
const BORDER = 1.5 // points between a text and the border of its cell
const FEWEST_WORDS = 3 // of running text
const INDENT = 3 // font sizes
const NEXT = 1.6 // line heights to the next line of a paragraph, at most
const SAME_SIZE = 0.02 // of it, two sizes may differ
const MOSTLY = 0.4 // of a column, whose paragraphs end with short lines
const MOST_MARGIN = 1 / 8 // of the page

const TOUCHING = 0.2 // of the lower line's height: the lines of two columns need not stand at one height

const shared = (a: Box, b: Box) => Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y)
const holdsMiddle = (cell: Box, { x, y, w, h }: Box) =>
  holds([cell.x, cell.y, cell.x + cell.w, cell.y + cell.h], x + w / 2, y + h / 2)
const isBeside = (a: Box, b: Box) => shared(a, b) > a.h / 2
const isFlush = (a: number, b: number) => Math.abs(a - b) < FLUSH

export function frameOf(
  line: FramedLine,
  others: readonly FramedLine[],
  pageWidth: number,
  around?: Box,
): LineFrame {
  const { x, w, size: drawn, fullSize } = line
  const size = fullSize ?? drawn
  const end = endOf(line)
  const start = line.rtl ? end : x
  const own = fullSize ?? sizeAround(line, others) ?? drawn
  const filled = { from: x, to: end, at: start, share: line.rtl ? 1 : 0, size: own, isFilled: true }
  if (line.isJustified || LEADERS.test(line.text)) return filled
  const cell = around && holdsMiddle(around, line) ? around : undefined
  // Running text above and below a table tells nothing of its cells.
  const column = filledColumn(line, cell ? others.filter(other => holdsMiddle(cell, other)) : others)
  if (column && isFlush(column[0], x) && isFlush(column[1], end)) return filled
  const [left, right] = column ?? printedWidth([line, ...others], pageWidth)
  const free: Span = cell
    ? [
        Math.max(cell.x + BORDER, column ? left : 0),
        Math.min(endOf(cell) - BORDER, column ? right : pageWidth),
      ]
    : [left, right]
  const isField = cell && line.field !== undefined
  // Each field of a form has a side of its own, and what stands above or below a table tells nothing of its cells.
  const alike = isField ? [] : others.filter(other => !line.cell || other.cell)
  const share = shareToLeft(line, alike, free, { cell, isColumn: !!column })
  const at = x + share * w
  if (isField) {
    const [from, to] = free
    return { from, to, at: Math.max(from, Math.min(at, to)), share, size }
  }
  const [from, to] = roomAround(line, others, [Math.min(free[0], x), Math.max(free[1], end)])
  return { from, to, at, share, size }
}

/** Of the running text that a line stands in, where it alone is smaller: it was, to hold a longer word. */
function sizeAround(line: FramedLine, others: readonly FramedLine[]): number | undefined {
  const next = others.filter(
    other =>
      Math.abs(other.y - line.y) < NEXT * other.h &&
      !isBeside(line, other) &&
      other.x < endOf(line) &&
      line.x < endOf(other),
  )
  const size = next.find(({ isJustified }) => isJustified)?.size
  const isAlone = !!size && next.every(other => Math.abs(other.size - size) < SAME_SIZE * size)
  return isAlone && size * (1 - SAME_SIZE) > line.size ? size : undefined
}

/**
 * Where a program draws no blanks, lines tell by their ends that they fill their column: most of it ends where they do.
 * Where it draws them, one of these lines has widened ones.
 */
export function withFilledLines<Line extends FramedLine>(
  lines: readonly Line[],
  drawsBlanks = false,
): Line[] {
  const running = lines.filter(({ text }) => text.split(' ').length > FEWEST_WORDS)
  const startOf = (line: Line) => (line.rtl ? -endOf(line) : line.x)
  const stopOf = (line: Line) => (line.rtl ? -line.x : endOf(line))
  return lines.map(line => {
    if (line.isJustified || !running.includes(line)) return line
    const column = running.filter(other => Math.abs(startOf(other) - startOf(line)) < INDENT * line.size)
    const full = column.filter(other => isFlush(stopOf(other), stopOf(line)))
    // On a typewriter, lines of as many letters end at one place by chance.
    const isSet = full.filter(other => other.text.length !== line.text.length).length > 1
    // Short lines at the other margin, such as a sender's address, end at one place and begin anywhere.
    const isEven = full.some(one =>
      full.some(other => other.text.length !== one.text.length && isFlush(startOf(other), startOf(one))),
    )
    const isFilled = !drawsBlanks || full.some(other => other.isJustified)
    return isSet && isEven && isFilled && full.length >= MOSTLY * column.length
      ? { ...line, isJustified: true }
      : line
  })
}

/**
 * From edge to edge of the nearest justified line that is as wide as this one at least. It tells nothing of a heading
 * that lines between the two run across its edge: they have a column of their own.
 */
function filledColumn(line: FramedLine, others: readonly FramedLine[]): Span | undefined {
  const [nearest] = others
    .filter(other => other.isJustified && other.x < line.x + FLUSH && endOf(other) > endOf(line) - FLUSH)
    .sort((a, b) => Math.abs(a.y - line.y) - Math.abs(b.y - line.y))
  if (!nearest) return undefined
  const column = [nearest.x, endOf(nearest)] as const
  const [top, bottom] = [Math.min(line.y, nearest.y), Math.max(line.y, nearest.y)]
  const isAcross = (other: FramedLine) =>
    column.some(edge => other.x < edge - FLUSH && endOf(other) > edge + FLUSH)
  return others.some(other => other.y > top && other.y < bottom && isAcross(other)) ? undefined : column
}

/** Margins are alike on both sides, as far as the lines tell. */
export function printedWidth(lines: readonly Box[], pageWidth: number): Span {
  const margin = lines.reduce(
    (least, line) => Math.min(least, line.x, pageWidth - endOf(line)),
    MOST_MARGIN * pageWidth,
  )
  return [Math.max(0, margin), pageWidth - Math.max(0, margin)]
}

/** How far a line reaches before it runs into another one, to the left and to the right. */
export function roomAround(line: Box, others: readonly Box[], [first, last]: Span): Span {
  const gap = GAP * line.h
  const [left, right] = [line.x, endOf(line)]
  let [from, to] = [first, last]
  for (const other of others) {
    if (shared(line, other) < TOUCHING * Math.min(line.h, other.h)) continue
    if (endOf(other) <= left) from = Math.max(from, Math.min(endOf(other) + gap, left))
    if (other.x >= right) to = Math.min(to, Math.max(other.x - gap, right))
  }
  return [from, to]
}

/** The width that a text may take in its frame. */
export function roomIn({ from, to, at, share, height }: LineFrame): number {
  if (height) return to - from
  const toLeft = share > 0 ? (at - from) / share : Infinity
  const toRight = share < 1 ? (to - at) / (1 - share) : Infinity
  return Math.min(toLeft, toRight)
}

/**
 * The share of what a line grows by that goes to the left: a column may stand flush right, or centred. Its nearest rows
 * tell, else those further on, such as its heading, else where the line stands in its cell or column.
 */
function shareToLeft(
  line: FramedLine,
  others: readonly Box[],
  [from, to]: Span,
  { cell, isColumn }: { cell?: Box; isColumn: boolean },
): number {
  const own = line.rtl ? 1 : 0
  if (TO_WRITE_ON.test(line.text)) return own
  const column = others
    .filter(other => !isBeside(line, other) && other.x < endOf(line) && line.x < endOf(other))
    .sort((a, b) => a.y - b.y)
  const near = column.filter(other => Math.abs(other.y - line.y) < ROWS * line.h)
  const isFlushAt = (other: Box, share: number) => isFlush(other.x + share * other.w, line.x + share * line.w)
  // Among running text, a single line may end or have its middle where this one does by chance.
  const enough = line.cell || others.some(other => isBeside(line, other)) ? 1 : 2
  const isWords = /\p{L}/u.test(line.text)
  const toldBy = (rows: readonly Box[]) => {
    const telling = rows.filter(other => !isFlush(other.w, line.w))
    return [own, 1 - own, 0.5].find(
      share => telling.filter(other => isFlushAt(other, share)).length >= (share === own ? 1 : enough),
    )
  }
  const told = toldBy(near) ?? (near.length ? toldBy(connected(line, column)) : undefined)
  if (told !== undefined) return told
  if (/\d.*\d/.test(line.text) && !cell) {
    const alike = near.filter(other => isFlush(other.x, line.x) && isFlush(other.w, line.w))
    const side = alike.length ? nearerSide([line, ...alike], others) : undefined
    if (side !== undefined) return side
  }
  if (isWords && near.some(other => isFlushAt(other, own))) return own
  const [left, right] = [line.x - from, to - endOf(line)]
  if (cell) {
    if (Math.abs(left - right) > line.h / 2) return left < right ? 0 : 1
    // A coloured box is as wide as its maker wanted it, not as a column of others.
    if (Math.min(left, right) > line.h || (!line.cell && Math.abs(left - right) < 2 * FLUSH)) return 0.5
  } else if (Math.min(left, right) > line.h) {
    if (Math.abs(left - right) < 2 * FLUSH) return 0.5
  } else if (isColumn && Math.max(left, right) > line.h) return left < right ? 0 : 1
  // A heading of the page may stand at its other margin.
  else if (Math.min(left, right) < Math.max(FLUSH, line.size / 4) && Math.max(left, right) > line.w / 2)
    return left < right ? 0 : 1
  // Amounts of one length do not tell, but amounts are set flush right. Single digits number the rows.
  const isAmount = !isWords && /\d.*\d/.test(line.text)
  return isAmount && near.some(other => isFlushAt(other, 1)) ? 1 : own
}

/** Figures of one length with their units, such as "4.80 × 4.10 m": the next column stands close to their right end. */
function nearerSide(rows: readonly Box[], others: readonly Box[]): 1 | undefined {
  const gap = (between: (row: Box, other: Box) => number) =>
    lowest(
      rows.flatMap(row =>
        others.flatMap(other =>
          isBeside(row, other) && between(row, other) >= 0 ? [between(row, other)] : [],
        ),
      ),
    )
  const toLeft = gap((row, other) => row.x - endOf(other))
  const toRight = gap((row, other) => other.x - endOf(row))
  const { h } = rows[0]!
  return toRight < h && toLeft > 2 * h && Number.isFinite(toLeft) ? 1 : undefined
}

/** The rows of a column up and down from a line, as far as none is missing. */
function connected(line: Box, column: readonly Box[]): Box[] {
  const reach = ROWS * line.h
  const follow = (rows: readonly Box[]) => {
    const end = rows.findIndex((row, i) => Math.abs(row.y - (rows[i - 1] ?? line).y) >= reach)
    return end < 0 ? rows : rows.slice(0, end)
  }
  return [
    ...follow(column.filter(({ y }) => y < line.y).reverse()),
    ...follow(column.filter(({ y }) => y >= line.y)),
  ]
}

/** Of a text that was put somewhere else: there it stands as it did, up to its new neighbours. */
export function frameAt(
  text: Box & { rtl: boolean; size: number; rows?: readonly string[]; frame?: LineFrame },
  others: readonly Box[],
  pageWidth: number,
): LineFrame {
  const { x, w, h, rtl, rows, frame } = text
  const { share = rtl ? 1 : 0, size = text.size, height = h, isFilled } = frame ?? {}
  const own: Span = [x, endOf(text)]
  const [from, to] = isFilled || rows ? own : roomAround(text, others, [0, pageWidth])
  return { from, to, at: x + share * w, share, size, ...(isFilled ? { isFilled } : { height }) }
}
