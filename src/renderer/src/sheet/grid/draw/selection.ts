// The selection and what goes with it: references, the spill outline, tracer arrows, the copied block.

import { normalize, overlaps, sameRange } from '../../model/address'
import { type CellRange, DEFAULT_COL_WIDTH, DEFAULT_ROW_HEIGHT } from '../../model/records'
import type { Region } from '../geometry'
import type { Box, TraceArrow } from '../props'
import { areaAt, isOneCell } from '../selections'
import { ACCENT, AREA_SHADE, PAPER, SHADE, SPILL } from './colors'
import {
  fillBox,
  fillDot,
  fillShape,
  inset,
  outline,
  type Point,
  setStroke,
  snapped,
  strokeLine,
} from './pen'
import type { Scene } from './scene'

/**
 * nearBox cuts 64 px beyond the grid, so the frame along a cut side falls outside the canvas and
 * does not show as a false border at its edge.
 */
const selBox = (region: Region, range: CellRange): Box => snapped(region.nearBox(normalize(range)))

export function drawFocusBands({ g, sel, focusColor }: Scene, region: Region): void {
  if (!focusColor) return
  const { x, y, w, h } = region.box(sel.active.r, sel.active.c)
  g.globalAlpha = 0.18
  // Each band takes one direction from the clip and the other from the active cell. Where they
  // cross, on the active cell, the two layers add up: an opaque colour covers 1 - 0.82 * 0.82,
  // about 33 %.
  fillBox(g, { ...region.clip, y, h }, focusColor)
  fillBox(g, { ...region.clip, x, w }, focusColor)
}

export function drawSelection(scene: Scene, region: Region): void {
  const { g, sel, calc, sheet } = scene
  for (const { range, color } of scene.highlights) {
    // Two hex digits of alpha are appended (0x22 of 255, about 13 %), so a highlight's colour must
    // be written as #rrggbb.
    fillBox(g, selBox(region, range), `${color}22`)
    setStroke(g, color, 2)
    frame(scene, selBox(region, range))
  }
  const spill = calc.spillAt(sheet, sel.active.r, sel.active.c)
  setStroke(g, SPILL, 1)
  if (spill && !isOneCell(spill.range)) outline(g, selBox(region, spill.range))
  // The shade goes under the frame and the fill handle, or it would tint them.
  shade(scene, region)
  const box = selBox(region, sel.range)
  setStroke(g, ACCENT, 2)
  frame(scene, box)
  drawFillHandle(scene, box)
  for (const arrow of scene.arrows ?? []) drawArrow(scene, region, arrow)
  for (const block of scene.copied) drawCopied(scene, selBox(region, block))
}

/** A line of 2 px over the gridlines; the start sides lie inside the box, where no header covers them. */
function frame({ g, geo }: Scene, { x, y, w, h }: Box): void {
  // With x 100 and w 50 the line runs from 101 to 150 and covers 100 to 102 and 149 to 151. From
  // right to left it runs from 100 to 149, so the right side is the one that lies inside.
  g.strokeRect(geo.rtl ? x : x + 1, y + 1, w - 1, h - 1)
}

/** The active cell of a larger selection is left out, so it shows exactly as it does otherwise. */
function shade({ g, sel, sheet }: Scene, region: Region): void {
  const active = areaAt(sheet, sel.active.r, sel.active.c)
  g.save()
  if (!sameRange(active, sel.range)) {
    // Even-odd counts a point in both rectangles twice and leaves it out, which cuts a hole over
    // the active cell. A clip can only be narrowed, hence the save and restore around it.
    g.beginPath()
    for (const { x, y, w, h } of [region.clip, selBox(region, active)]) g.rect(x, y, w, h)
    g.clip('evenodd')
  }
  for (const area of sel.areas ?? [])
    if (overlaps(area, region.range)) fillBox(g, selBox(region, area), AREA_SHADE)
  fillBox(g, selBox(region, sel.range), SHADE)
  g.restore()
}

function drawFillHandle({ g, geo }: Scene, { x, y, w, h }: Box): void {
  const corner = { x: geo.rtl ? x : x + w, y: y + h, w: 0, h: 0 }
  fillBox(g, inset(corner, -4), PAPER)
  fillBox(g, inset(corner, -3), ACCENT)
}

function drawCopied(scene: Scene, box: Box): void {
  const { g } = scene
  // On white, or the dashes would not show over the selection's own frame.
  setStroke(g, PAPER, 2)
  frame(scene, box)
  setStroke(g, ACCENT, 2, [5, 3])
  // The dashes move by 1 px every 60 ms. The remainder is taken by 8, the length of one dash and
  // gap, so the pattern starts over without a jump.
  g.lineDashOffset = -((Date.now() / 60) % 8)
  frame(scene, box)
}

function drawArrow({ g, geo, zoom }: Scene, region: Region, { to, from, color }: TraceArrow): void {
  const cell = region.box(to.r, to.c)
  const target: Point = [cell.x + cell.w / 2, cell.y + cell.h / 2]
  let start: Point = [target[0] + (geo.rtl ? 60 : -60) * zoom, target[1] - 40 * zoom]
  setStroke(g, color, 1.5)
  if (from) {
    // Not the cut box of selBox: cutting would shift the start and tilt the arrow. The start is
    // the middle of at most one default-sized cell at the range's leading top corner, however
    // large the range is.
    const { x, y, w, h } = region.rangeBox(normalize(from))
    const inside = Math.min(w, DEFAULT_COL_WIDTH * zoom) / 2
    start = [geo.rtl ? x + w - inside : x + inside, y + Math.min(h, DEFAULT_ROW_HEIGHT * zoom) / 2]
    if (!isOneCell(from)) outline(g, inset(selBox(region, from), 1))
  } else {
    const [x, y] = start
    g.strokeRect(x - 9, y - 7, 18, 14)
    strokeLine(g, [x - 9, y - 2], [x + 9, y - 2])
    strokeLine(g, [x - 3, y - 7], [x - 3, y + 7])
    // Set after the small table is drawn, so that its lines stay solid and only the arrow is
    // dashed.
    g.setLineDash([4, 3])
  }
  fillDot(g, color, start, 3)
  strokeLine(g, start, target)
  const angle = Math.atan2(target[1] - start[1], target[0] - start[0])
  // A point 9 px behind the tip, turned off the shaft by 0.4 radians. For an arrow pointing right,
  // the two lie 8.3 px back and 3.5 px above or below.
  const barb = (turn: number): Point => [
    target[0] - 9 * Math.cos(angle + turn),
    target[1] - 9 * Math.sin(angle + turn),
  ]
  fillShape(g, color, [target, barb(0.4), barb(-0.4)])
}
