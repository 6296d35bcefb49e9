// The text of cells: fonts, alignments, decorations and lines.

import type { CellStyle } from '../model/records'
import type { FilledText } from '../model/text/formats'
import { activeTheme } from '../model/theme'

export const FONT_STACK = '"Segoe UI", Tahoma, Arial, sans-serif'

/** Holds for a text that reads from right to left: its first letter does, whatever digits stand before it. */
export const RTL_TEXT = /^\P{L}*[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/u

/** The two parts of a text between which a character fills the room. */
export function filledParts(
  { parts: [first, last], by }: FilledText,
  room: number,
  widthOf: (text: string) => number,
): [string, string] {
  if (by === ' ') return [first, last]
  const count = Math.floor((room - widthOf(first) - widthOf(last)) / widthOf(by))
  return [first + by.repeat(Math.max(0, count)), last]
}

export const fontPixels = (style: CellStyle | undefined, zoom: number): number =>
  (((style?.size || 11) * 96) / 72) * zoom

/** The CSS font of a cell. */
export function fontOf(style: CellStyle | undefined, zoom: number): string {
  const family = (style?.font || activeTheme().fonts.body).replace(/["\\\n]/g, '')
  const face = `${style?.i ? 'italic ' : ''}${style?.b ? 'bold ' : ''}`
  return `${face}${fontPixels(style, zoom).toFixed(2)}px "${family}", ${FONT_STACK}`
}

const PLAIN_ALIGN = {
  left: 'left',
  fill: 'left',
  justify: 'left',
  center: 'center',
  centerContinuous: 'center',
  distributed: 'center',
  right: 'right',
} as const

const PLAIN_VA = {
  top: 'top',
  justify: 'top',
  middle: 'middle',
  distributed: 'middle',
  bottom: 'bottom',
} as const

export const plainAlign = (ha: CellStyle['ha']) => ha && PLAIN_ALIGN[ha]
export const plainVa = (va: CellStyle['va']) => va && PLAIN_VA[va]
export const cssAlign = (ha: CellStyle['ha']) =>
  ha === 'justify' || ha === 'distributed' ? 'justify' : plainAlign(ha)

interface TextCss {
  textDecoration?: string
  textDecorationStyle?: 'double'
  textUnderlineOffset?: string
  direction?: 'ltr' | 'rtl'
  textAlignLast?: 'justify' | 'center'
  whiteSpace?: 'pre-wrap'
}

/** Only what applies, so that it can be laid over other properties. */
export function textCss(style: CellStyle | undefined): TextCss {
  const { u, ul, strike, dir, ha, jd } = style ?? {}
  const css: TextCss = {}
  if (u || strike) css.textDecoration = [u && 'underline', strike && 'line-through'].filter(Boolean).join(' ')
  if (u && (ul === 'double' || ul === 'doubleAccounting')) css.textDecorationStyle = 'double'
  if (u && (ul === 'singleAccounting' || ul === 'doubleAccounting')) css.textUnderlineOffset = '0.3em'
  if (dir) css.direction = dir
  if (ha === 'distributed') css.textAlignLast = jd ? 'justify' : 'center'
  if (ha === 'justify' || ha === 'distributed') css.whiteSpace = 'pre-wrap'
  return css
}

export function textCssText(style: CellStyle | undefined): string {
  return Object.entries(textCss(style))
    .map(([name, value]) => `${name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)}:${value}`)
    .join(';')
}

/** A word wider than the width stays whole; every paragraph gives at least one line. */
export function wrapText(
  context: { measureText(text: string): { width: number } },
  text: string,
  width: number,
): string[] {
  const lines: string[] = []
  for (const paragraph of text.split(/\r\n?|\n/)) {
    let line = ''
    for (const run of paragraph.match(/\S+|\s+/g) ?? []) {
      if (line && context.measureText(line + run).width > width) {
        lines.push(line.trimEnd())
        line = run.trimStart()
      } else {
        line += run
      }
    }
    lines.push(line)
  }
  return lines
}

/** Of raised and lowered text, against the cell's size. */
export const SCRIPT_SIZE = 0.66
