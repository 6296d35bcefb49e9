// What a line stands beside and under, which tells where it may grow when it is typed anew.

import { type Box, holds } from './geometry'

const FLUSH = 1
const ROWS = 4 // so many line heights up and down, a column is looked at
const GAP = 0.3 // of the line's height, to its neighbour
const BORDER = 1.5 // points between a text and the border of its cell

const TOUCHING = 0.2 // of the lower line's height: the lines of two columns need not stand at one height

const shared = (a: Box, b: Box) => Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y)
const holdsMiddle = (cell: Box, { x, y, w, h }: Box) =>
  holds([cell.x, cell.y, cell.x + cell.w, cell.y + cell.h], x + w / 2, y + h / 2)
const isBeside = (a: Box, b: Box) => shared(a, b) > a.h / 2

type Span = readonly [from: number, to: number]

/** How far a line reaches before it runs into another one or a border, to the left and to the right. */
export function roomAround(line: Box, others: readonly Box[], pageWidth: number, cell?: Box): Span {
  const gap = GAP * line.h
  const [left, right] = [line.x, line.x + line.w]
  let [from, to] = [0, pageWidth]
  if (cell && holdsMiddle(cell, line)) {
    from = Math.min(cell.x + BORDER, left)
    to = Math.max(cell.x + cell.w - BORDER, right)
  }
  for (const other of others) {
    if (shared(line, other) < TOUCHING * Math.min(line.h, other.h)) continue
    if (other.x + other.w <= left) from = Math.max(from, Math.min(other.x + other.w + gap, left))
    if (other.x >= right) to = Math.min(to, Math.max(other.x - gap, right))
  }
  return [from, to]
}

/** The width that a line may take when this share of its growth goes to the left. */
export function roomToGrow({ x, w }: Box, [from, to]: Span, share: number): number {
  const toLeft = share > 0 ? (x - from) / share : Infinity
  const toRight = share < 1 ? (to - x - w) / (1 - share) : Infinity
  return w + Math.min(toLeft, toRight)
}

/**
 * The share of what a line grows by that goes to the left: a column may stand flush right, or centred. Its nearest rows
 * tell, else those further on, such as its heading, else where the line stands in its cell.
 */
export function growthToLeft(
  line: Box & { rtl: boolean; text: string },
  others: readonly Box[],
  cell?: Box,
): number {
  const own = line.rtl ? 1 : 0
  const column = others
    .filter(other => !isBeside(line, other) && other.x < line.x + line.w && line.x < other.x + other.w)
    .sort((a, b) => a.y - b.y)
  const near = column.filter(other => Math.abs(other.y - line.y) < ROWS * line.h)
  const isFlush = (other: Box, share: number) =>
    Math.abs(other.x + share * other.w - line.x - share * line.w) < FLUSH
  const toldBy = (rows: readonly Box[]) => {
    const telling = rows.filter(other => Math.abs(other.w - line.w) > FLUSH)
    return [own, 1 - own, 0.5].find(share => telling.some(other => isFlush(other, share)))
  }
  const told = toldBy(near) ?? (near.length ? toldBy(connected(line, column)) : undefined)
  if (told !== undefined) return told
  if (cell && holdsMiddle(cell, line)) {
    const [left, right] = [line.x - cell.x, cell.x + cell.w - line.x - line.w]
    if (Math.abs(left - right) > line.h / 2) return left < right ? 0 : 1
    if (Math.min(left, right) > line.h) return 0.5
  }
  // Amounts of one length do not tell, but amounts are set flush right. Single digits number the rows.
  const isAmount = !/\p{L}/u.test(line.text) && /\d.*\d/.test(line.text)
  return isAmount && near.some(other => isFlush(other, 1)) ? 1 : own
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
