// The heights that texts ask of their rows, in px at 100 % zoom.

import type { CellStyle } from '../model/records'
import { isWrapped, textPad } from './fitting'
import { fontOf, fontPixels } from './text'

let ruler: OffscreenCanvasRenderingContext2D | undefined

/** The width in px of the text's widest line. */
export function measure(text: string, font: string): number {
  ruler ??= new OffscreenCanvas(1, 1).getContext('2d')!
  if (ruler.font !== font) ruler.font = font
  return text.split('\n').reduce((most, line) => Math.max(most, ruler!.measureText(line).width), 0)
}

/** By font and word. */
const widths = new Map<string, Map<string, number>>()
const MOST_FONTS = 200
const MOST_WORDS = 20_000

/** Each word is measured once: a long column holds the same ones over and over. */
function wordWidths(font: string): (word: string) => number {
  if (widths.size > MOST_FONTS) widths.clear()
  const known = widths.get(font) ?? new Map<string, number>()
  widths.set(font, known)
  return word => {
    let width = known.get(word)
    if (width === undefined) {
      if (known.size > MOST_WORDS) known.clear()
      known.set(word, (width = measure(word, font)))
    }
    return width
  }
}

/** How many lines `wrapText` makes, without making them: a file may hold a hundred thousand such texts. */
export function countLines(text: string, room: number, widthOf: (word: string) => number): number {
  let lines = 0
  for (const paragraph of text.split(/\r\n?|\n/)) {
    lines++
    let width = 0
    let isEmpty = true
    for (const run of paragraph.match(/\S+|\s+/g) ?? []) {
      const more = widthOf(run)
      const isOver: boolean = !isEmpty && width + more > room
      if (isOver) lines++
      // Blanks that end a line are left out.
      isEmpty = isOver && !run.trim()
      width = isEmpty ? 0 : isOver ? more : width + more
    }
  }
  return lines
}

const STACKED = 255
const LINE_HEIGHT = 1.25
/** Above and below the lines, in all. */
export const LINES_MARGIN = 6

/** No row grows further by itself: others take no taller ones (409 points). */
export const TALLEST = 545

/** Whether a text in such a cell may take several lines. On paper, line breaks make some in any cell. */
export const mayBreak = (text: unknown, style: CellStyle = {}): boolean =>
  !style.rot && (isWrapped(style) || (typeof text === 'string' && text.includes('\n')))

export function lineCount(text: string, style: CellStyle, width: number): number {
  if (!mayBreak(text, style)) return 1
  if (!isWrapped(style)) return text.split('\n').length
  // At another zoom the letters are a little wider.
  const room = 0.98 * (width - 2 * textPad(style))
  return countLines(text, room, wordWidths(fontOf(style, 1)))
}

/** What a text needs of its row, with the margins above and below it. */
export function textHeight(text: string, style: CellStyle, lines: number): number {
  const pixels = fontPixels(style, 1)
  if (style.rot === STACKED) return text.length * pixels * 1.15 + 8
  if (style.rot) {
    return Math.abs(Math.sin((style.rot * Math.PI) / 180)) * measure(text, fontOf(style, 1)) + pixels + 8
  }
  return lines * pixels * LINE_HEIGHT + LINES_MARGIN
}
