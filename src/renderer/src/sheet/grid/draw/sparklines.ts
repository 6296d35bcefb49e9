// Sparklines: the numbers of a range as a small chart in one cell.

import type { Calc } from '../../calc'
import { parseRange, splitReference } from '../../model/address'
import type { Sheet, SparklineDef } from '../../model/records'
import type { Box } from '../props'
import { SPARK } from './colors'
import { type Context, fillBox, fillDot, inset, type Point, setStroke, trace } from './pen'

/** Rows and columns that are read after the first. */
const REACH = 400

/** None when the range names a sheet that is not there. */
export function sparkValues(def: SparklineDef, own: Sheet, calc: Calc): number[] {
  // A reference without a sheet name is read from the sheet the sparkline itself belongs to.
  const named = splitReference(def.range)
  const sheet = named.sheet === null ? own : calc.book.sheetByName(named.sheet)
  const range = parseRange(named.range)
  if (!sheet || !range) return []
  const values: number[] = []
  // Both ends count, so A1:A1000 is read as A1:A401.
  for (let r = range.top; r <= Math.min(range.bottom, range.top + REACH); r++) {
    for (let c = range.left; c <= Math.min(range.right, range.left + REACH); c++) {
      const value = calc.value(sheet, r, c)
      // Text and empty cells are dropped without leaving a gap: 1, "x", 3 gives two neighbouring
      // points.
      if (typeof value === 'number') values.push(value)
    }
  }
  return values
}

export function drawSpark(
  g: Context,
  cell: Box,
  def: SparklineDef,
  values: readonly number[],
  zoom: number,
): void {
  // The reductions below have no initial value and would throw on an empty list.
  if (!values.length) return
  const box = inset(cell, 3 * zoom)
  const color = def.color ?? SPARK.line
  const low = values.reduce((a, b) => Math.min(a, b))
  const high = values.reduce((a, b) => Math.max(a, b))
  // Maps `from` to the bottom edge and `to` to the top one. When both are equal the divisor
  // becomes 1, and the values lie on the bottom edge.
  const scale = (from: number, to: number) => (value: number) =>
    box.y + box.h - ((value - from) / (to - from || 1)) * box.h

  if (def.type === 'line') {
    const yOf = scale(low, high)
    const last = values.length - 1
    // A single value has no span to divide by and stands in the middle.
    const points = values.map((value, i): Point => [box.x + (last ? i / last : 0.5) * box.w, yOf(value)])
    setStroke(g, color, Math.max(1, 1.5 * zoom))
    g.lineJoin = 'round'
    trace(g, points)
    g.stroke()
    fillDot(g, SPARK.high, points[values.indexOf(high)], 2 * zoom)
    // Drawn last, so it covers the other dot when all values are equal.
    fillDot(g, SPARK.low, points[values.indexOf(low)], 2 * zoom)
    return
  }

  // Zero is always in the scale, because bars grow from it: for 2 and 4 the scale is 0 to 4, and
  // the first bar is half as high as the second.
  const yOf = scale(Math.min(0, low), Math.max(0, high))
  const slot = box.w / values.length
  const w = Math.max(1, 0.75 * slot)
  values.forEach((value, i) => {
    // A zero is neither won nor lost; its slot stays empty.
    if (def.type === 'winloss' && !value) return
    const bar =
      def.type === 'winloss'
        ? { y: value > 0 ? box.y : box.y + box.h / 2, h: box.h / 2 - zoom }
        : { y: Math.min(yOf(value), yOf(0)), h: Math.max(1, Math.abs(yOf(value) - yOf(0))) }
    fillBox(g, { x: box.x + i * slot + (slot - w) / 2, w, ...bar }, value < 0 ? SPARK.low : color)
  })
}
