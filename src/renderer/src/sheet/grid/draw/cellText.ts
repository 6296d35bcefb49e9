// The content of one cell: its picture, its check box, or its text fitted to the room that it has.

import {
  besideIcon,
  filledParts,
  fittedText,
  fontPixels,
  ICON_SIZE,
  isFree,
  lastAcross,
  MOST_COLUMNS,
  plainAlign,
  plainVa,
  RTL_TEXT,
  runningOut,
  textPad,
  textWay,
} from '../../cellLook'
import { drawCondIcon } from '../../conditional'
import { hidesFormula } from '../../model/protection'
import type { CellStyle } from '../../model/records'
import { ownFormat } from '../../model/text/cellText'
import { display, type ShownValue } from '../../model/text/formats'
import type { Region } from '../geometry'
import type { Box } from '../props'
import { FILTER_BUTTON, FILTER_MARGIN } from '../targets'
import { TEXT } from './colors'
import { drawCheck, drawTypeIcon } from './marks'
import { needFamily } from './pen'
import { drawCellPicture } from './pictures'
import { contentBox, type Scene, type SeenCell, seeCell } from './scene'
import { drawLines, drawTurned, type TextBlock } from './textLines'

/**
 * A picture goes before a check box, and a check box before text. An empty cell with neither draws
 * nothing.
 */
export function textCell(scene: Scene, region: Region, cell: SeenCell): void {
  const { g, zoom, geo } = scene
  const { record, look = {}, value } = cell
  const box = contentBox(region, cell)
  if (record?.pic) {
    const side = plainAlign(look.ha) ?? (geo.rtl ? 'right' : 'left')
    drawCellPicture(g, box, record.pic, side, plainVa(look.va) ?? 'middle')
  } else if (look.check) {
    // Anything but a true value, an empty cell included, shows an unticked box.
    drawCheck(g, box, value === true, zoom)
  } else if (value !== null) {
    drawText(scene, region, cell, box)
  }
}

function shownOf(
  { showFormulas, sheet }: Scene,
  { record, look, value }: SeenCell,
  format: string | undefined,
): ShownValue {
  // A formula that protection hides falls through to its result, even while formulas are shown.
  if (showFormulas && record?.f && !hidesFormula(sheet, record))
    return { text: record.f, align: 'left', number: false }
  return display(value, look, format)
}

/**
 * The order matters: the icon is placed in the full box before the text's room shrinks, and the
 * font is set before the width is measured, on which all later choices rest.
 */
function drawText(scene: Scene, region: Region, cell: SeenCell, box: Box): void {
  const { g, pen, zoom, showFormulas } = scene
  const format = cell.look?.fmt || ownFormat(scene.sheet, scene.calc, cell.r, cell.c)
  const shown = shownOf(scene, cell, format)
  if (!shown.text) return
  const block = blockOf(scene, cell, shown, box)
  const { look, pad } = block
  drawIcons(scene, cell, block)
  const { icon, isBare } = scene.cond.at(cell.r, cell.c) ?? {}
  // Comes after the icons, as a bare one stands in place of the text. While formulas are shown the
  // text is drawn all the same.
  if (isBare && !showFormulas) return
  if (icon) block.box = block.reach = besideIcon(box, scene.geo.rtl, zoom)
  // A box 80 wide with a pad of 3 leaves 74 for the text.
  const room = block.box.w - 2 * pad

  if (look.font) needFamily(look.font)
  // While formulas are shown, plain numbers too are fitted as text.
  const { text, font, shrunk, isCut } = fittedText(
    { ...shown, number: shown.number && !showFormulas, value: cell.value, format },
    look,
    room,
    zoom,
    pen.widthIn,
  )
  if (isCut) scene.cut.push(icon ? { ...cell, hasIcon: true } : cell)
  pen.setFont(font)
  block.text = text
  if (shrunk && !look.script) block.fontPx = fontPixels({ size: shrunk }, zoom)
  g.fillStyle = shown.color ?? look.color ?? TEXT
  g.direction = block.isRtl ? 'rtl' : 'ltr'
  // Turned text leaves here, so it neither runs into neighbours nor makes way for a filter button.
  if (look.rot) {
    drawTurned(pen, block, look.rot)
    return
  }

  const width = pen.width(block.text)
  if (block.ha === 'centerContinuous' && !cell.merge)
    block.box = block.reach = region.box(cell.r, cell.c, cell.r, lastAcross(scene, cell.r, cell.c))
  // Numbers, wrapped, merged, centred and filling texts stay in their own cells.
  const mayRunOut =
    !shown.number && !block.wraps && !cell.merge && block.align !== 'center' && block.ha !== 'fill'
  // A title with a filter button does not run out, however long it is.
  if (hasFilterButton(scene, cell)) besideFilterButton(scene, block, width)
  else if (mayRunOut && width > room) {
    const boxOver = (left: number, right: number) => region.box(cell.r, left, cell.r, right)
    // Here the pad counts on both sides again, since the box has to hold the text and its margins.
    Object.assign(block, runningOut(scene, cell, block.align, width + 2 * pad, boxOver))
  }
  // Parts are set at opposite edges only when the whole text fits; otherwise it is drawn as one
  // piece.
  if (shown.filled && !block.wraps && !showFormulas && width <= room) {
    drawFilled(scene, block, filledParts(shown.filled, room, pen.width))
    return
  }
  drawLines(pen, block)
}

/** The number stands where all numbers do, the currency at the other edge. */
function drawFilled({ g, pen, geo }: Scene, block: TextBlock, parts: [string, string]): void {
  // The first part stands where reading begins, the second at the other edge, so a right-to-left
  // sheet swaps them.
  const sides = geo.rtl ? (['right', 'left'] as const) : (['left', 'right'] as const)
  for (const [i, text] of parts.entries()) {
    const isRtl = RTL_TEXT.test(text)
    g.direction = isRtl ? 'rtl' : 'ltr'
    // `ha` is cleared so that `align` alone places the part, each with the direction of its own
    // text.
    if (text) drawLines(pen, { ...block, text, isRtl, ha: undefined, align: sides[i] })
  }
}

function hasFilterButton({ sheet }: Scene, { r, c }: SeenCell): boolean {
  const list = sheet.field('filter')?.range
  // Without a filter, `list?.top` is undefined and equals no row, so the tests after it never
  // touch a missing list.
  return r === list?.top && c >= list.left && c <= list.right
}

/**
 * A title ends at its filter button. One that begins there goes on from it, and what only stands there, as a year does, moves
 * over as far as it has room.
 */
function besideFilterButton({ geo, zoom }: Scene, block: TextBlock, width: number): void {
  const { text, box, align, pad, wraps, isRtl } = block
  // Limited to the width of the cell, or a narrow column would be left with a negative width.
  const button = Math.min(FILTER_BUTTON * zoom + FILTER_MARGIN, box.w)
  const without = (by: number): Box => ({ ...box, x: geo.rtl ? box.x + by : box.x, w: box.w - by })
  if (align === (geo.rtl ? 'left' : 'right')) {
    // A text begins at the button's side if it runs against the direction of the sheet and has
    // letters.
    const beginsThere = isRtl !== geo.rtl && !wraps && /\p{L}/u.test(text)
    // Moves by the free space at most: a box of 100 with a pad of 3 and a text of 80 leaves 100 -
    // 6 - 80 - 1 = 13. A text of 95 leaves less than nothing and does not move.
    const free = Math.max(0, Math.min(button, box.w - 2 * pad - width - 1))
    block.box = without(beginsThere ? button : free)
  } else if (align !== 'center' && !wraps) block.box = block.reach = without(button)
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
      // Nothing stands to the right of the last used column, so the walk is spared.
      if (step > 0 && edge >= lastUsed) continue
      // Starts on the edge column inside the region. If that is taken, no text can come in and `c`
      // stays at the edge. With columns 5 and 4 free and a text in 3, a region that begins at 5
      // draws the cell in 3.
      let c = edge
      while (Math.abs(c - edge) < MOST_COLUMNS && isFree(scene, r, c)) c += step
      if (c === edge || c < 0 || c > lastUsed) continue
      const cell = seeCell(scene, r, c, region.box(r, c))
      // Merged cells do not run out, and a column without width is hidden.
      if (!cell.merge && cell.box.w) textCell(scene, region, cell)
    }
  }
}

/** Formulas are shown as they were typed, whatever their cells do with results. */
const asTyped = ({ ha: _ha, rot: _rot, shrink: _shrink, ...look }: CellStyle): CellStyle => look

/**
 * The box and the reach start as the whole cell; `drawText` narrows or widens them later. The 15
 * added to the pad is the room of the type mark: 3 of margin and 12 of size, as in `drawIcons`.
 */
function blockOf(scene: Scene, { record, look: own = {} }: SeenCell, shown: ShownValue, box: Box): TextBlock {
  const { zoom, geo, showFormulas } = scene
  const { text } = shown
  const look = showFormulas ? asTyped(own) : own
  return {
    text,
    look,
    box,
    reach: box,
    ha: look.ha,
    ...textWay(text, look, shown, geo.rtl),
    isUnderlined: !!(look.u || record?.link),
    pad: (textPad(look) + (hasTypeMark(scene, record) ? 15 : 0)) * zoom,
    fontPx: fontPixels(look, zoom),
    zoom,
  }
}

/**
 * The marks are on unless they are switched off: undefined counts as on.
 */
const hasTypeMark = ({ typeIcons }: Scene, record: SeenCell['record']) => !!record?.dt && typeIcons !== false

/** The icon of a conditional format and the mark of a linked type. */
function drawIcons(scene: Scene, { r, c, record }: SeenCell, { box, align }: TextBlock): void {
  const { g, zoom } = scene
  // Places a square mark 3 from the left or right edge, scaled by the zoom, and centres it in the
  // height.
  const corner = (atRight: boolean, size: number) =>
    [atRight ? box.x + box.w - 3 * zoom - size : box.x + 3 * zoom, box.y + (box.h - size) / 2, size] as const
  const icon = scene.cond.at(r, c)?.icon
  // The icon shrinks with a low row, and in one of 4 pixels or less it is not drawn.
  const iconSize = Math.min(ICON_SIZE * zoom, box.h - 4)
  if (icon && iconSize > 0) drawCondIcon(g, icon.set, icon.index, ...corner(scene.geo.rtl, iconSize))
  if (hasTypeMark(scene, record)) drawTypeIcon(g, ...corner(align === 'right', 12 * zoom), record!.dt!.type)
}
