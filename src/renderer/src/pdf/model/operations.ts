// What a page draws, glyph by glyph and picture by picture. Written on the data of the renderer's own version.

import type { PDFPageProxy } from 'pdfjs-dist'
import { highest, lowest } from '../../../../common/longLists'
import { drawnOrder } from './arabic'
import { opacitySign } from './colors'
import { emOf } from './drawnFonts'
import { type FullSize, fullSizeIn } from './fullSizes'
import {
  apply,
  type Box,
  boundsUnder,
  cutTo,
  IDENTITY,
  type Matrix,
  multiply,
  type PdfRect,
  type Point,
  unitSquareBox,
} from './geometry'
import type { Mark } from './marks'

/** The renderer's operation codes; a test compares them with its own table. */
export const OPERATIONS = {
  setLineWidth: 2,
  setGState: 9,
  save: 10,
  restore: 11,
  transform: 12,
  clip: 29,
  eoClip: 30,
  beginText: 31,
  endText: 32,
  setCharSpacing: 33,
  setWordSpacing: 34,
  setHScale: 35,
  setLeading: 36,
  setFont: 37,
  setTextRenderingMode: 38,
  setTextRise: 39,
  moveText: 40,
  setLeadingMoveText: 41,
  setTextMatrix: 42,
  nextLine: 43,
  showText: 44,
  setStrokeColorN: 53,
  setFillColorN: 55,
  setStrokeRGBColor: 58,
  setFillRGBColor: 59,
  setFillTransparent: 93,
  beginMarkedContent: 69,
  beginMarkedContentProps: 70,
  endMarkedContent: 71,
  paintFormXObjectBegin: 74,
  paintFormXObjectEnd: 75,
  beginGroup: 76,
  endGroup: 77,
  beginAnnotation: 80,
  endAnnotation: 81,
  paintImageXObject: 85,
  paintInlineImageXObject: 86,
  constructPath: 91,
} as const

export interface PageFont {
  name?: string
  type?: string // as the file has it: 'TrueType', 'CIDFontType2'
  loadedName?: string // under which the browser draws with it
  bold?: boolean
  black?: boolean
  italic?: boolean
  vertical?: boolean
  isType3Font?: boolean
  isInvalidPDFjsFont?: boolean // in which the renderer writes what a field holds, where the form has no letters for it
  fontMatrix?: ArrayLike<number>
  bbox?: ArrayLike<number>
}

/** An upright glyph on the shown page. */
export interface Glyph {
  text: string // what its font says that it stands for
  sign?: string // that the browser draws for it
  code?: number // in its font; a glyph that the font does not name has it as its text
  x: number
  w: number
  spacing?: number // of `w`, what the program put behind the letter
  widened?: number // of `w`, by what the program made a blank wider
  baseline: number
  size: number
  font: PageFont
  color?: string // '#' and six hexadecimal digits, eight of one that lets something through; missing where it is no plain one
  object: number // counts the text objects of the page
  span?: number // the innermost marked content with properties around it
  isUnseen?: boolean // under a scan, as what was read there
  isSlanted?: boolean // by the program that wrote it, as an italic that its font lacks
  isThickened?: boolean // in the same way, as a bold one: drawn round, or twice
}

/** An upright stroke of a table's border, or of anything else. */
export interface Rule {
  x: number
  top: number
  bottom: number
  fills?: readonly [Box, Box] // that meet there, of two cells or of words
}

/** A level one. */
export interface Level {
  y: number
  left: number
  right: number
}

export interface PageDrawing {
  glyphs: Glyph[] // in drawing order, as are the others
  pictures: Box[] // as far as they are seen
  rules: Rule[]
  levels: Level[]
  /** Filled areas, by the box around each, that are no lines. */
  fills: Box[]
  /** Paths of one stroke or one box, which may belong to words. */
  marks: Mark[]
  /** Where the letters of hidden layers stand. */
  hidden: Point[]
  /** The tag of each marked content with properties, optional content aside. */
  spans: string[]
  /** How large lines were before they were set smaller. */
  fullSizes: FullSize[]
  /** What is drawn in form fields and other annotations, by their number in the file. */
  annotations: Map<string, Glyph[]>
}

interface State {
  ctm: Matrix
  clip?: PdfRect // the box around all that cuts
  font: PageFont
  color?: string
  strokeColor?: string
  alpha: number
  lineWidth: number
  mode: number // 0: letters are filled, 2: filled and drawn round
  size: number
  charSpacing: number
  wordSpacing: number
  stretch: number
  leading: number
  rise: number
}

interface ShownGlyph {
  unicode?: string
  fontChar?: string
  originalCharCode?: number
  width?: number
  isSpace?: boolean
}

/** Which optional content is shown, as the renderer's document tells. */
export interface Layers {
  isVisible: (group: unknown) => boolean
}

/** As the file has them, but for the boxes that are told to be ticked: for every drawing and reading of a page. */
export const WITH_ANNOTATIONS = 3

/** Text rendering modes that paint nothing, and those that only fill. */
const UNSEEN_MODES = [3, 7]
const FILLED_MODES = [0, 4]
const MAX_SLANT = 0.01
const MOST_LEAN = 0.4 // of its height, an italic leans to the right
const GLYPH_UNIT = 0.001
const LEAST_STROKE = 0.01 // of the font size: a thinner one makes no letter bold
const MAX_TRACKING = 0.2 // of the font size; wider character spacing parts words
const MAX_RULE_WIDTH = 4
const MIN_RULE_LENGTH = 4
/** What a path is painted with, and what its data are made of. */
const STROKES = [20, 21, 24, 25, 26, 27]
const FILLS = [22, 23]
const COORDINATES = [2, 2, 6, 4, 0] // of a move, a line, a curve, a quadratic one and a closing
const LINE_TO = 1
const CLOSE = 4
/** Text, shadings and pictures. */
const PAINTING = [44, 45, 46, 47, 62, 83, 84, 85, 86, 87, 88, 89, 90, 94]
const BLACK = '#000000'
const NOWHERE: PdfRect = [0, 0, 0, 0] // an empty path leaves nothing to be seen
const NAMES = new Map<number, string>(Object.entries(OPERATIONS).map(([name, code]) => [code, name]))

/** Whether letters are painted so that nobody sees them, as over the scan that they were read from. */
export const isUnseen = ({ mode, alpha }: { mode: number; alpha: number }) =>
  UNSEEN_MODES.includes(mode) || (alpha === 0 && FILLED_MODES.includes(mode))

/** Whether an operation leaves something on the page. */
export const paints = (code: number, [paint]: readonly any[]): boolean =>
  PAINTING.includes(code) ||
  (code === OPERATIONS.constructPath && (STROKES.includes(paint) || FILLS.includes(paint)))

const matrixOf = (values: ArrayLike<number>) => Array.from(values) as unknown as Matrix

/** The page must have been drawn once: only then are its fonts known. What hidden layers hold is not listed. */
export async function readDrawing(page: PDFPageProxy, layers: Layers): Promise<PageDrawing> {
  const { fnArray, argsArray } = await page.getOperatorList({ annotationMode: WITH_ANNOTATIONS })
  const whole = new Walk(page, layers)
  let walk = whole
  for (const [i, code] of fnArray.entries()) {
    const operands = argsArray[i] ?? []
    if (code === OPERATIONS.beginAnnotation) {
      walk = walkOfAnnotation(page, layers, operands)
      whole.drawing.annotations.set(operands[0], walk.drawing.glyphs)
    } else if (code === OPERATIONS.endAnnotation) walk = whole
    else walk.step(code, operands)
  }
  return whole.drawing
}

/** Annotations stand in user space, whatever was drawn before them. */
export function walkOfAnnotation(page: PDFPageProxy, layers: Layers, operands: readonly any[]): Walk {
  const [, , transform, matrix] = operands
  const walk = new Walk(page, layers)
  walk.step(OPERATIONS.transform, transform)
  walk.step(OPERATIONS.transform, matrix)
  return walk
}

/** The upright and level lines that a path consists of. A filled one counts when it is as thin as a stroke. */
function strokesOf(
  data: ArrayLike<number>,
  isFilled: boolean,
  toPage: Matrix,
): Pick<PageDrawing, 'rules' | 'levels' | 'fills'> {
  const rules: Rule[] = []
  const levels: Level[] = []
  const fills: Box[] = []
  let outline: Point[] = []
  const add = (points: readonly Point[]) => {
    const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
    const [left, right, top, bottom] = [lowest(xs), highest(xs), lowest(ys), highest(ys)]
    const thickest = isFilled ? MAX_RULE_WIDTH : MAX_SLANT
    if (right - left <= thickest && bottom - top >= MIN_RULE_LENGTH)
      rules.push({ x: (left + right) / 2, top, bottom })
    else if (bottom - top <= thickest && right - left >= MIN_RULE_LENGTH)
      levels.push({ y: (top + bottom) / 2, left, right })
    else if (isFilled) fills.push({ x: left, y: top, w: right - left, h: bottom - top })
  }
  for (let at = 0; at < data.length; ) {
    const command = data[at]!
    const end = at + 1 + (COORDINATES[command] ?? data.length)
    const point = command === CLOSE ? outline[0] : apply(toPage, data[end - 2]!, data[end - 1]!)
    const from = outline.at(-1)
    if (!isFilled && (command === LINE_TO || command === CLOSE) && from && point) add([from, point])
    if (command === 0) {
      if (isFilled && outline.length) add(outline)
      outline = []
    }
    if (point) outline.push(point)
    at = end
  }
  if (isFilled && outline.length) add(outline)
  return { rules, levels, fills }
}

/** The browser gets such a text as a whole, and puts its letters in order. */
function inDrawnOrder(items: readonly (ShownGlyph | number | null)[]): readonly ShownGlyph[] {
  const glyphs = items.filter(item => typeof item === 'object' && item !== null)
  return drawnOrder(glyphs.map(({ unicode = '' }) => unicode)).map(at => glyphs[at]!)
}

/** Goes along with the drawing of a page, operation by operation. */
export class Walk {
  readonly drawing: PageDrawing = {
    glyphs: [],
    pictures: [],
    rules: [],
    levels: [],
    fills: [],
    marks: [],
    hidden: [],
    spans: [],
    fullSizes: [],
    annotations: new Map(),
  }
  private state: State
  private readonly saved: State[] = []
  private line = IDENTITY
  private offset = 0 // from the start of the line, in text space
  private object = 0
  private readonly marks: { span?: number; isHidden?: boolean }[] = []
  /** Groups that are open inside a soft mask, whose content nobody sees. */
  private masked = 0
  private groupBox: PdfRect | undefined // of the group that begins
  private cuts = false // what follows, by the next path

  constructor(
    private readonly page: PDFPageProxy,
    private readonly layers: Layers,
  ) {
    const ctm = matrixOf(page.getViewport({ scale: 1 }).transform)
    const spacing = { charSpacing: 0, wordSpacing: 0, stretch: 1, leading: 0, rise: 0 }
    const colors = { color: BLACK, strokeColor: BLACK, alpha: 1 }
    this.state = { ctm, font: {}, ...colors, lineWidth: 1, mode: 0, size: 0, ...spacing }
  }

  /** What is drawn now only tells how much is seen of something else. */
  get isMask(): boolean {
    return this.masked > 0
  }

  step(code: number, operands: any[]): void {
    if (code === OPERATIONS.beginGroup && (this.masked || operands[0]?.smask)) this.masked++
    else if (code === OPERATIONS.endGroup && this.masked) this.masked--
    else if (!this.masked) this.steps[NAMES.get(code) as keyof typeof OPERATIONS]?.(operands)
  }

  private readonly steps: Partial<Record<keyof typeof OPERATIONS, (operands: any[]) => void>> = {
    save: () => this.saved.push(this.state),
    restore: () => this.set(this.saved.pop()),
    transform: matrix => this.transform(matrix),
    clip: () => {
      this.cuts = true
    },
    eoClip: () => {
      this.cuts = true
    },
    beginGroup: ([group]) => {
      this.groupBox = group?.bbox
    },
    paintFormXObjectBegin: ([matrix, ownBox]) => {
      this.saved.push(this.state)
      if (matrix) this.transform(matrix)
      const box = ownBox ?? this.groupBox
      if (box) this.cut(box)
      this.groupBox = undefined
    },
    paintFormXObjectEnd: () => this.set(this.saved.pop()),
    paintImageXObject: () => this.paintPicture(),
    paintInlineImageXObject: () => this.paintPicture(),

    setGState: ([entries]) => {
      for (const [name, value] of entries ?? []) {
        if (name === 'Font') this.setFont(value[0], value[1])
        if (name === 'ca') this.set({ alpha: value })
        if (name === 'LW') this.set({ lineWidth: value })
      }
    },
    setLineWidth: ([lineWidth]) => this.set({ lineWidth }),
    setFont: ([name, size]) => this.setFont(name, size),
    setTextRenderingMode: ([mode]) => this.set({ mode }),
    setFillRGBColor: ([color]) => this.set({ color }),
    setStrokeRGBColor: ([strokeColor]) => this.set({ strokeColor }),
    setStrokeColorN: () => this.set({ strokeColor: undefined }), // a pattern, as is the next one
    setFillColorN: () => this.set({ color: undefined }),
    setFillTransparent: () => this.set({ color: undefined }),
    setCharSpacing: ([charSpacing]) => this.set({ charSpacing }),
    setWordSpacing: ([wordSpacing]) => this.set({ wordSpacing }),
    setHScale: ([percent]) => this.set({ stretch: percent / 100 }),
    setLeading: ([leading]) => this.set({ leading }),
    setTextRise: ([rise]) => this.set({ rise }),

    beginText: () => {
      this.object++
      this.setLine(IDENTITY)
    },
    setTextMatrix: ([matrix]) => this.setLine(matrixOf(matrix)),
    moveText: ([x, y]) => this.nextLine(x, y),
    setLeadingMoveText: ([x, y]) => {
      this.set({ leading: -y })
      this.nextLine(x, y)
    },
    nextLine: () => this.nextLine(0, -this.state.leading),
    showText: ([glyphs]) => this.show(glyphs ?? []),

    constructPath: ([paint, [data], box]) => {
      if (this.cuts) this.cut(box ?? NOWHERE)
      this.cuts = false
      const [isFilled, isStroked] = [FILLS.includes(paint), STROKES.includes(paint)]
      const isSeen = isStroked || (isFilled && this.state.alpha > 0)
      if (!data || this.isHidden() || !isSeen) return
      const { rules, levels, fills } = strokesOf(data, isFilled, this.state.ctm)
      for (const rule of rules) this.drawing.rules.push(rule)
      for (const level of levels) this.drawing.levels.push(level)
      for (const fill of fills) this.drawing.fills.push(fill)
      const strokes = levels.map(({ y, left, right }) => ({ x: left, y, w: right - left, h: 0 }))
      const [mark, ...more] = [...strokes, ...fills]
      if (mark && !more.length && !rules.length) this.mark(mark, isFilled)
    },

    beginMarkedContent: ([tag]) => {
      const full = fullSizeIn(tag?.name ?? '', apply(this.state.ctm, 0, 0))
      if (full) this.drawing.fullSizes.push(full)
      this.marks.push({ ...this.marks.at(-1) })
    },
    beginMarkedContentProps: ([tag, group]) => {
      const around = this.marks.at(-1)
      if (tag === 'OC')
        this.marks.push({ ...around, isHidden: this.isHidden() || !this.layers.isVisible(group) })
      else this.marks.push({ ...around, span: this.drawing.spans.push(tag) - 1 })
    },
    endMarkedContent: () => this.marks.pop(),
  }

  private isHidden(): boolean {
    return !!this.marks.at(-1)?.isHidden
  }

  private set(change: Partial<State> | undefined): void {
    this.state = { ...this.state, ...change }
  }

  private transform(matrix: ArrayLike<number>): void {
    this.set({ ctm: multiply(matrixOf(matrix), this.state.ctm) })
  }

  private cut(box: PdfRect): void {
    const { ctm, clip } = this.state
    this.set({ clip: cutTo(clip, boundsUnder(ctm, box)) })
  }

  private paintPicture(): void {
    if (this.isHidden()) return
    const { ctm, clip } = this.state
    const [x0, y0, x1, y1] = cutTo(clip, unitSquareBox(ctm))
    this.drawing.pictures.push({ x: x0, y: y0, w: x1 - x0, h: y1 - y0 })
  }

  private mark(box: Box, isFilled: boolean): void {
    const { alpha, color, strokeColor } = this.state
    const { glyphs, pictures, marks } = this.drawing
    const own = alpha === 1 ? (isFilled ? color : strokeColor) : undefined
    marks.push({ ...box, color: own, glyphs: glyphs.length, pictures: pictures.length })
  }

  private setFont(name: string, size: number): void {
    const { commonObjs } = this.page
    const font = commonObjs.has(name) && commonObjs.get(name)
    // In place of a font that could not be read stands the error's text.
    this.set({ font: font && typeof font === 'object' ? font : {}, size })
  }

  private setLine(matrix: Matrix): void {
    this.line = matrix
    this.offset = 0
  }

  private nextLine(x: number, y: number): void {
    this.setLine(multiply([1, 0, 0, 1, x, y], this.line))
  }

  private show(items: readonly (ShownGlyph | number | null)[]): void {
    const { ctm, font, alpha, lineWidth, mode, size, charSpacing, wordSpacing, stretch, rise } = this.state
    const [a, b, c, d, left, top] = multiply(this.line, ctm)
    const em = font.isType3Font ? emOf(size, font.fontMatrix, font.bbox) : size
    // Turned, mirrored and downward text is not edited as a line.
    const isLevel = Math.abs(b * em * stretch) <= MAX_SLANT
    const isSlanted = Math.abs(c * em) > MAX_SLANT
    const isStanding = !isSlanted || (c * em > 0 && c <= -MOST_LEAN * d)
    const isUpright = isLevel && isStanding && a * size * stretch > 0 && -d * em >= 1 && !font.vertical
    const unit = (font.fontMatrix?.[0] ?? GLYPH_UNIT) * size
    const tracking = Math.abs(charSpacing / em) < MAX_TRACKING ? charSpacing : 0
    const isDrawnRound = mode === 2 && this.state.color === this.state.strokeColor
    const isThickened = isDrawnRound && Math.abs(lineWidth * ctm[3]) > LEAST_STROKE * Math.abs(d * em)
    const isPlain = alpha > 0 && (mode === 0 || isDrawnRound) && !font.isType3Font
    const plain = isPlain ? this.state.color : undefined
    const color = plain && plain + opacitySign(alpha)
    const shared = {
      baseline: top + d * rise,
      size: -d * em,
      font,
      color,
      object: this.object,
      ...(tracking && { spacing: tracking * stretch * a }),
      ...(isUnseen(this.state) && { isUnseen: true }),
      ...(isSlanted && { isSlanted }),
      ...(isThickened && { isThickened }),
    }
    for (const item of font.isInvalidPDFjsFont ? inDrawnOrder(items) : items) {
      if (typeof item === 'number') this.offset -= item * GLYPH_UNIT * size * stretch
      if (!item || typeof item !== 'object') continue
      const width = (item.width ?? 0) * unit
      const spacing = item.isSpace ? wordSpacing : 0
      const widened = spacing && { widened: spacing * stretch * a }
      const w = width && (width + tracking + spacing) * stretch * a
      const { unicode: text = '', originalCharCode: code, fontChar: sign } = item
      const [x, span] = [left + a * this.offset, this.marks.at(-1)?.span]
      if (this.isHidden()) this.drawing.hidden.push([x, top + b * this.offset])
      else if (isUpright) this.drawing.glyphs.push({ text, sign, code, x, w, span, ...shared, ...widened })
      this.offset += (width + charSpacing + spacing) * stretch
    }
  }
}
