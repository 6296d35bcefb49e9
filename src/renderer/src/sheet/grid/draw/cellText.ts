// The content of one cell: its picture, its check box, or its text fitted to the room that it has.

import {
  filledParts,
  fontOf,
  fontPixels,
  isFree,
  MOST_COLUMNS,
  plainAlign,
  plainVa,
  RTL_TEXT,
  SCRIPT_SIZE,
} from '../../cellLook'
import { drawCondIcon } from '../../conditional'
import { hidesFormula } from '../../model/protection'
import type { CellStyle } from '../../model/records'
import { autoFormatOf } from '../../model/text/cellText'
import { display, fitNumber, type ShownValue } from '../../model/text/formats'
import type { Region } from '../geometry'
import type { Box } from '../props'
import { FILTER_BUTTON, FILTER_MARGIN } from '../targets'
import { TEXT } from './colors'
import { drawCheck, drawTypeIcon } from './marks'
import { needFamily } from './pen'
import { drawCellPicture } from './pictures'
import { contentBox, type Scene, type SeenCell, seeCell } from './scene'
import { drawLines, drawTurned, type TextBlock } from './textLines'

export function textCell(scene: Scene, region: Region, cell: SeenCell): void {
  const { g, zoom, geo } = scene
  const { record, look = {}, value } = cell
  const box = contentBox(region, cell)
  if (record?.pic) {
    const side = plainAlign(look.ha) ?? (geo.rtl ? 'right' : 'left')
    drawCellPicture(g, box, record.pic, side, plainVa(look.va) ?? 'middle')
  } else if (look.check) {
    drawCheck(g, box, value === true, zoom)
  } else if (value !== null) {
    drawText(scene, region, cell, box)
  }
}

function shownOf({ showFormulas, sheet }: Scene, { record, look, value }: SeenCell): ShownValue {
  if (showFormulas && record?.f && !hidesFormula(sheet, record))
    return { text: record.f, align: 'left', number: false }
  return display(value, look, look?.fmt ? undefined : autoFormatOf(record))
}

function drawText(scene: Scene, region: Region, cell: SeenCell, box: Box): void {
  const { g, pen, zoom, showFormulas } = scene
  const shown = shownOf(scene, cell)
  if (!shown.text) return
  const block = blockOf(scene, cell, shown, box)
  const { look, pad } = block
  const room = box.w - 2 * pad
  drawIcons(scene, cell, block)
  if (scene.cond.at(cell.r, cell.c)?.isBare && !showFormulas) return

  if (look.font) needFamily(look.font)
  const size = (look.size || 11) * (look.script ? SCRIPT_SIZE : 1)
  pen.setFont(fontOf(look.script ? { ...look, size } : look, zoom))
  if (look.shrink && !look.wrap && !showFormulas && room > 0 && pen.width(block.text) > room) {
    // A little less, since widths do not follow sizes exactly: a number that still stuck out would turn into "#".
    const shrunk = { ...look, size: Math.max(1, (0.98 * size * room) / pen.width(block.text)) }
    pen.setFont(fontOf(shrunk, zoom))
    if (!look.script) block.fontPx = fontPixels(shrunk, zoom)
  }
  g.fillStyle = shown.color ?? look.color ?? TEXT
  g.direction = block.isRtl ? 'rtl' : 'ltr'
  if (look.rot && !showFormulas) {
    drawTurned(pen, block, look.rot)
    return
  }

  if (shown.number && !showFormulas && pen.width(block.text) > room) {
    const format = look.fmt ?? autoFormatOf(cell.record)
    const hashes = () => '#'.repeat(Math.max(1, Math.floor(room / pen.width('#'))))
    block.text = fitNumber(cell.value as number, format, room, pen.width) ?? hashes()
  }
  const width = pen.width(block.text)
  if (block.ha === 'fill' && width > 0 && width <= room)
    block.text = block.text.repeat(Math.floor(room / width))
  if (block.ha === 'centerContinuous' && !cell.merge)
    block.box = block.reach = spanAcross(scene, region, cell)
  const mayRunOut =
    !shown.number && !block.wraps && !cell.merge && block.align !== 'center' && block.ha !== 'fill'
  if (mayRunOut && width > room) block.reach = overflow(scene, region, cell, block.align, width + 2 * pad)
  else block.box = besideFilterButton(scene, cell, block, width)
  if (shown.filled && !block.wraps && !showFormulas && width <= room) {
    drawFilled(scene, block, filledParts(shown.filled, room, pen.width))
    return
  }
  drawLines(pen, block)
}

/** The number stands where all numbers do, the currency at the other edge. */
function drawFilled({ g, pen, geo }: Scene, block: TextBlock, parts: [string, string]): void {
  const sides = geo.rtl ? (['right', 'left'] as const) : (['left', 'right'] as const)
  for (const [i, text] of parts.entries()) {
    const isRtl = RTL_TEXT.test(text)
    g.direction = isRtl ? 'rtl' : 'ltr'
    if (text) drawLines(pen, { ...block, text, isRtl, ha: undefined, align: sides[i] })
  }
}

/** A title that stands on the side of its filter button moves over as far as it has room. */
function besideFilterButton(
  { sheet, geo, zoom }: Scene,
  { r, c }: SeenCell,
  block: TextBlock,
  width: number,
): Box {
  const { box, align, pad } = block
  const list = sheet.field('filter')?.range
  if (r !== list?.top || c < list.left || c > list.right || align !== (geo.rtl ? 'left' : 'right')) return box
  const by = Math.max(0, Math.min(FILTER_BUTTON * zoom + FILTER_MARGIN, box.w - 2 * pad - width - 1))
  return { ...box, x: geo.rtl ? box.x + by : box.x, w: box.w - by }
}

/** Texts that begin beside the region, frozen or scrolled out of view, and may run into it. */
export function drawTextsBeside(scene: Scene, region: Region): void {
  const { left, right } = region.range
  const lastUsed = scene.sheet.usedEnd().col
  for (const r of region.rows.lines) {
    for (const [edge, step] of [
      [left, -1],
      [right, 1],
    ]) {
      if (step > 0 && edge >= lastUsed) continue
      let c = edge
      while (Math.abs(c - edge) < MOST_COLUMNS && isFree(scene, r, c)) c += step
      if (c === edge || c < 0 || c > lastUsed) continue
      const cell = seeCell(scene, r, c, region.box(r, c))
      if (!cell.merge && cell.box.w) textCell(scene, region, cell)
    }
  }
}

function blockOf(scene: Scene, { record, look = {} }: SeenCell, shown: ShownValue, box: Box): TextBlock {
  const { zoom, geo } = scene
  const { text } = shown
  const isRtl = look.dir ? look.dir === 'rtl' : RTL_TEXT.test(text)
  const ha = scene.showFormulas ? undefined : look.ha
  const byKind = shown.align === 'center' ? 'center' : (shown.number ? !geo.rtl : isRtl) ? 'right' : 'left'
  return {
    text,
    look,
    box,
    reach: box,
    ha,
    align: plainAlign(ha) ?? byKind,
    isRtl,
    wraps: !!look.wrap || isSpread(ha) || isSpread(look.va),
    isUnderlined: !!(look.u || record?.link),
    pad: (3 + 9 * (look.indent ?? 0) + (hasTypeMark(scene, record) ? 15 : 0)) * zoom,
    fontPx: fontPixels(look, zoom),
    zoom,
  }
}

const isSpread = (way: CellStyle['ha' | 'va']) => way === 'justify' || way === 'distributed'
const hasTypeMark = ({ typeIcons }: Scene, record: SeenCell['record']) => !!record?.dt && typeIcons !== false

/** The icon of a conditional format and the mark of a linked type. */
function drawIcons(scene: Scene, { r, c, record }: SeenCell, { box, align }: TextBlock): void {
  const { g, zoom } = scene
  const corner = (atRight: boolean, size: number) =>
    [atRight ? box.x + box.w - 3 * zoom - size : box.x + 3 * zoom, box.y + (box.h - size) / 2, size] as const
  const icon = scene.cond.at(r, c)?.icon
  const iconSize = Math.min(14 * zoom, box.h - 4)
  if (icon && iconSize > 0) drawCondIcon(g, icon.set, icon.index, ...corner(scene.geo.rtl, iconSize))
  if (hasTypeMark(scene, record)) drawTypeIcon(g, ...corner(align === 'right', 12 * zoom), record!.dt!.type)
}

function spanAcross(scene: Scene, region: Region, { r, c }: SeenCell): Box {
  const joins = (next: number) =>
    isFree(scene, r, next) && scene.lookAt(r, next, scene.sheet.cell(r, next)?.s)?.ha === 'centerContinuous'
  let last = c
  while (last - c < MOST_COLUMNS - 1 && joins(last + 1)) last++
  return region.box(r, c, r, last)
}

/** The cell with the free ones that its text needs on the side where it runs out. */
function overflow(scene: Scene, region: Region, { r, c, box }: SeenCell, align: string, needed: number): Box {
  const step = (align === 'left') === scene.geo.rtl ? -1 : 1
  let reach = box
  for (
    let to = c + step;
    reach.w < needed && Math.abs(to - c) <= MOST_COLUMNS && isFree(scene, r, to);
    to += step
  ) {
    reach = region.box(r, Math.min(c, to), r, Math.max(c, to))
  }
  return reach
}
