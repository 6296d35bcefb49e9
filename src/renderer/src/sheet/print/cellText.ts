// The content of one printed cell: its picture, its check box, or its text, which takes the room that it has on the grid.

import { isError } from '../calc'
import {
  type Align,
  besideIcon,
  cssAlign,
  filledParts,
  fittedText,
  fontPixels,
  lastAcross,
  plainAlign,
  plainVa,
  RTL_TEXT,
  runningOut,
  textCss,
  textPad,
  textWay,
} from '../cellLook'
import type { CellRange, CellStyle, CellValue } from '../model/records'
import { ownFormat } from '../model/text/cellText'
import { display, type ShownValue } from '../model/text/formats'
import { boxAt, type Css, inside, picture } from './boxes'
import type { PrintJob } from './job'
import type { Block, Box } from './plan'

export interface PrintedCell {
  /** The cell that holds the content: of a merged area, its first one. */
  r: number
  c: number
  look: CellStyle
  /**
   * In stage pixels, except for a merged area that the page cuts: then it is measured from the
   * corner of the part shown here, so x and y may be negative.
   */
  box: Box
  isMerged: boolean
}

/** What a text may run over: the left and right ends of its block. */
export interface Surroundings {
  block: Block
  /**
   * Physical sides, not start and end: on a right-to-left sheet it is the left one that may reach
   * past the block.
   */
  left: number
  right: number
}

const ERROR_TEXTS = { blank: '', dash: '--', na: '#N/A' }
/**
 * With "unsafe", a text taller than its cell stays centred and sticks out equally above and below.
 * For bottom nothing is set here.
 */
const VERTICAL = { top: 'start', middle: 'unsafe center', bottom: undefined }
export const LINE_HEIGHT = 1.25
/** Of most fonts' letters, with all that stands above and below them. */
const OWN_HEIGHT = 1.17
const STACKED = 255

let pen: CanvasRenderingContext2D | null = null
/**
 * The string last set is kept because a canvas gives its font back in a normalised form that may
 * differ from it.
 */
let penFont = ''

/**
 * The widest line counts. A canvas measures a line break as a space, so the lines must be measured
 * one by one.
 */
function widthOf(text: string, font: string): number {
  pen ??= document.createElement('canvas').getContext('2d')!
  if (font !== penFont) pen.font = penFont = font
  if (!text.includes('\n')) return pen.measureText(text).width
  return Math.max(...text.split('\n').map(line => pen!.measureText(line).width))
}

export const cellOnly = (r: number, c: number): CellRange => ({ top: r, left: c, bottom: r, right: c })

/**
 * The first case that applies wins. Null means that nothing is drawn for this cell in this block.
 */
export function cellContent(job: PrintJob, cell: PrintedCell, around: Surroundings): HTMLElement | null {
  const { r, c, look, box } = cell
  const record = job.sheet.cell(r, c)
  const value = job.calc.value(job.sheet, r, c)
  if (record?.pic) return job.setup.draft ? null : cellPicture(job, cell, record.pic)
  // Tested before the check for null, so an empty cell still prints an unticked box. Only true
  // ticks it, not the number 1.
  if (look.check) return checkBox(box, value === true)
  if (!job.setup.draft && job.cond.at(r, c)?.isBare) return null
  if (value === null) return null
  const format = look.fmt || ownFormat(job.sheet, job.calc, r, c)
  const shown = display(value, look, format)
  // "blank" gives an empty string, which ?? keeps, so the next line draws nothing.
  if (job.setup.errors && isError(value)) shown.text = ERROR_TEXTS[job.setup.errors] ?? shown.text
  return shown.text ? cellText(job, cell, around, { ...shown, value, format }) : null
}

function cellPicture({ rtl, setup }: PrintJob, { box, look }: PrintedCell, src: string): HTMLElement {
  const element = boxAt(box, setup.blackWhite ? 'print-picture print-grey' : 'print-picture', {
    justifyContent: plainAlign(look.ha) ?? (rtl ? 'right' : 'left'),
    alignItems: { top: 'start', middle: 'center', bottom: 'end' }[plainVa(look.va) ?? 'middle'],
  })
  element.append(picture(src))
  return element
}

function checkBox(box: Box, isTicked: boolean): HTMLElement {
  const element = boxAt(box, 'print-text', { textAlign: 'center', alignContent: 'center' })
  element.textContent = isTicked ? '☑' : '☐'
  return element
}

interface Shown extends ShownValue {
  value: CellValue
  format: string | undefined
}

function cellText(job: PrintJob, cell: PrintedCell, around: Surroundings, shown: Shown): HTMLElement | null {
  const { look, isMerged } = cell
  const hasIcon = !job.setup.draft && !!job.cond.at(cell.r, cell.c)?.icon
  // A merged cell already has the box of its whole area, so only a single one is widened over its
  // neighbours.
  const whole = look.ha === 'centerContinuous' && !isMerged ? boxAcross(job, cell, around) : cell.box
  const box = hasIcon ? besideIcon(whole, job.rtl, 1) : whole
  const pad = textPad(look)
  // The icon's room is already gone from the box, and the padding counts twice: a box of 64 with a
  // pad of 3 leaves 58 for the text.
  const { text, font, isCut } = fittedText(shown, look, box.w - 2 * pad, 1, widthOf)
  if (isCut) job.cut.push(hasIcon ? { ...cell, hasIcon } : cell)
  job.fonts.add(font)
  const { align, isRtl, wraps } = textWay(text, look, shown, job.rtl)
  const lineHeight = fontPixels(look, 1) * LINE_HEIGHT
  // With a font of 16 pixels the line is 20 high, so a row below 22 is low. The letters alone need
  // 18.72: a row of 19 still just fits them, one of 18 does not.
  const isLow = lineHeight + 2 > box.h && !look.rot && look.script !== 'super'
  const justFits =
    isLow &&
    fontPixels(look, 1) * OWN_HEIGHT <= box.h &&
    !text.includes('\n') &&
    (!wraps || widthOf(text, font) + 2 * pad <= box.w)
  // The order matters: boxAt sets these one by one, and the font shorthand resets the line height,
  // which must therefore come later. An undefined entry sets nothing, so what the stage or the
  // class gives stays.
  const css: Css = {
    // The usual one is the stage's: reading a font for every cell would take longer than all the rest.
    font: font === job.font ? undefined : font,
    color: job.setup.blackWhite ? undefined : (shown.color ?? look.color),
    direction: isRtl ? 'rtl' : undefined,
    textAlign: cssAlign(look.ha) ?? align,
    lineHeight: font === job.font ? undefined : justFits ? 'normal' : String(LINE_HEIGHT),
    alignContent: justFits ? undefined : VERTICAL[plainVa(look.va) ?? 'bottom'],
    paddingInline: look.indent ? `${pad}px` : undefined,
    paddingBottom: look.script === 'super' ? `${0.45 * fontPixels(look, 1)}px` : undefined,
    whiteSpace: wraps ? 'pre-wrap' : undefined,
    ...textCss(look),
  }
  const kind = `print-text${isLow ? ' print-low' : ''}${justFits ? ' print-fitting' : ''}`
  const textAt = (place: Box, isCut: boolean) => {
    const element = boxAt(place, isCut ? `${kind} print-cut` : kind, css)
    element.textContent = text
    return element
  }

  // Cells from beside the block come here too, and draw nothing unless their text runs into it. A
  // merged area always counts as inside, as its first cell may lie on another page.
  const isInBlock = isMerged || (cell.c >= around.block.range.left && cell.c <= around.block.range.right)
  if (look.rot) return isInBlock ? turned(cell, text, font, css, align, pad) : null
  // Wrapped text breaks at the box's width, so it counts as fitting.
  const needed = wraps ? 0 : widthOf(text, font) + 2 * pad
  // Cutting every cell would double the time of a print.
  const isTall = wraps || text.includes('\n') || lineHeight > box.h
  if (needed <= box.w && shown.filled && !wraps) {
    if (!isInBlock) return null
    const window = boxAt(box, 'print-cut')
    const parts = filledParts(shown.filled, box.w - 2 * pad, part => widthOf(part, font))
    for (const [i, part] of parts.entries()) {
      // The first part goes to the start side and the others to the end side: left, then right, on
      // a left-to-right sheet.
      const side = (i === 0) === job.rtl ? 'right' : 'left'
      const direction = RTL_TEXT.test(part) ? 'rtl' : undefined
      const element = boxAt(inside(box, box), 'print-text', { ...css, textAlign: side, direction })
      element.textContent = part
      window.append(element)
    }
    return window
  }
  if (needed <= box.w) return isInBlock ? textAt(box, isTall) : null

  const mayRunOut = !shown.number && !isMerged && align !== 'center' && look.ha !== 'fill'
  const boxOver = (left: number, right: number) =>
    around.block.box({ top: cell.r, bottom: cell.r, left, right })
  // A text that may not run out keeps its own box as its reach, and the window below cuts it
  // there.
  const out = mayRunOut ? runningOut(job, cell, align, needed, boxOver) : { align, reach: box }
  const { reach } = out
  const x = Math.max(reach.x, around.left)
  // A reach from -80 that is 200 wide, in surroundings from 20 to 500, is seen from 20 to 120: x
  // is 20 and w is 100.
  const seen = { ...reach, x, w: Math.min(reach.x + reach.w, around.right) - x }
  if (seen.w <= 0) return null
  const window = boxAt(seen, 'print-cut')
  // The text keeps its full width and its place relative to the cell; only the window is narrowed,
  // so each page shows the right piece of it.
  window.append(textAt(inside({ ...box, x: leftOf(box, out.align, needed), w: needed }, seen), false))
  return window
}

/**
 * May lie left of the box when the text is wider: for x 10, w 60 and a width of 100 it gives 10,
 * -10 or -30.
 */
const leftOf = ({ x, w }: Box, align: Align, width: number) =>
  x + (w - width) * { left: 0, center: 0.5, right: 1 }[align]

function boxAcross(job: PrintJob, { r, c, box }: PrintedCell, { block }: Surroundings): Box {
  const { left, right } = block.range
  const last = c < left ? c : lastAcross(job, r, c, right)
  return last === c ? box : block.box({ ...cellOnly(r, c), right: last })
}

function turned({ box, look }: PrintedCell, text: string, font: string, css: Css, align: Align, pad: number) {
  const window = boxAt(box, 'print-cut')
  const whole = inside(box, box)
  if (look.rot === STACKED) {
    const letters = boxAt(whole, 'print-text', { ...css, textAlign: 'center' })
    // Spreading splits by code point, so a surrogate pair is not torn apart.
    letters.textContent = [...text].join('\n')
    window.append(letters)
    return window
  }
  const [w, h] = [widthOf(text, font), fontPixels(look, 1)]
  const [cos, sin] = [Math.cos, Math.sin].map(of => Math.abs(of(((look.rot ?? 0) * Math.PI) / 180)))
  // The size of the upright rectangle around the turned line. At 90 degrees, a line of 80 by 16
  // with a pad of 2 takes 20 across and 84 down.
  const [across, tall] = [cos * w + sin * h + 2 * pad, sin * w + cos * h + 4]
  const top = (box.h - tall) * { top: 0, middle: 0.5, bottom: 1 }[plainVa(look.va) ?? 'bottom']
  // CSS turns an element about its centre, so the unturned line is centred on that rectangle; its
  // x may be negative.
  const place = { x: leftOf(whole, align, across) + (across - w) / 2, y: top + (tall - h) / 2, w, h }
  const flat = { padding: '0', paddingInline: '0', whiteSpace: 'pre', alignContent: 'unsafe center' }
  // The padding is already part of the rectangle, so flat comes after css to clear it. The minus
  // is there because CSS turns clockwise for positive angles.
  const line = boxAt(place, 'print-text', { ...css, ...flat, rotate: `${-(look.rot ?? 0)}deg` })
  line.textContent = text
  window.append(line)
  return window
}
