// Setting a cell's text: in lines, spread over the width, turned or stacked. Font and colour are set already.

import { plainVa, wrapText } from '../../cellLook'
import type { CellStyle } from '../../model/records'
import type { Box } from '../props'
import type { Pen } from './pen'

type Align = 'left' | 'center' | 'right'

export interface TextBlock {
  text: string
  look: CellStyle
  /** What the text is aligned in. */
  box: Box
  /** What it may cover. */
  reach: Box
  /**
   * The style's own value, needed beside `align` because justified and distributed text is spread
   * word by word in drawLine.
   */
  ha: CellStyle['ha']
  align: Align
  isRtl: boolean
  wraps: boolean
  isUnderlined: boolean
  /** Kept free at both ends. */
  pad: number
  /** The style's size, even where a script made the font smaller. */
  fontPx: number
  zoom: number
}

const LINE_HEIGHT = 1.25
const STACK_STEP = 1.15
/**
 * Not an angle: given as `degrees`, it sets the letters upright, one below the other.
 */
const STACKED = 255
const SUBSCRIPT_DROP = 0.45

/** Where something of that width begins. */
function leftOf({ box, pad }: TextBlock, align: Align, width: number): number {
  if (align === 'center') return box.x + (box.w - width) / 2
  return align === 'left' ? box.x + pad : box.x + box.w - pad - width
}

/** Where something of that height begins. Rows that hardly hold it have no margin. */
function topOf({ box, look, zoom }: TextBlock, height: number): number {
  const va = plainVa(look.va)
  // Negative when the text is taller than its box. The margin is then 0: text at the top runs out
  // below, text at the bottom runs out above, and text in the middle does both equally.
  const free = box.h - height
  if (va === 'middle') return box.y + free / 2
  const margin = Math.min(2 * zoom, Math.max(0, free / 2))
  return va === 'top' ? box.y + margin : box.y + free - margin
}

export function drawTurned(pen: Pen, block: TextBlock, degrees: number): void {
  const { g } = pen
  const { text, box, fontPx } = block
  pen.clipped(box, () => {
    g.textAlign = 'center'
    if (degrees === STACKED) {
      // Spreading goes by code points, so a character made of a surrogate pair is not torn in two.
      const letters = [...text]
      const step = fontPx * STACK_STEP
      const top = topOf(block, letters.length * step)
      g.textBaseline = 'top'
      for (const [i, letter] of letters.entries()) g.fillText(letter, box.x + box.w / 2, top + i * step)
      return
    }
    const angle = (degrees * Math.PI) / 180
    const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
    // The size of the upright box around the turned text. A text 100 wide in a 10 px font takes 10
    // by 100 at 90 degrees. This box is what gets aligned in the cell.
    const across = cos * pen.width(text) + sin * fontPx
    const tall = sin * pen.width(text) + cos * fontPx
    // The origin moves to the middle of that box, so the text can be turned about its own centre
    // and drawn at 0, 0.
    g.translate(leftOf(block, block.align, across) + across / 2, topOf(block, tall) + tall / 2)
    // Positive degrees turn the text counterclockwise, while a canvas turns clockwise.
    g.rotate(-angle)
    g.textBaseline = 'middle'
    g.fillText(text, 0, 0)
  })
}

export function drawLines(pen: Pen, block: TextBlock): void {
  const { text, box, reach, look, pad, zoom } = block
  const room = box.w - 2 * pad
  const lines = block.wraps ? wrapText(pen, text, room) : [text]
  const lineH = block.fontPx * LINE_HEIGHT
  const height = lines.length * lineH
  const free = lines.length > 1 ? Math.max(0, box.h - 4 * zoom - height) : 0
  // Justified lines share the free height between them, distributed ones also above the first and
  // below the last. Three lines of 20 in a box of 100 at zoom 1 leave 36 after the margins: gaps
  // of 18 or of 9.
  const gap =
    look.va === 'justify'
      ? free / (lines.length - 1 || 1)
      : look.va === 'distributed'
        ? free / (lines.length + 1)
        : 0
  const top = look.va === 'distributed' && lines.length > 1 ? box.y + 2 * zoom + gap : topOf(block, height)
  const draw = () => {
    pen.g.textAlign = 'left'
    pen.g.textBaseline = 'top'
    for (const [i, line] of lines.entries()) {
      const y = top + i * (lineH + gap)
      // Lines wholly outside the reach are skipped. Whether a line is the last still goes by the
      // whole text, since that decides if it is spread.
      if (y < reach.y + reach.h && y + lineH > reach.y) drawLine(pen, block, line, y, i === lines.length - 1)
    }
  }
  // A clip for every cell would double the time of a frame.
  if (height + 2 * zoom <= box.h && lines.every(line => pen.width(line) <= room)) draw()
  else pen.clipped(reach, draw)
}

function drawLine(pen: Pen, block: TextBlock, line: string, slot: number, isLast: boolean): void {
  const { look, ha, box, pad, fontPx, isRtl } = block
  const y = slot + (look.script === 'sub' ? fontPx * SUBSCRIPT_DROP : 0)
  // Half of the extra line height goes above the letters: 2 px for a font of 16.
  const textTop = y + (fontPx * (LINE_HEIGHT - 1)) / 2
  const isSpread = ha === 'justify' || ha === 'distributed'
  const words = isSpread ? line.trim().split(/\s+/) : []
  // The last line of a justified text is not spread, and a line of one word has no gap to widen.
  // Both fall through to plain alignment below.
  if (words.length > 1 && (!isLast || (ha === 'distributed' && look.jd))) {
    const room = box.w - 2 * pad
    // Words of 20, 30 and 20 in a room of 100 get spaces of 15.
    const space = (room - words.reduce((sum, word) => sum + pen.width(word), 0)) / (words.length - 1)
    let x = box.x + pad
    // Words are placed from left to right on screen, so right-to-left text starts with its last
    // word.
    for (const word of isRtl ? words.reverse() : words) {
      pen.g.fillText(word, x, textTop)
      x += pen.width(word) + space
    }
    // The lines run through the widened spaces too.
    drawDecorations(pen, block, box.x + pad, room, y)
    return
  }
  const readingSide = isRtl ? 'right' : 'left'
  // What was not spread goes to the reading side if it ends a justified text, and to the middle
  // otherwise.
  const align = !isSpread ? block.align : ha === 'justify' && isLast ? readingSide : 'center'
  const width = pen.width(line)
  const x = leftOf(block, align, width)
  pen.g.fillText(line, x, textTop)
  drawDecorations(pen, block, x, width, y)
}

function drawDecorations({ g }: Pen, block: TextBlock, x: number, width: number, y: number): void {
  const { look, box, pad } = block
  const lineH = block.fontPx * LINE_HEIGHT
  const thickness = Math.max(1, block.zoom)
  if (look.strike) g.fillRect(x, Math.round(y + lineH * 0.55), width, thickness)
  if (!block.isUnderlined) return
  const isAccounting = look.ul === 'singleAccounting' || look.ul === 'doubleAccounting'
  // Accounting underlines span the cell between its pads, whatever the text's width, and lie
  // slightly lower.
  const [left, length] = isAccounting ? [box.x + pad, box.w - 2 * pad] : [x, width]
  const top = Math.floor(y + lineH * (isAccounting ? 0.97 : 0.9))
  g.fillRect(left, top, length, thickness)
  if (look.ul === 'double' || look.ul === 'doubleAccounting')
    g.fillRect(left, top + 2 * thickness, length, thickness)
}
