// The borders of cells.

import { lineDash, lineWidth } from '../../cellLook'
import type { BorderLine, CellStyle } from '../../model/records'
import type { Region } from '../geometry'
import type { Box } from '../props'
import { TEXT } from './colors'
import { type Context, type Point, setStroke, strokeLine } from './pen'
import { contentBox, isCovered, type Scene, type SeenCell } from './scene'

const hasBorder = (look: CellStyle | undefined): look is CellStyle =>
  !!look && !!(look.bt || look.bb || look.bl || look.br || look.bd || look.bu)

export function drawBorders(scene: Scene, region: Region, cells: readonly SeenCell[]): void {
  for (const cell of cells) {
    if (!hasBorder(cell.look)) continue
    if (isCovered(cell)) drawSides(scene, cell.box, outerSides(cell, cell.look))
    else drawSides(scene, contentBox(region, cell), cell.look)
  }
  drawNeighbours(scene, region)
  scene.g.setLineDash([])
}

/** Files store a merged area's frame in all its cells: nothing of it shows inside the area. */
function outerSides({ r, c, merge }: SeenCell, { bt, bb, bl, br }: CellStyle): CellStyle {
  return {
    bt: r === merge?.top ? bt : undefined,
    bb: r === merge?.bottom ? bb : undefined,
    bl: c === merge?.left ? bl : undefined,
    br: c === merge?.right ? br : undefined,
  }
}

/** A hidden row or column next to one in view still shows the border between them. */
function drawNeighbours(scene: Scene, region: Region): void {
  const { geo, sheet, lookAt } = scene
  const { rows, cols } = region
  const hiddenBeside = (lines: number[], sizeOf: (i: number) => number) =>
    new Set(lines.flatMap(i => [i - 1, i + 1]).filter(i => i >= 0 && !sizeOf(i)))
  const draw = (r: number, c: number, sides: (look: CellStyle) => CellStyle) => {
    const look = lookAt(r, c, sheet.cell(r, c)?.s)
    if (hasBorder(look) && !sheet.mergeAt(r, c)) drawSides(scene, region.box(r, c), sides(look))
  }
  for (const r of hiddenBeside(rows.lines, i => geo.layout.rowH(i))) {
    for (const c of cols.lines) draw(r, c, ({ bt, bb }) => ({ bt, bb }))
  }
  for (const c of hiddenBeside(cols.lines, i => geo.layout.colW(i))) {
    for (const r of rows.lines) draw(r, c, ({ bl, br }) => ({ bl, br }))
  }
}

function drawSides({ g, geo }: Scene, { x, y, w, h }: Box, look: CellStyle): void {
  // A line fills the pixel after its place: at the row headers of a right-to-left sheet they would cover it.
  const isAtHeaders = Math.round(x + w) === Math.round(geo.width - geo.headW)
  const [start, end] = geo.rtl ? [x + w - (isAtHeaders ? 1 : 0), x] : [x, x + w]
  const bottom = y + h
  side(g, look.bt, [x, y], [x + w, y])
  side(g, look.bb, [x, bottom], [x + w, bottom])
  side(g, look.bl, [start, y], [start, bottom])
  side(g, look.br, [end, y], [end, bottom])
  side(g, look.bd, [start, y], [end, bottom])
  side(g, look.bu, [start, bottom], [end, y])
}

function side(g: Context, border: BorderLine | undefined, from: Point, to: Point): void {
  if (!border) return
  const isDouble = border.style === 'double'
  const width = isDouble ? 1 : lineWidth(border.style)
  setStroke(g, border.color ?? TEXT, width, lineDash(border.style))
  if (from[0] !== to[0] && from[1] !== to[1]) {
    strokeLine(g, from, to)
    return
  }
  const isLevel = from[1] === to[1]
  const [first, last] = isLevel ? [from[0], to[0]] : [from[1], to[1]]
  const edge = Math.round(isLevel ? from[1] : from[0]) + (width % 2) / 2
  // Over the last pixel too, or the frame's corner would stay open.
  const ends = [Math.round(first), Math.round(last) + 1]
  for (const across of isDouble ? [edge - 1, edge + 1] : [edge]) {
    strokeLine(g, ...ends.map((along): Point => (isLevel ? [along, across] : [across, along])))
  }
}
