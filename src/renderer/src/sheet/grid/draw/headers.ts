// What frames the cells: the headers, the outline gutters, and the lines along frozen rows and columns.

import { FONT_STACK } from '../../cellLook'
import { colName } from '../../model/address'
import type { CellRange } from '../../model/records'
import type { Band } from '../geometry'
import type { Box } from '../props'
import { isWholeCols, isWholeRows, rangesOf } from '../selections'
import * as colors from './colors'
import { fillBox, fillShape, snapped } from './pen'
import type { Scene } from './scene'

/** A box from the row header's side, placed on whole pixels. */
const placed = ({ geo }: Scene, x: number, y: number, w: number, h: number): Box => {
  // Rounding can take a thin box down to nothing, so at least one pixel is kept in each direction.
  const box = snapped({ x: geo.left(x, w), y, w, h })
  return { ...box, w: Math.max(1, box.w), h: Math.max(1, box.h) }
}

export function drawHeaders(scene: Scene): void {
  const { g, pen, geo, zoom } = scene
  const { headW, headH, width, height } = geo
  // The grounds reach from the canvas's edge, under the gutters too, so drawGutters has to come
  // later.
  fillBox(g, placed(scene, 0, 0, width, headH), colors.HEAD_BG)
  fillBox(g, placed(scene, 0, 0, headW, height), colors.HEAD_BG)
  fillBox(g, placed(scene, 0, headH - 1, width, 1), colors.HEAD_LINE)
  fillBox(g, placed(scene, headW - 1, 0, 1, height), colors.HEAD_LINE)
  // Font, alignment and direction are set once for all the labels; drawHeader relies on them, and
  // the clipping below passes them on.
  pen.setFont(`${12 * zoom}px ${FONT_STACK}`)
  g.textAlign = 'center'
  g.textBaseline = 'middle'
  g.direction = 'ltr'
  for (const band of geo.cols.bands()) {
    // A column that is partly scrolled away would otherwise paint over the headers of the
    // neighbouring band or the corner.
    pen.clipped(placed(scene, band.start, 0, band.length, headH), () => drawCols(scene, band))
  }
  for (const band of geo.rows.bands()) {
    pen.clipped(placed(scene, 0, band.start, headW, band.length), () => drawRows(scene, band))
  }
  // The right angle lies 5 * zoom from the header's inner edges. With a header 40 wide and 20 high
  // at zoom 1, the corners are (35, 15), (35, 4) and (24, 15), mirrored by geo.left in a
  // right-to-left sheet.
  const [x, y] = [headW - 5 * zoom, headH - 5 * zoom]
  const leg = 11 * zoom
  fillShape(g, colors.SELECT_ALL, [
    [geo.left(x), y],
    [geo.left(x), y - leg],
    [geo.left(x - leg), y],
  ])
}

type Mark = 'none' | 'part' | 'whole'

const LABELS: Readonly<Record<Mark, string>> = {
  none: colors.HEAD_TEXT,
  part: colors.ACCENT,
  whole: colors.PAPER,
}

/** By the selected ranges that reach over the row or column. */
const markOf = (over: readonly CellRange[], isWhole: (range: CellRange) => boolean): Mark =>
  over.length ? (over.some(isWhole) ? 'whole' : 'part') : 'none'

/**
 * An unmarked header paints no ground, since drawHeaders has already laid it. An undefined color
 * falls back to the label colour of the mark, which drawRows uses for rows outside the filter.
 */
function drawHeader({ g }: Scene, box: Box, mark: Mark, label: string, color = LABELS[mark]): void {
  if (mark !== 'none') fillBox(g, box, mark === 'whole' ? colors.ACCENT : colors.HEAD_ACTIVE)
  g.fillStyle = color
  g.fillText(label, box.x + box.w / 2, box.y + box.h / 2 + 1)
}

function drawCols(scene: Scene, { lines, shift }: Band): void {
  const { g, geo, sel } = scene
  const { cols, gutH, headH } = geo
  const selected = rangesOf(sel)
  for (const c of lines) {
    const x = cols.offset(c)
    const box = placed(scene, x + shift, gutH, cols.offset(c + 1) - x, headH - gutH)
    const over = selected.filter(({ left, right }) => c >= left && c <= right)
    const mark = markOf(over, isWholeCols)
    drawHeader(scene, box, mark, colName(c))
    // Neighbours share the pixel at an edge, and the fill of a marked one can cover it, so each
    // header draws both of its edges again.
    for (const edge of [box.x, box.x + box.w]) fillBox(g, { ...box, x: edge, w: 1 }, colors.HEAD_LINE)
    if (mark === 'part') fillBox(g, { ...box, y: box.y + box.h - 2, h: 2 }, colors.ACCENT)
  }
}

function drawRows(scene: Scene, { lines, shift }: Band): void {
  const { g, geo, sel } = scene
  const { rows, gutW, headW } = geo
  const selected = rangesOf(sel)
  // Without filtered rows the list stays undefined, and the row numbers keep their usual colour.
  const list = scene.filtered.size ? scene.sheet.field('filter')?.range : undefined
  for (const r of lines) {
    const y = rows.offset(r)
    const h = rows.offset(r + 1) - y
    const box = placed(scene, gutW, y + shift, headW - gutW, h)
    const over = selected.filter(({ top, bottom }) => r >= top && r <= bottom)
    const mark = markOf(over, isWholeRows)
    // The title row is left out, and a selected row keeps the colour of its mark. A list in rows 0
    // to 9 colours the labels 2 to 10.
    const isFiltered = mark === 'none' && list && r > list.top && r <= list.bottom
    drawHeader(scene, box, mark, String(r + 1), isFiltered ? colors.HEAD_FILTERED : undefined)
    for (const edge of [box.y, box.y + box.h]) fillBox(g, { ...box, y: edge, h: 1 }, colors.HEAD_LINE)
    // Placed from the row header's side, so that the strip lies next to the cells in either
    // direction.
    if (mark === 'part') fillBox(g, placed(scene, headW - 2, y + shift, 2, h), colors.ACCENT)
  }
}

/**
 * Runs after drawHeaders, whose grounds would cover the gutters. A gutter of size 0 has to be
 * skipped here, because placed would still make it one pixel wide.
 */
export function drawGutters(scene: Scene): void {
  const { g } = scene
  const { gutW, gutH, width, height } = scene.geo
  if (gutW) {
    fillBox(g, placed(scene, 0, 0, gutW, height), colors.GUTTER)
    fillBox(g, placed(scene, gutW - 1, 0, 1, height), colors.HEAD_LINE)
  }
  if (gutH) {
    fillBox(g, placed(scene, 0, 0, width, gutH), colors.GUTTER)
    fillBox(g, placed(scene, 0, gutH - 1, width, 1), colors.HEAD_LINE)
  }
}

export function drawFrozenLines({ g, geo }: Scene): void {
  const { cols, rows, width, height } = geo
  const thickness = 1.5
  if (rows.frozen)
    fillBox(g, { x: 0, y: rows.head + rows.frozenSize - 1, w: width, h: thickness }, colors.FROZEN_LINE)
  // The thickness is passed on so that the mirrored line keeps its full width on the right side of
  // the place.
  const x = geo.left(cols.head + cols.frozenSize - 1, thickness)
  if (cols.frozen) fillBox(g, { x, y: 0, w: thickness, h: height }, colors.FROZEN_LINE)
}
