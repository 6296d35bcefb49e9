// Text in drawings: measured, wrapped, placed, each line in its own direction.
import { xmlText } from './spec'
import { esc } from './svg'
import { FONT, MUTED } from './theme'

/** The width in px of a text set in a font, the font written as in a style sheet. */
type TextMeasurer = (text: string, font: string) => number

let measurer: TextMeasurer | null = null

export function textWidth(text: string, size: number, weight = 400, stack = FONT): number {
  measurer ??= canvasMeasurer() ?? roughWidth
  return measurer(text, `${weight} ${size}px ${stack}`)
}

/**
 * A picture knows only the fonts of the system, never those that a page has loaded for itself. So the canvas
 * belongs to a bare document of its own, where both see the same fonts. It must stay in the page: without a
 * frame a canvas measures nothing.
 */
function canvasMeasurer(): TextMeasurer | null {
  const context = typeof document === 'undefined' ? workerContext() : frameContext()
  if (!context) return null
  return (text, font) => {
    context.font = font
    return context.measureText(text).width
  }
}

function workerContext() {
  return typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')
}

function frameContext(): CanvasRenderingContext2D | null {
  // A page in a test has no canvas to draw on, and may load no frames.
  if (!document.createElement('canvas').getContext('2d')) return null
  const frame = document.createElement('iframe')
  frame.hidden = true
  frame.tabIndex = -1
  frame.setAttribute('aria-hidden', 'true')
  document.documentElement.append(frame)
  const owner = frame.contentDocument ?? document
  return owner.createElement('canvas').getContext('2d')
}

// Widths in parts of the font size, near those of a plain sans serif face.
const ROUGH_WIDTHS: [RegExp, number][] = [
  [/\p{M}|\p{Cf}/u, 0],
  [/[\s.,:;'|!ijl]/, 0.27],
  [/[\u0600-\u06ff\ufb50-\ufeff]/, 0.48],
  [/[A-Zmw@%]/, 0.7],
  [/[\u1100-\u11ff\u2e80-\uffef]|\p{Extended_Pictographic}/u, 1],
]

/** An estimate for where nothing can measure: files are also written without a page. */
function roughWidth(text: string, font: string): number {
  const [, weight, size] = /^(\d+) ([\d.]+)px/.exec(font) ?? [0, 400, 16]
  let ems = 0
  for (const sign of text) ems += ROUGH_WIDTHS.find(([signs]) => signs.test(sign))?.[1] ?? 0.55
  return ems * Number(size) * (Number(weight) >= 600 ? 1.06 : 1)
}

export function dirOf(text: string): 'rtl' | 'ltr' {
  return /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/.test(text) ? 'rtl' : 'ltr'
}

/** Breaks a text between words. A word wider than the line stands alone on its own. */
export function wrap(text: string, size: number, maxWidth: number, weight = 400): string[] {
  return text.split('\n').flatMap(paragraph => {
    const lines: string[] = []
    let line = ''
    for (const word of paragraph.split(/\s+/).filter(Boolean)) {
      const tried = line ? `${line} ${word}` : word
      if (line && textWidth(tried, size, weight) > maxWidth) {
        lines.push(line)
        line = word
      } else line = tried
    }
    return [...lines, line]
  })
}

/** The text cut to a width, with an ellipsis for what is missing. A number at its end stays: names differ there. */
export function fitText(text: string, size: number, maxWidth: number, weight = 400): string {
  if (textWidth(text, size, weight) <= maxWidth) return text
  const [tail] = /\p{N}{0,4}$/u.exec(text)!
  const signs = [...new Intl.Segmenter().segment(text.slice(0, 300))].map(part => part.segment)
  const cut = (length: number) => `${signs.slice(0, length).join('').trimEnd()}…${tail}`
  let low = 0
  let high = signs.length - 1
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (textWidth(cut(middle), size, weight) <= maxWidth) low = middle
    else high = middle - 1
  }
  return cut(low)
}

/** Words that leave their shape take some of its colour along: white on white paper, nobody could read them. */
export function withHalo(words: string, fill: string): string {
  return `<g stroke="${fill}" stroke-width="5" stroke-linejoin="round">${words}</g>${words}`
}

export type Anchor = 'start' | 'middle' | 'end'

interface TextLook {
  size: number
  fill: string
  weight: number
}

function textElement(text: string, x: number, y: number, anchor: Anchor, look: TextLook): string {
  return (
    `<text x="${x}" y="${y}" text-anchor="${anchor}" dominant-baseline="central" direction="${dirOf(text)}"` +
    ` font-family="${esc(FONT)}" font-size="${look.size}" font-weight="${look.weight}" fill="${look.fill}">` +
    `${esc(text)}</text>`
  )
}

/** Wrapped lines, centred as a block on a point. */
export function textBlock(
  text: string,
  cx: number,
  cy: number,
  size: number,
  fill: string,
  maxWidth: number,
  weight = 400,
): string {
  const lines = wrap(xmlText(text), size, maxWidth, weight)
  const height = 1.25 * size
  const top = cy - ((lines.length - 1) * height) / 2
  return lines
    .map((line, i) => textElement(line, cx, top + i * height, 'middle', { size, fill, weight }))
    .join('')
}

/** One line. The anchor names a side of the picture, whatever the text's direction. */
export function label(
  text: string,
  x: number,
  y: number,
  anchor: Anchor,
  size = 12,
  fill = MUTED,
  weight = 400,
): string {
  // A right-to-left text starts at its right edge.
  const swapped = { start: 'end', middle: 'middle', end: 'start' } as const
  const side = dirOf(text) === 'rtl' ? swapped[anchor] : anchor
  return textElement(text, x, y, side, { size, fill, weight })
}
