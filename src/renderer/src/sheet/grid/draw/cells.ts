// The cells of a region: background, gridlines, fills, bars, contents, borders, sparklines and corner marks.

import { paintFill } from '../../cellLook'
import { drawSpark, sparkValues } from '../../charts'
import { key } from '../../model/address'
import type { Region } from '../geometry'
import type { Box } from '../props'
import { drawBorders } from './borders'
import { drawTextsBeside, textCell } from './cellText'
import { GRIDLINE, MARKS, PAPER } from './colors'
import { fillBox, fillShape, snapped } from './pen'
import { backgroundImage } from './pictures'
import { cellsOf, contentBox, isCovered, type Scene, type SeenCell } from './scene'

/**
 * Paints one region from the bottom up, so the order of the calls decides what hides what: fills
 * cover the gridlines, and text lies over fills and bars. The list from cellsOf serves twice:
 * fills, bars and texts skip the covered cells of a merged area and take the box of the whole
 * area, while borders and notes get the full list. Comments and sparklines go through forStored,
 * as a cell that holds nothing else is not in that list.
 */
export function drawCells(scene: Scene, region: Region): void {
  const all = cellsOf(scene, region)
  const cells = all.filter(cell => !isCovered(cell))
  drawBackground(scene, region)
  if (scene.sheet.field('gridlines') !== false) drawGridlines(scene, region)
  for (const cell of cells) drawFill(scene, cell, contentBox(region, cell))
  if (scene.cond.any) for (const cell of cells) drawBar(scene, cell, contentBox(region, cell))
  for (const cell of cells) textCell(scene, region, cell)
  drawTextsBeside(scene, region)
  drawBorders(scene, region, all)
  drawSparklines(scene, region)
  forStored(scene.sheet.peek('comments'), region, (thread, box) => {
    if (thread.items?.length) drawCorner(scene, box, thread.resolved ? MARKS.resolved : MARKS.comment)
  })
  // The list can hold the hidden first cell of a merged area; without the test of its size, a
  // triangle would still be painted for it.
  for (const { record, box } of all) if (record?.note && box.w && box.h) drawCorner(scene, box, MARKS.note)
}

function drawBackground({ g, sheet, geo }: Scene, { clip }: Region): void {
  const source = sheet.field('background')
  const picture = source ? backgroundImage(source) : null
  const pattern = picture && g.createPattern(picture, 'repeat')
  if (!picture || !pattern) return
  // The pattern repeats from the canvas's origin, so only the remainder of the scroll counts: at
  // 250 with a picture 100 wide, the tiles move by 50, to the left or, in a right-to-left sheet,
  // to the right.
  const across = geo.cols.scroll % picture.naturalWidth
  pattern.setTransform({ e: geo.rtl ? across : -across, f: -(geo.rows.scroll % picture.naturalHeight) })
  g.fillStyle = pattern
  g.fillRect(clip.x, clip.y, clip.w, clip.h)
}

function drawGridlines({ g, geo }: Scene, { rows, cols, range }: Region): void {
  // Rectangles: without a graphics card they are painted several times faster than a path.
  g.fillStyle = GRIDLINE
  for (const c of [...cols.lines, range.right + 1]) {
    g.fillRect(Math.round(geo.left(geo.cols.offset(c) + cols.shift)), 0, 1, geo.height)
  }
  for (const r of [...rows.lines, range.bottom + 1]) {
    g.fillRect(0, Math.round(geo.rows.offset(r) + rows.shift), geo.width, 1)
  }
}

function drawFill({ g, zoom }: Scene, { look, merge }: SeenCell, box: Box): void {
  if (paintFill(g, box, look, zoom) || !merge) return
  const { x, y, w, h } = snapped(box)
  // Hides the gridlines that run through a merged area without a fill. Its left and top pixels
  // stay free: a box from 100 with width 60 is covered from 101 up to 160, which keeps the lines
  // at 100 and 160.
  fillBox(g, { x: x + 1, y: y + 1, w: w - 1, h: h - 1 }, PAPER)
}

function drawBar({ g, cond, geo }: Scene, { r, c }: SeenCell, box: Box): void {
  const bar = cond.at(r, c)?.bar
  if (!bar) return
  const inner = box.w - 4
  // Both ends are fractions of the inner width. In a box 104 wide, 0.2 to 0.7 gives a width of 50
  // and a start of 22; right to left, x is 104 - 22 - 50 = 32 from the box's left.
  const w = Math.max(1, (bar.to - bar.from) * inner)
  const start = 2 + bar.from * inner
  const x = geo.rtl ? box.x + box.w - start - w : box.x + start
  // Only six hex digits can take the two digits of alpha below; with another notation addColorStop
  // could throw.
  if (/^#[0-9a-f]{6}$/i.test(bar.color)) {
    const fading = geo.rtl ? g.createLinearGradient(x + w, 0, x, 0) : g.createLinearGradient(x, 0, x + w, 0)
    fading.addColorStop(0, bar.color)
    fading.addColorStop(1, `${bar.color}33`)
    g.fillStyle = fading
  } else {
    g.fillStyle = bar.color
  }
  g.fillRect(x, box.y + 2, w, box.h - 3)
}

function drawSparklines({ sheet, calc, geo, pen, zoom }: Scene, region: Region): void {
  forStored(sheet.peek('sparks'), region, (def, box) => {
    const values = sparkValues(def, sheet, calc)
    pen.clipped(box, () => drawSpark(pen.g, box, def, geo.rtl ? values.toReversed() : values, zoom))
  })
}

/** What a map of the sheet holds for the cells in view. */
function forStored<T>(
  map: { _map: ReadonlyMap<string, unknown>; get(k: string): T | undefined } | null,
  region: Region,
  visit: (value: T, box: Box) => void,
): void {
  // The size of a shared map is counted anew each time; that of the map inside it is known.
  if (!map?._map.size) return
  for (const r of region.rows.lines) {
    for (const c of region.cols.lines) {
      const value = map.get(key(r, c))
      if (value) visit(value, region.box(r, c))
    }
  }
}

/** A triangle in the top corner on the cell's trailing side. */
function drawCorner({ g, geo, zoom }: Scene, { x, y, w }: Box, color: string): void {
  const leg = 6 * zoom
  const [edge, inward] = geo.rtl ? [x, leg] : [x + w, -leg]
  fillShape(g, color, [
    [edge, y],
    [edge + inward, y],
    [edge, y + leg],
  ])
}
