// What can be edited on a page: its lines of text and its pictures. Written on the data of the renderer's own version.

import type { PDFPageProxy } from 'pdfjs-dist'
import { RTL_LETTER, repairArabic } from './arabic'
import { type Box, type Matrix, multiply, unitSquareBox } from './geometry'

export interface TextBlock extends Box {
  id: string
  text: string // in reading order
  size: number
  rtl: boolean
  family: string
  bold: boolean
  italic: boolean
}

export interface ImageBlock extends Box {
  id: string
}

export interface PageContent {
  texts: TextBlock[] // from the top of the page down, each line from left to right
  images: ImageBlock[] // in drawing order
}

/** Where a piece of visible text stands on the shown page. */
export interface TextBox {
  x: number
  w: number
  baseline: number
}

/** All text of a page, in whatever direction it runs. */
export async function textBoxes(page: PDFPageProxy): Promise<TextBox[]> {
  const toPage = page.getViewport({ scale: 1 }).transform as unknown as Matrix
  const { items } = await page.getTextContent()
  return (items as TextItem[])
    .filter(item => item.str?.trim())
    .map(item => {
      const [, , , , x, baseline] = multiply(item.transform as unknown as Matrix, toPage)
      return { x, w: item.width * page.userUnit, baseline }
    })
}

interface TextPiece {
  str: string
  x: number
  baseline: number
  width: number
  size: number
  fontName: string
}

/** The renderer's operation codes; a test compares them with its own table. */
export const OPERATIONS = {
  save: 10,
  restore: 11,
  transform: 12,
  showText: 44,
  paintFormXObjectBegin: 74,
  paintFormXObjectEnd: 75,
  paintImageXObject: 85,
  paintInlineImageXObject: 86,
} as const

const MIN_IMAGE_SIZE = 12
const WORD_GAP = 0.16 // of the font size, between two words
const COLUMN_GAP = 1.4 // of the font size, between two blocks
const SAME_LINE = 0.35 // of the font size, between two baselines
const MIN_SPACE_WIDTH = 120 // thousandths of the font size
const MAX_SLANT = 0.01
export const ASCENT = 0.88 // of the font size, from the top of a line to its baseline
export const LINE_HEIGHT = 1.18

const FONT_FAMILIES: readonly [RegExp, string][] = [
  [/times/i, 'Times New Roman'],
  [/helvetica|arial/i, 'Arial'],
  [/courier/i, 'Courier New'],
  [/calibri|carlito/i, 'Calibri'],
  [/cambria|caladea/i, 'Cambria'],
  [/segoe/i, 'Segoe UI'],
  [/tahoma/i, 'Tahoma'],
  [/verdana/i, 'Verdana'],
  [/georgia/i, 'Georgia'],
  [/aptos/i, 'Aptos'],
  [/majalla/i, 'Sakkal Majalla'],
  [/traditional\s*arabic|tradarab/i, 'Traditional Arabic'],
  [/simplified\s*arabic|simparab/i, 'Simplified Arabic'],
]

/** The page must have been drawn once: only then are its fonts known. */
export async function analyzePage(page: PDFPageProxy, pageIndex: number): Promise<PageContent> {
  const viewport = page.getViewport({ scale: 1 })
  const toPage = viewport.transform as unknown as Matrix
  const [content, { images, glyphs }] = await Promise.all([
    page.getTextContent(),
    findImages(page, pageIndex),
  ])
  const items = content.items.filter(item => 'str' in item && item.str !== '') as TextItem[]
  const texts = repairArabic(
    items.map(item => ({ text: item.str, rtl: item.dir === 'rtl' })),
    glyphs,
  )
  const pieces: TextPiece[] = []
  for (const [i, item] of items.entries()) {
    const [a, b, c, d, x, baseline] = multiply(item.transform as unknown as Matrix, toPage)
    const size = Math.hypot(c, d)
    // Turned, slanted, mirrored and downward text is not edited as a line.
    if (Math.abs(b) > MAX_SLANT || Math.abs(c) > MAX_SLANT || size < 1) continue
    if (a <= 0 || d >= 0 || item.dir === 'ttb') continue
    const width = item.width * page.userUnit
    pieces.push({ str: texts[i]!, x, baseline, width, size, fontName: item.fontName })
  }
  return { texts: groupLines(page, pieces, pageIndex), images }
}

interface TextItem {
  str: string
  dir: string
  transform: number[]
  width: number
  fontName: string
}

async function findImages(page: PDFPageProxy, pageIndex: number) {
  const { fnArray, argsArray } = await page.getOperatorList()
  const images: ImageBlock[] = []
  const saved: Matrix[] = []
  let matrix = page.getViewport({ scale: 1 }).transform as unknown as Matrix
  for (const [i, code] of fnArray.entries()) {
    const operands = argsArray[i]
    if (code === OPERATIONS.save) saved.push(matrix)
    else if (code === OPERATIONS.restore || code === OPERATIONS.paintFormXObjectEnd)
      matrix = saved.pop() ?? matrix
    else if (code === OPERATIONS.transform) matrix = multiply(operands as Matrix, matrix)
    else if (code === OPERATIONS.paintFormXObjectBegin) {
      saved.push(matrix)
      if (operands?.[0]) matrix = multiply(Array.from(operands[0] as number[]) as unknown as Matrix, matrix)
    } else if (code === OPERATIONS.paintImageXObject || code === OPERATIONS.paintInlineImageXObject) {
      const [x0, y0, x1, y1] = unitSquareBox(matrix)
      const [w, h] = [x1 - x0, y1 - y0]
      if (w >= MIN_IMAGE_SIZE && h >= MIN_IMAGE_SIZE)
        images.push({ id: `p${pageIndex}i${images.length}`, x: x0, y: y0, w, h })
    }
  }
  return { images, glyphs: drawnGlyphs(fnArray, argsArray) }
}

interface DrawnGlyph {
  unicode?: string
  width?: number
}

/** In drawing order; a glyph that stands for several letters is one entry. */
function drawnGlyphs(fnArray: readonly number[], argsArray: readonly any[]): string[] {
  const glyphs: string[] = []
  for (const [i, code] of fnArray.entries()) {
    if (code !== OPERATIONS.showText) continue
    for (const glyph of (argsArray[i]?.[0] ?? []) as (DrawnGlyph | number | null)[]) {
      if (!glyph || typeof glyph !== 'object') continue
      const text = (glyph.unicode ?? '').normalize('NFKC')
      if (text.trim()) glyphs.push(text)
      else if (text && (glyph.width ?? MIN_SPACE_WIDTH) >= MIN_SPACE_WIDTH) glyphs.push(' ')
    }
  }
  return glyphs
}

const endOf = (piece: TextPiece) => piece.x + piece.width
const isBlank = (piece: TextPiece) => !piece.str.trim()

function groupLines(page: PDFPageProxy, pieces: readonly TextPiece[], pageIndex: number): TextBlock[] {
  const lines: TextPiece[][] = []
  for (const piece of [...pieces].sort((a, b) => a.baseline - b.baseline || a.x - b.x)) {
    const line = lines.find(([first]) => Math.abs(first!.baseline - piece.baseline) < SAME_LINE * first!.size)
    if (line) line.push(piece)
    else lines.push([piece])
  }
  const blocks: TextBlock[] = []
  for (const run of lines.flatMap(cutRuns)) {
    const visible = run.filter(piece => !isBlank(piece))
    const [first] = visible
    if (!first) continue
    const rtl = isRightToLeft(visible)
    const size = Math.max(...visible.map(piece => piece.size))
    blocks.push({
      id: `p${pageIndex}t${blocks.length}`,
      text: joined(run, rtl),
      x: first.x,
      y: first.baseline - ASCENT * size,
      w: Math.max(...visible.map(endOf)) - first.x,
      h: LINE_HEIGHT * size,
      size,
      rtl,
      ...describeFont(page, first.fontName),
    })
  }
  return blocks
}

/** Cuts a line where columns part. */
function cutRuns(line: TextPiece[]): TextPiece[][] {
  const runs: TextPiece[][] = [[]]
  for (const piece of line.sort((a, b) => a.x - b.x)) {
    const last = runs.at(-1)!.at(-1)
    if (isBlank(piece) && piece.width > COLUMN_GAP * piece.size) runs.push([])
    else if (last && piece.x - endOf(last) > COLUMN_GAP * Math.max(last.size, piece.size)) runs.push([piece])
    else runs.at(-1)!.push(piece)
  }
  return runs
}

function isRightToLeft(pieces: readonly TextPiece[]): boolean {
  let [rtl, all] = [0, 0]
  for (const { str } of pieces) {
    all += str.length
    if (RTL_LETTER.test(str)) rtl += str.length
  }
  return rtl > all / 2
}

function joined(run: readonly TextPiece[], rtl: boolean): string {
  const pieces = rtl ? [...run].reverse() : run
  let text = ''
  for (const [i, piece] of pieces.entries()) {
    text += piece.str
    const next = pieces[i + 1]
    if (!next || /\s$/.test(piece.str) || /^\s/.test(next.str)) continue
    const gap = rtl ? piece.x - endOf(next) : next.x - endOf(piece)
    if (gap > WORD_GAP * piece.size) text += ' '
  }
  return text.replace(/ {2,}/g, ' ').trim()
}

function describeFont(page: PDFPageProxy, fontName: string) {
  let font: { name?: string; bold?: boolean; black?: boolean; italic?: boolean } = {}
  try {
    if (page.commonObjs.has(fontName)) font = page.commonObjs.get(fontName) ?? {}
  } catch {
    // It is described by nothing, then.
  }
  const name = (font.name ?? '').replace(/^[A-Z]{6}\+/, '')
  const known = FONT_FAMILIES.find(([pattern]) => pattern.test(name))?.[1]
  return {
    family: known ?? (name.split(/[-,]/)[0]!.replace(/[^\w ]/g, '') || 'Arial'),
    bold: !!font.bold || !!font.black || /bold|black|heavy/i.test(name),
    italic: !!font.italic || /italic|oblique/i.test(name),
  }
}
