// Sparklines: the numbers of a range as a small chart in one cell.

import type { Calc } from '../calc'
import { overlaps, parseRange, splitReference } from '../model/address'
import { ChangeReader } from '../model/changeLog'
import type { CellRange, SparklineDef } from '../model/records'
import type { Sheet } from '../model/workbook'

const COLORS = { line: '#2a78d6', high: '#1baf7a', low: '#e34948' }

/** Far more than a cell has pixels for. */
const MOST_CELLS = 20_000

/**
 * What was read for one sparkline. It holds only for the `calc` it was read with; another one
 * starts a new reading.
 */
interface Reading {
  calc: Calc
  changes: ChangeReader
  values: number[]
}

/** Every frame of the grid asks, and a range may be long. */
const readings = new WeakMap<SparklineDef, Reading>()

/** None when the range names a sheet that is not there. */
export function sparkValues(def: SparklineDef, own: Sheet, calc: Calc): readonly number[] {
  const named = splitReference(def.range)
  const sheet = named.sheet === null ? own : calc.book.sheetByName(named.sheet)
  const range = parseRange(named.range)
  if (!sheet || !range) return []
  const known = readings.get(def)
  const reading = known?.calc === calc ? known : { calc, changes: new ChangeReader(), values: [] }
  const changed = reading.changes.take(sheet, calc)
  // A list of changes that miss the range keeps the old numbers. No list at all means reading
  // again.
  if (changed && !changed.some(part => overlaps(part, range))) return reading.values
  reading.values = numbersIn(sheet, range, calc)
  readings.set(def, reading)
  return reading.values
}

function numbersIn(sheet: Sheet, { top, left, bottom, right }: CellRange, calc: Calc): number[] {
  const values: number[] = []
  const last = Math.min(right, left + MOST_CELLS - 1)
  // Rounded up to whole rows: 26 columns give 770 rows, so slightly more than the limit may be
  // read.
  const rows = Math.ceil(MOST_CELLS / (last - left + 1))
  for (let r = top; r <= Math.min(bottom, top + rows - 1); r++) {
    for (let c = left; c <= last; c++) {
      const value = calc.value(sheet, r, c)
      // Blanks and text are dropped, so the points close up and a position counts numbers, not
      // cells.
      if (typeof value === 'number') values.push(value)
    }
  }
  return values
}

/** Of a cell, or where a picture of it is painted. */
interface Area {
  x: number
  y: number
  w: number
  h: number
}

export function drawSpark(
  g: CanvasRenderingContext2D,
  cell: Area,
  def: SparklineDef,
  values: readonly number[],
  zoom: number,
): void {
  if (!values.length) return
  const pad = 3 * zoom
  const box = { x: cell.x + pad, y: cell.y + pad, w: cell.w - 2 * pad, h: cell.h - 2 * pad }
  const color = def.color ?? COLORS.line
  // `reduce` without a start value throws on an empty list, so the early return above must stay.
  const low = values.reduce((a, b) => Math.min(a, b))
  const high = values.reduce((a, b) => Math.max(a, b))
  // `from` lies on the bottom edge and `to` on the top. Equal values would divide by zero; with 1
  // instead they all lie on the bottom.
  const scale = (from: number, to: number) => (value: number) =>
    box.y + box.h - ((value - from) / (to - from || 1)) * box.h

  if (def.type === 'line') {
    const yOf = scale(low, high)
    const last = values.length - 1
    // A single value stands in the middle, as there is no span to divide.
    const xOf = (i: number) => box.x + (last ? i / last : 0.5) * box.w
    g.strokeStyle = color
    g.lineWidth = Math.max(1, 1.5 * zoom)
    g.lineJoin = 'round'
    g.setLineDash([])
    g.beginPath()
    // The first `lineTo` of an empty path only sets its starting point.
    for (const [i, value] of values.entries()) g.lineTo(xOf(i), yOf(value))
    g.stroke()
    // Each mark goes to the first cell with that value. When all are equal, the low mark covers
    // the high one.
    for (const [value, mark] of [
      [high, COLORS.high],
      [low, COLORS.low],
    ] as const) {
      g.fillStyle = mark
      g.beginPath()
      g.arc(xOf(values.indexOf(value)), yOf(value), 2 * zoom, 0, 2 * Math.PI)
      g.fill()
    }
    return
  }

  // Bars grow from zero, so zero is always in the scale: 2 and 8 are drawn on 0 to 8, a quarter
  // and the whole of the height.
  const yOf = scale(Math.min(0, low), Math.max(0, high))
  const slot = box.w / values.length
  const w = Math.max(1, 0.75 * slot)
  values.forEach((value, i) => {
    // A zero is neither won nor lost, but its slot stays empty so that the others keep their
    // places.
    if (def.type === 'winloss' && !value) return
    // Wins fill the upper half and losses the lower, whatever their size. Other bars are at least
    // 1 high, so a zero still shows.
    const [y, h] =
      def.type === 'winloss'
        ? [value > 0 ? box.y : box.y + box.h / 2, box.h / 2 - zoom]
        : [Math.min(yOf(value), yOf(0)), Math.max(1, Math.abs(yOf(value) - yOf(0)))]
    g.fillStyle = value < 0 ? COLORS.low : color
    g.fillRect(box.x + i * slot + (slot - w) / 2, y, w, h)
  })
}
