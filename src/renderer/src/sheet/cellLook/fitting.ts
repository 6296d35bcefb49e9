// How a cell's text takes the room that it has: the same on the grid and on paper.

import type { CellPosition, CellStyle, CellValue } from '../model/records'
import { fitNumber, type ShownValue } from '../model/text/formats'
import { fontOf, plainAlign, RTL_TEXT, SCRIPT_SIZE } from './text'

export type Align = 'left' | 'center' | 'right'

const isSpread = (way: CellStyle['ha' | 'va']) => way === 'justify' || way === 'distributed'

/** Whether a text in such a cell goes on in a further line where its column ends. */
export const isWrapped = ({ wrap, ha, va }: CellStyle): boolean => !!wrap || isSpread(ha) || isSpread(va)

interface TextWay {
  align: Align
  isRtl: boolean
  wraps: boolean
}

/** `rtl` says that the sheet runs from the right: then numbers stand at the left. */
export function textWay(
  text: string,
  look: CellStyle,
  { align, number }: Pick<ShownValue, 'align' | 'number'>,
  rtl: boolean,
): TextWay {
  const isRtl = look.dir ? look.dir === 'rtl' : RTL_TEXT.test(text)
  const byKind = align === 'center' ? 'center' : (number ? !rtl : isRtl) ? 'right' : 'left'
  return {
    align: plainAlign(look.ha) ?? byKind,
    isRtl,
    wraps: isWrapped(look),
  }
}

const MARGIN = 3
/** Kept free at both ends of a text, in pixels. */
export const textPad = ({ indent = 0 }: CellStyle): number => MARGIN + 9 * indent

/** What a column's width in characters leaves beside its digits, in pixels: a number may take all the rest. */
const BESIDE_DIGITS = 5

export interface ShownCell extends CellPosition {
  /** With what conditional formats add to it; else that of the cell. */
  look?: CellStyle
  hasIcon?: boolean
}

/** The side of a conditional format's icon, in pixels. */
export const ICON_SIZE = 14
/** What it takes of its cell, at the side where the sheet begins. */
export const ICON_ROOM = MARGIN + ICON_SIZE

export function besideIcon<B extends { x: number; w: number }>(box: B, rtl: boolean, zoom: number): B {
  const room = Math.min(ICON_ROOM * zoom, box.w)
  return { ...box, x: rtl ? box.x : box.x + room, w: box.w - room }
}

/** What a number may take of the room that a text has. */
export const numberRoom = (room: number, zoom: number): number => room + (2 * MARGIN - BESIDE_DIGITS) * zoom

interface FittedText {
  text: string
  font: string
  /** A number that does not show all of its digits. */
  isCut?: boolean
  /** The points to which it was shrunk. */
  shrunk?: number
}

/** Shrunk, shortened or repeated. `room` is in pixels at this zoom. */
export function fittedText(
  { text, number, value, format }: ShownValue & { value: CellValue; format: string | undefined },
  look: CellStyle,
  room: number,
  zoom: number,
  widthIn: (text: string, font: string) => number,
): FittedText {
  const size = (look.size || 11) * (look.script ? SCRIPT_SIZE : 1)
  let font = fontOf(look.script ? { ...look, size } : look, zoom)
  let shrunk: number | undefined
  if (look.shrink && !look.wrap && room > 0 && widthIn(text, font) > room) {
    // A little less, since widths do not follow sizes exactly: a number that still stuck out would turn into "#".
    shrunk = Math.max(1, (0.98 * size * room) / widthIn(text, font))
    font = fontOf({ ...look, size: shrunk }, zoom)
  }
  if (look.rot) return { text, font, shrunk }
  const widthOf = (part: string) => widthIn(part, font)
  const digitsRoom = numberRoom(room, zoom)
  if (number && widthOf(text) > digitsRoom) {
    const hashes = () => '#'.repeat(Math.max(1, Math.floor(room / widthOf('#'))))
    const fitted = fitNumber(value as number, format, digitsRoom, widthOf) ?? hashes()
    return { text: fitted, font, shrunk, isCut: true }
  }
  const width = look.ha === 'fill' ? widthOf(text) : 0
  return { text: width > 0 && width <= room ? text.repeat(Math.floor(room / width)) : text, font, shrunk }
}
