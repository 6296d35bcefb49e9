// Where things stand on a page, as style.

import type { CSSProperties } from 'react'
import type { TextEdit } from '../model/edits'
import type { Box } from '../model/geometry'
import { filledStyle, fontStack, textAnchor } from '../model/overlay'

/**
 * React takes bare numbers as pixels, so one page unit is one CSS pixel here.
 */
export const boxStyle = ({ x, y, w, h }: Box): CSSProperties => ({ left: x, top: y, width: w, height: h })

type TextLook = Pick<TextEdit, 'size' | 'family' | 'bold' | 'italic' | 'rtl' | 'color' | 'frame' | 'isFilled'>

/** The same place and look that the saved page gives the text. */
export function textStyle(text: TextLook & Box, pageWidth: number): CSSProperties {
  const { side, top, shift } = textAnchor(text, pageWidth)
  // `minWidth` lets longer text outgrow its box from the anchored side. The alignment matters when
  // the text is narrower: with a box of 100 and letters of 60, the spare 40 lies to the left if
  // anchored by `right`, and is halved under a shift other than 0%.
  return {
    ...side,
    top,
    transform: `translateX(${shift})`,
    minWidth: text.w,
    height: text.h,
    fontFamily: fontStack(text.family),
    fontSize: text.size,
    fontWeight: text.bold ? 700 : 400,
    fontStyle: text.italic ? 'italic' : 'normal',
    color: text.color,
    direction: text.rtl ? 'rtl' : 'ltr',
    textAlign: 'right' in side ? 'right' : shift === '0%' ? 'left' : 'center',
    ...(text.isFilled && filledStyle(text.w)),
  }
}
