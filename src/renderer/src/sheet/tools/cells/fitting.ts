// The sizes that rows and columns need for their cells, in px; null for the default size.

import type { Calc } from '../../calc'
import { wrapText } from '../../cellLook'
import { measure, span } from '../../commands'
import { FILTER_BUTTON_ROOM, fontOf } from '../../grid'
import type { CellStyle } from '../../model/records'
import { FORMULA_STEP, type Steps } from '../../model/slices'
import { shownText } from '../../model/text/cellText'
import type { Sheet } from '../../model/workbook'

const WIDEST = 600
const STACKED = 255
const LINE_HEIGHT = 1.25
/** Above and below the lines, in all. */
const MARGIN = 6
const SPREAD = ['justify', 'distributed']

export function* fittedWidths(
  sheet: Sheet,
  calc: Calc,
  columns: readonly number[],
): Steps<(number | null)[]> {
  const { row, col } = sheet.usedEnd()
  const filter = sheet.field('filter')?.range
  const widths: (number | null)[] = []
  for (const c of columns) {
    const done = widths.length
    let widest = 0
    for (let r = 0; r <= row && c <= col; r++) {
      if (r % FORMULA_STEP === 0) yield (done + r / (row + 1)) / columns.length
      const cell = sheet.cell(r, c)
      const text = cell && !sheet.mergeAt(r, c) && shownText(sheet, calc, r, c)
      if (!text) continue
      const button = filter?.top === r && c >= filter.left && c <= filter.right ? FILTER_BUTTON_ROOM : 0
      // It covers as much on both sides of a centred title.
      const room = cell.s?.ha === 'center' ? 2 * button : button
      widest = Math.max(widest, Math.ceil(measure(text, fontOf(cell.s ?? {}, 1))) + 10 + room)
    }
    widths.push(widest ? Math.min(widest, WIDEST) : null)
  }
  return widths
}

export function* fittedHeights(sheet: Sheet, calc: Calc, rows: readonly number[]): Steps<(number | null)[]> {
  const { row, col } = sheet.usedEnd()
  const heights: (number | null)[] = []
  for (const r of rows) {
    let tallest = 0
    for (let c = 0; c <= col && r <= row; c++) {
      const cell = sheet.cell(r, c)
      if (!cell) continue
      const area = sheet.mergeAt(r, c)
      if (area && (area.top < area.bottom || area.left < c)) continue
      const width = span(c, area?.right ?? c).reduce((sum, col) => sum + sheet.colWidth(col), 0)
      tallest = Math.max(tallest, heightOf(shownText(sheet, calc, r, c), cell.s ?? {}, width))
    }
    heights.push(tallest > sheet.usualHeight ? tallest : null)
    yield heights.length / rows.length
  }
  return heights
}

function heightOf(text: string, style: CellStyle, width: number): number {
  const points = style.size ?? 11
  const pixels = (points * 96) / 72
  if (style.rot === STACKED) return text.length * pixels * 1.15 + 8
  if (style.rot) {
    return Math.abs(Math.sin((style.rot * Math.PI) / 180)) * measure(text, fontOf(style, 1)) + pixels + 8
  }
  const wraps = style.wrap || SPREAD.includes(style.ha ?? '') || SPREAD.includes(style.va ?? '')
  if (!wraps) return pixels * LINE_HEIGHT + MARGIN
  // At another zoom the letters are a little wider.
  const room = 0.98 * (width - 2 * (3 + 9 * (style.indent ?? 0)))
  const context = { measureText: (part: string) => ({ width: measure(part, fontOf(style, 1)) }) }
  return wrapText(context, text, room).length * pixels * LINE_HEIGHT + MARGIN
}
