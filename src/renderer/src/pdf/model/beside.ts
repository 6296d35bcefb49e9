// What a line stands beside and under, which tells where it may grow when it is typed anew.

import type { Box } from './geometry'

const FLUSH = 1
const ROWS = 4 // so many line heights up and down, a column is looked at
const GAP = 0.3 // of the line's height, to its neighbour

const TOUCHING = 0.2 // of the lower line's height: the lines of two columns need not stand at one height

const shared = (a: Box, b: Box) => Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y)
const isBeside = (a: Box, b: Box) => shared(a, b) > a.h / 2

/** How far a line reaches before it runs into another one, to the left and to the right. */
export function roomAround(line: Box, others: readonly Box[], pageWidth: number): [from: number, to: number] {
  let [from, to] = [0, pageWidth]
  for (const other of others) {
    if (shared(line, other) < TOUCHING * Math.min(line.h, other.h)) continue
    const gap = GAP * line.h
    if (other.x + other.w <= line.x) from = Math.max(from, Math.min(other.x + other.w + gap, line.x))
    if (other.x >= line.x + line.w) to = Math.min(to, Math.max(other.x - gap, line.x + line.w))
  }
  return [from, to]
}

/** The share of what a line grows by that goes to the left: a column may stand flush right, or centred. */
export function growthToLeft(line: Box & { rtl: boolean; text: string }, others: readonly Box[]): number {
  const own = line.rtl ? 1 : 0
  const column = others.filter(
    other =>
      !isBeside(line, other) &&
      Math.abs(other.y - line.y) < ROWS * line.h &&
      other.x < line.x + line.w &&
      line.x < other.x + other.w,
  )
  const isFlush = (other: Box, share: number) =>
    Math.abs(other.x + share * other.w - line.x - share * line.w) < FLUSH
  const telling = column.filter(other => Math.abs(other.w - line.w) > FLUSH)
  const found = [own, 1 - own, 0.5].find(share => telling.some(other => isFlush(other, share)))
  // Amounts of one length do not tell, but amounts are set flush right.
  const isAmount = !/\p{L}/u.test(line.text) && column.some(other => isFlush(other, 1))
  return found ?? (isAmount ? 1 : own)
}
