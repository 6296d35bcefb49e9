// What can be edited on a page: its lines of text and its pictures.

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import { highest, lowest } from '../../../../common/longLists'
import type { ActualTexts } from './actualText'
import { type Reading, RTL_LETTER, readAfterArabic, readBeforeLatin, readLine } from './arabic'
import { cellAround, cellOutside, undrawnBorders } from './cells'
import { type Cluster, clustersOf, endOf, isBlank, isOverInk } from './clusters'
import { directionAround } from './direction'
import { type Families, familiesOf, familyOf } from './families'
import { inFillingOrder } from './fieldOrder'
import { fullSizeOf } from './fullSizes'
import {
  type Box,
  boundsUnder,
  grown,
  holds,
  invert,
  isTurned,
  type Matrix,
  multiply,
  type PdfRect,
  type Point,
  type Staying,
} from './geometry'
import { joinedInBoxes } from './letterBoxes'
import { withFilledLines } from './lineFrame'
import { drawnText, groupLines, isOtherSize, type Line } from './lines'
import { type LineMarks, marksOf, type Overlay, REMARKS } from './marks'
import { misnamedIn } from './misnamed'
import { type Glyph, type Level, type PageFont, type Rule, readDrawing } from './operations'
import { type Part, partsIn, standingIn } from './parts'
import { arabicSignsIn } from './signShapes'
import { spacingOf, spreadIn } from './spread'
import { dotsIn, partedFromGround, tickBoxes, writingLines } from './writtenOn'

export interface TextBlock extends Box {
  id: string
  text: string // in reading order
  size: number
  fullSize?: number // before it was set smaller to fit
  sample?: LetterSample
  rtl: boolean
  isAmongArabic?: boolean // it has no letters, and points and commas as Arabic text has them
  family: string
  families: Families
  parts: readonly Part[]
  bold: boolean
  italic: boolean
  color?: string // where all its letters have plain ones
  isJustified: boolean // its blanks are not as wide as its font has them
  isUnseen: boolean // what a scan was read as
  /** The middles of its glyphs that stand outside its box: dots, vowel marks, letters that climb. */
  outliers: Point[]
  /** What is drawn for its words, and goes with them. */
  marks: readonly Box[]
  links: readonly Overlay[] // and others' remarks on its words
  /** The middles of what stands there and stays when it goes: dots that it was written on, marks of the next line. */
  ground?: Staying[]
  words: Word[] // in reading order
  wordsAfterArabic?: Word[] // where they read otherwise in a paragraph that goes on
  wordsBeforeLatin?: Word[]
  drawn: number // its place in drawing order
  cell?: Box // of a ruled table, or the form's field that it is the value of
  tableCell?: Box // in which that field stands
  pitch?: number // in a field that has a box for each letter: how wide one is
  field?: string // the text as it stands in that field; empty for a hint that shows until something is written there
  fieldAt?: number // where it begins in the whole value
  fieldName?: string // all places of that name show the value
}

/** A letter of a line's font, and what the browser draws it by. */
export interface LetterSample {
  letter: string
  sign: string
  font: string
}

export interface ImageBlock extends Box {
  id: string
}

export interface PageContent {
  texts: TextBlock[] // from the top of the page down, each line from left to right
  unread: Box[] // lines in letters that cannot be told
  hidden: Point[] // where the letters of hidden layers stand
  images: ImageBlock[] // in drawing order
  fields: readonly FormField[] // to be filled in, in the form's own order
  rules: readonly Rule[] // of its tables and boxes, as are the next ones
  levels: readonly Level[]
  writingLines: readonly Level[] // where text stands on dots or strokes that were typed
  tickBoxes: readonly Level[] // the baselines of boxes that were typed
  hasNotes: boolean // remarks of others, which are not shown
  hasText: boolean // also such as cannot be edited: turned, or in letters that cannot be told
  isSideways: boolean // all of it is, or upside down
  signs: readonly LetterSample[] // of all its fonts
}

export interface FormField extends Box {
  name: string // as the form tells it to those who do not see its labels
  hasLines?: boolean // Enter begins another one
  letters?: number // it has a box for each
}

/** A word or the blank after it. Where the direction turns, its letters may stand apart. */
export interface Word {
  text: string
  w: number
}

/** Where a piece of visible text stands on the shown page. */
export interface TextBox {
  x: number
  w: number
  baseline: number
  size: number
  isTurned: boolean
  isSideways: boolean // or upside down: upright once the page is turned
}

const SIDEWAYS: readonly Point[] = [
  [0, 1],
  [0, -1],
  [-1, 0],
]

/** All text of a page, in whatever direction it runs. */
export async function textBoxes(page: PDFPageProxy): Promise<TextBox[]> {
  const toPage = page.getViewport({ scale: 1 }).transform as unknown as Matrix
  const { items } = await page.getTextContent()
  return (items as TextItem[])
    .filter(item => item.str?.trim())
    .map(item => {
      const own = multiply(item.transform as unknown as Matrix, toPage)
      const [, , c, d, x, baseline] = own
      return {
        x,
        w: item.width * page.userUnit,
        baseline,
        size: Math.hypot(c, d),
        isTurned: isTurned([own[0], own[1]]),
        isSideways: SIDEWAYS.some(way => !isTurned([own[0], own[1]], way)),
      }
    })
}

/** All words of a page, roughly in their order: enough to look for some of them. */
export async function plainText(page: PDFPageProxy): Promise<string> {
  const { items } = await page.getTextContent()
  return (items as { str?: string; hasEOL?: boolean }[])
    .map(({ str = '', hasEOL }) => str + (hasEOL ? '\n' : ''))
    .join('')
    .normalize('NFKC')
}

/** Whether text that is none of these lines stands at a point of the page. */
export async function isOtherTextAt(
  page: PDFPageProxy,
  [x, y]: Point,
  lines: readonly Box[],
): Promise<boolean> {
  if (lines.some(line => holds([line.x, line.y, line.x + line.w, line.y + line.h], x, y))) return false
  const toPage = page.getViewport({ scale: 1 }).transform as unknown as Matrix
  const { items } = await page.getTextContent()
  return (items as TextItem[]).some(({ str, transform, width }) => {
    const own = transform as unknown as Matrix
    const back = str?.trim() && invert(multiply(own, toPage))
    if (!back) return false
    const [a, b, c, d, e, f] = back
    const box: PdfRect = [0, ASCENT - LINE_HEIGHT, width / Math.hypot(own[0], own[1]), ASCENT]
    const isAt = (x: number, y: number) => holds(box, a * x + c * y + e, b * x + d * y + f)
    // Blanks between two columns may be of the same piece.
    return isAt(x, y) && !lines.some(line => isAt(line.x + line.w / 2, line.y + line.h / 2))
  })
}

interface TextItem {
  str: string
  transform: number[]
  width: number
}

const ANSWERS = '#000000'
const MIN_IMAGE_SIZE = 12
const MAX_RULES = 5000 // more are a drawing's, and no table's
export const ASCENT = 0.88 // of the font size, from the top of a line to its baseline
export const LINE_HEIGHT = 1.18
export const CENTRE_HEIGHT = 0.3 // of a glyph above its baseline, in font sizes
/** Around the middle of what stays under a line that goes: hardly ever does one of its own letters stand as near. */
export const KEEP_PADDING = 0.1

/** For a glyph that its font does not name, the renderer gives its number: a foreign letter in an Arabic word. */
const FOREIGN = '(?![\\u0590-\\u08ff\\ufb1d-\\ufeff])[^\\0-\\xff\\P{L}]'
const ARABIC = '[\\u0621-\\u0652]'
const GARBLED = new RegExp(`${ARABIC}${FOREIGN}|${FOREIGN}${ARABIC}`, 'u')

const FONT_FAMILIES: readonly [RegExp, string][] = [
  [/times|liberation\s*serif/i, 'Times New Roman'],
  [/helvetica|arial|liberation\s*sans(?!\s*narrow)/i, 'Arial'],
  [/courier|liberation\s*mono/i, 'Courier New'],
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
  // TeX writes with fonts that no other program has.
  [/^(cmtt|sftt|lmmono|nimbusmon)/i, 'Courier New'],
  [/^(cm(r|b|ti|sl|csc)|sf(rm|b|ti|sl|cc))x?\d|^(lmroman|nimbusrom)/i, 'Times New Roman'],
]
const ITALIC = /[Ii]talic|ITALIC|[Oo]blique|OBLIQUE|Ital\b|-\w*It\b|^(?:CM|SF)(?:BX)?(?:TI|SL)\d/
const BOLD = /bold|black|heavy|-demi|^(cm|sf)bx|^nimbus.*-medi/i

/** The page must have been drawn once. `actualTexts` is asked only when the page may have some. */
export async function analyzePage(
  pdf: PDFDocumentProxy,
  pageIndex: number,
  actualTexts: () => Promise<ActualTexts>,
): Promise<PageContent> {
  const page = await pdf.getPage(pageIndex + 1)
  const { width, height } = page.getViewport({ scale: 1 })
  const drawing = await readDrawing(page, await pdf.getOptionalContentConfig())
  const { glyphs, pictures, hidden, spans } = drawing
  const isTable = drawing.rules.length + drawing.levels.length <= MAX_RULES
  const { rules, levels } = isTable ? drawing : { rules: [], levels: [] }
  const borders = drawing.fills.length <= MAX_RULES ? undrawnBorders(drawing.fills) : []
  const held = spans.includes('Span') ? await actualTexts() : []
  const shown = glyphs.filter(
    ({ x, w, baseline }) => x + w >= 0 && x <= width && baseline >= 0 && baseline <= height,
  )
  // Two readers of a damaged page may count differently; then nobody knows which text is whose.
  const clusters = clustersOf(shown, held.length === spans.length ? held : [])
  const { info } = await pdf.getMetadata()
  const { Producer: producer } = info as { Producer?: string }
  const isMisnamed = misnamedIn(clusters, producer)
  const namesTyped = /LibreOffice|OpenOffice/.test(producer ?? '')
  // The window that opens for a remark needs no place of its own.
  const annotations = (await page.getAnnotations()).filter(({ rect }) => rect)
  const fields = fieldsOf(page, annotations)
  const { lines, boxesOf } = joinedInBoxes(
    groupLines(clusters, [...rules, ...borders]),
    fields.flatMap(({ letters, ...field }) => (letters ? { ...field, letters } : [])),
  )
  const hasArabicSigns = arabicSignsIn(
    lines.map(line => line.clusters),
    producer,
  )
  const places = new Map(glyphs.map((glyph, place) => [glyph, place]))
  const values = linesOfValues(annotations, drawing.annotations)
  const isRtlAround = directionAround([...lines, ...values.keys()])
  const drawn = lines.map(drawnText)
  const isRtlPage = drawn.some(text => RTL_LETTER.test(text)) || !drawn.some(text => /\p{L}/u.test(text))
  const isMadeBold = boldByDrawing(shown.map(glyph => glyph.font))
  const samples = samplesIn(lines.map(line => line.clusters))
  const isSpread = spreadIn(lines)
  const standing = [
    ...partedFromGround(clusters).ground.map(sign => ({
      ...standingOf([sign], sign.baseline),
      isGround: true,
    })),
    ...lines.map(line => standingOf(line.clusters, line.baseline)),
  ]
  /** Signs that stand where one of the line's own does are told apart by their order. */
  const stayingAt = (middle: Point, own: readonly Glyph[]): Staying => {
    const [x, y] = middle
    const isHere = (glyph: Glyph) => holds(grown([x, y, x, y], KEEP_PADDING), ...middleOf(glyph))
    if (!own.some(isHere)) return middle
    return [x, y, ...glyphs.filter(isHere).flatMap((glyph, i) => (own.includes(glyph) ? i + 1 : []))]
  }
  const links = annotations.flatMap(annotation => overlayOf(page, annotation) ?? [])
  const marks = drawing.marks.length <= MAX_RULES ? drawing.marks : []
  const marked = (line: Line, size: number) =>
    marksOf(line.clusters, { baseline: line.baseline, size }, { ...drawing, marks }, links)
  const unread: Box[] = []
  const blocks = [...lines, ...values.keys()].flatMap((line): Omit<TextBlock, 'id'>[] => {
    const isRtl = RTL_LETTER.test(drawnText(line)) ? isRtlAround(line) : isRtlPage
    const value = values.get(line)
    const boxes = boxesOf.get(line)
    const isInBoxes = !!(boxes ?? value?.letters)
    const block = isMisnamed(line.clusters)
      ? undefined
      : blockOf(line, isRtl, { isMadeBold, namesTyped, samples, marked, isSpread, isInBoxes })
    const signs = line.clusters.flatMap(cluster => cluster.glyphs)
    if (!block && !value) unread.push(...wordsAt(line))
    if (!block) return []
    if (value) {
      const { isOnly, name, text, rect, letters } = value
      const fieldAt = value.placeOf(block.text)
      if (!isOnly && fieldAt === undefined) return []
      const own = text ? { field: block.text, fieldAt } : { field: '', color: ANSWERS } // a hint may be pale
      const cell = shownRect(page, rect)
      const pitch = letters && cell.w / letters
      const tableCell = cellOutside(cell, rules, levels)
      return [{ ...block, ...own, fieldName: name, drawn: Infinity, cell, tableCell, pitch }]
    }
    const drawn = lowest(signs.map(sign => places.get(sign) ?? 0))
    const ground = groundUnder(line, block, standing)?.map(middle => stayingAt(middle, signs))
    const isAmongArabic = hasArabicSigns(line.clusters, isRtl)
    const fullSize = fullSizeOf(block, drawing.fullSizes)
    const cell = boxes ?? cellAround(block, rules, levels)
    const tableCell = cell && cellOutside(cell, rules, levels)
    const pitch = boxes && boxes.w / boxes.letters
    return [{ ...block, fullSize, isAmongArabic, ground, drawn, cell, tableCell, pitch }]
  })
  const drawsBlanks = clusters.some(letter => isBlank(letter) && letter.glyphs.length > 0)
  const texts = withFilledLines(blocks, drawsBlanks).map((block, i) => ({
    id: `p${pageIndex}t${i}`,
    ...block,
  }))
  const others = texts.length ? [] : await textBoxes(page)
  return {
    texts,
    unread,
    hidden,
    rules,
    levels,
    writingLines: writingLines(clusters),
    tickBoxes: tickBoxes(clusters),
    fields: inFillingOrder(fields, producer),
    signs: signsIn(shown),
    hasNotes: annotations.some(isNote),
    hasText: texts.length > 0 || others.length > 0,
    isSideways: others.length > 0 && others.every(text => text.isSideways),
    images: pictures
      .filter(({ w, h }) => w >= MIN_IMAGE_SIZE && h >= MIN_IMAGE_SIZE)
      .map((box, i) => ({ id: `p${pageIndex}i${i}`, ...box })),
  }
}

const LEAST_LETTERS = 3 // fewer are rather a bullet or an icon

/** Where a line stands; nothing where it has no words. */
function wordsAt({ clusters, baseline }: Line): Box[] {
  const letters = clusters.filter(cluster => !isBlank(cluster))
  if (letters.length < LEAST_LETTERS) return []
  const size = highest(letters.map(letter => letter.size))
  const x = lowest(letters.map(letter => letter.x))
  return [{ x, y: baseline - ASCENT * size, w: highest(letters.map(endOf)) - x, h: LINE_HEIGHT * size }]
}

const OTHER_LINE = 0.35 // of the font size

/** What stands on one baseline, by the middles of its glyphs: dots and vowel marks may stand in the line above. */
interface Standing {
  baseline: number
  size: number
  middles: Point[]
  top: number
  bottom: number
  isGround?: boolean // and no line of its own
}

const middleOf = ({ x, w, baseline, size }: Glyph): Point => [x + w / 2, baseline - CENTRE_HEIGHT * size]

function standingOf(clusters: readonly Cluster[], baseline: number): Standing {
  const seen = clusters.flatMap(cluster => cluster.glyphs).filter(glyph => !glyph.isUnseen)
  const middles = seen.map(middleOf)
  const heights = middles.map(([, y]) => y)
  const size = highest(clusters.map(cluster => cluster.size))
  return { baseline, size, middles, top: lowest(heights), bottom: highest(heights) }
}

function groundUnder(
  { baseline }: Line,
  { x, y, w, h, size, outliers }: Pick<TextBlock, 'x' | 'y' | 'w' | 'h' | 'size' | 'outliers'>,
  standing: readonly Standing[],
) {
  const places: PdfRect[] = [[x, y, x + w, y + h], ...outliers.map(([x, y]): PdfRect => [x, y, x, y])]
  const taken = places.map(place => grown(place, 1))
  const [top, bottom] = [lowest(taken.map(place => place[1])), highest(taken.map(place => place[3]))]
  const under = standing
    .filter(
      other =>
        other.isGround ||
        isOtherSize(other.size, size) ||
        Math.abs(other.baseline - baseline) > OTHER_LINE * size,
    )
    .filter(other => other.bottom >= top && other.top <= bottom)
    .flatMap(other => other.middles.filter(middle => taken.some(place => holds(place, ...middle))))
  return under.length ? under : undefined
}

/** Nothing for a remark on words in more than one line, whose parts nobody could move apart. */
function overlayOf(page: PDFPageProxy, { subtype, rect, quadPoints, color }: any): Overlay | undefined {
  const place = shownRect(page, rect)
  if (subtype === 'Link') return place
  if (!REMARKS.includes(subtype) || quadPoints?.length !== 8) return undefined
  const [xs, ys] = [0, 1].map(side => Array.from<number>(quadPoints).filter((_at, i) => i % 2 === side))
  const words = shownRect(page, [lowest(xs!), lowest(ys!), highest(xs!), highest(ys!)])
  return {
    ...place,
    words,
    remark: { kind: subtype, color: `rgb(${Array.from(color ?? [0, 0, 0]).join()})` },
  }
}

function shownRect(page: PDFPageProxy, rect: PdfRect): Box {
  const toPage = page.getViewport({ scale: 1 }).transform as unknown as Matrix
  const [x0, y0, x1, y1] = boundsUnder(toPage, rect)
  return { x: x0, y: y0, w: x1 - x0, h: y1 - y0 }
}

const fieldsOf = (page: PDFPageProxy, annotations: readonly any[]) =>
  annotations.filter(isField).map(annotation => ({
    id: annotation.id as string,
    ...shownRect(page, annotation.rect),
    name: annotation.alternativeText || annotation.fieldName || '',
    hasLines: !!annotation.multiLine,
    letters: lettersIn(annotation),
  }))

const lettersIn = ({ comb, maxLen }: any): number | undefined => (comb && maxLen) || undefined

interface FieldValue {
  name?: string
  text: string
  placeOf: (line: string) => number | undefined // in the text
  letters?: number // it has a box for each
  rect: PdfRect
  isOnly: boolean // the field shows one line
}

/** Asked for lines in their order, which may be alike. Answers nothing for one that the text lacks. */
function placesIn(text: string): (line: string) => number | undefined {
  let end = 0
  return line => {
    const next = text.indexOf(line, end)
    const at = next < 0 ? text.indexOf(line) : next
    if (at < 0) return undefined
    end = at + line.length
    return at
  }
}

/** What the fields of a form were filled with. */
function linesOfValues(
  annotations: readonly any[],
  drawn: ReadonlyMap<string, Glyph[]>,
): Map<Line, FieldValue> {
  const values = new Map<Line, FieldValue>()
  for (const annotation of annotations) {
    const { id, subtype, fieldType, fieldName: name, combo, password, fieldValue, rect } = annotation
    if (subtype !== 'Widget' || !(fieldType === 'Tx' || combo) || password) continue
    const text = [fieldValue ?? ''].flat().join(' ')
    const clusters = clustersOf(drawn.get(id) ?? [], [])
    const letters = lettersIn(annotation)
    const whole = clusters.length ? [{ clusters, baseline: clusters[0]!.baseline }] : []
    const lines = letters ? whole : groupLines(clusters)
    if (!text && lines.length > 1) continue
    const value = { name, text, placeOf: placesIn(text), rect, letters, isOnly: lines.length === 1 }
    for (const line of lines) values.set(line, value)
  }
  return values
}

/** In an open list, what is to be marked stands there already: a text goes where it is put. */
const isOpenList = ({ fieldType, combo }: Record<string, unknown>) => fieldType === 'Ch' && !combo

const isField = (annotation: Record<string, unknown>) => {
  const { subtype, fieldType, pushButton, readOnly } = annotation
  return subtype === 'Widget' && fieldType !== 'Sig' && !pushButton && !readOnly && !isOpenList(annotation)
}

const SHOWN = ['Link', 'Widget', 'FreeText'] // with their words

const isNote = ({ subtype, contentsObj, hidden }: Record<string, any>) =>
  !SHOWN.includes(subtype) && !hidden && !!contentsObj?.str?.trim()

interface PageFonts {
  isMadeBold: (font: PageFont) => boolean
  namesTyped: boolean // turned signs, such as < in a right-to-left paragraph
  samples: ReadonlyMap<PageFont, LetterSample>
  marked: (line: Line, size: number) => LineMarks
  isSpread: (line: Line) => boolean
  isInBoxes: boolean // which part its letters
}

const LEVEL = /^[A-Z0-9]$/ // letters as high as each other

const ALEF = 'ا' // where it begins a word, it looks as it does alone

/** Of lines as they are read: a font may name the strokes between Arabic letters "V". */
export function samplesIn(lines: readonly (readonly Cluster[])[]): Map<PageFont, LetterSample> {
  const samples = new Map<PageFont, LetterSample>()
  const blank = new Set(lines.flatMap(letters => letters.filter(isOverInk).map(letter => letter.font)))
  const add = (isSample: (text: string, right?: Cluster) => boolean) => {
    for (const letters of lines)
      for (const [i, { text, sign, font }] of letters.entries())
        if (
          sign &&
          font.loadedName &&
          !blank.has(font) &&
          !samples.has(font) &&
          isSample(text, letters[i + 1])
        )
          samples.set(font, { letter: text, sign, font: font.loadedName })
  }
  add(text => LEVEL.test(text))
  add((text, right) => text === ALEF && (!right || isBlank(right)))
  return samples
}

function signsIn(glyphs: readonly Glyph[]): LetterSample[] {
  const signs = new Map<string, LetterSample>()
  for (const { text, sign, font } of glyphs)
    if (sign && font.loadedName)
      signs.set(`${font.loadedName} ${sign}`, { letter: text, sign, font: font.loadedName })
  return [...signs.values()]
}

/** Nothing for a line whose letters cannot be told: an edit would write something else in its place. */
function blockOf(
  line: Line,
  isRtlAround: boolean,
  { isMadeBold, namesTyped, samples, marked, isSpread, isInBoxes }: PageFonts,
): Omit<TextBlock, 'id' | 'drawn' | 'cell' | 'pitch' | 'field' | 'ground'> | undefined {
  const { clusters, baseline } = line
  if (clusters.some(({ source }) => source === 'none') || GARBLED.test(drawnText(line))) return undefined
  const reading = readLine(clusters, isRtlAround, namesTyped)
  if (!reading) return undefined
  const letters = clusters.filter(cluster => !isBlank(cluster))
  const most = (of: (letter: Cluster) => number) =>
    letters.reduce((found, letter) => Math.max(found, of(letter)), -Infinity)
  const [size, x, right] = [most(letter => letter.size), -most(letter => -letter.x), most(endOf)]
  const [y, h] = [baseline - ASCENT * size, LINE_HEIGHT * size]
  const outliers = clusters
    .flatMap(cluster => cluster.glyphs)
    .map(middleOf)
    .filter(middle => !holds([x, y, right, y + h], ...middle))
  const looks = new Map(
    [...new Set(letters.map(letter => letter.font))].map(font => {
      const own = describeFont(font)
      return [font, { ...own, bold: own.bold || isMadeBold(font) }]
    }),
  )
  const first =
    (reading.rtl && letters.findLast(letter => RTL_LETTER.test(letter.text))) ||
    (letters.find(({ source }) => source !== 'sign') ?? letters[0]!)
  const lookOf = ({ font, isSlanted, isThickened }: Cluster) => {
    const own = looks.get(font)
    return own && { ...own, italic: own.italic || !!isSlanted, bold: own.bold || !!isThickened }
  }
  const look = lookOf(first)!
  const color = letters.every(letter => letter.color) ? first.color : undefined
  const mixed = RTL_LETTER.test(reading.text) ? letters : []
  const families = familiesOf(
    mixed.map(({ text, font }) => ({ text, family: looks.get(font)!.family })),
    look.family,
  )
  const { text, rtl } = reading
  const { marks, links, lookOf: markOf } = marked(line, size)
  const spacing = isInBoxes ? undefined : spacingOf(line)
  const parts = partsIn(
    reading.order.map((place, i) => {
      const letter = clusters[place]!
      const own = lookOf(letter) ?? look
      const isOther = own.family !== familyOf(letter.text, families, look.family)
      return {
        text: reading.letters[i]!,
        look: {
          ...standingIn(letter, { size, baseline }),
          ...(own.bold !== look.bold && { bold: own.bold }),
          ...(own.italic !== look.italic && { italic: own.italic }),
          ...(color && letter.color !== color && { color: letter.color }),
          ...(isOther && /\p{L}/u.test(letter.text) && { family: own.family }),
          ...(spacing && { spacing }),
          ...(letter.blanks && { blanks: letter.blanks }),
          ...markOf(letter),
        },
      }
    }),
  )
  const wordsIn = ({ order, letters }: Reading) =>
    wordsOf(order.map((place, i) => ({ ...clusters[place]!, text: letters[i]! })))
  const afterArabic = readAfterArabic(clusters, reading)
  const beforeLatin = readBeforeLatin(clusters, reading)
  const words = {
    words: wordsIn(reading),
    wordsAfterArabic: afterArabic && wordsIn(afterArabic),
    wordsBeforeLatin: beforeLatin && wordsIn(beforeLatin),
  }
  return {
    text,
    rtl,
    x,
    y,
    w: right - x,
    h,
    size,
    sample: samples.get(first.font),
    outliers,
    marks,
    links,
    families,
    parts,
    color,
    isJustified: isSpread(line),
    isUnseen: letters.some(letter => letter.isUnseen),
    ...words,
    ...look,
  }
}

/** A row of dots to write on is a word of its own, also where it touches another. */
function wordsOf(read: readonly Cluster[]): Word[] {
  const words: Cluster[][] = []
  const dots = dotsIn(read)
  const kindOf = (cluster: Cluster) => (isBlank(cluster) ? 'blank' : dots.has(cluster) ? 'dots' : 'letters')
  for (const cluster of read) {
    const last = words.at(-1)
    if (last && kindOf(last[0]!) === kindOf(cluster)) last.push(cluster)
    else words.push([cluster])
  }
  return words.map(word => ({
    text: word.map(cluster => cluster.text).join(''),
    w: word.reduce((sum, cluster) => sum + cluster.w, 0),
  }))
}

const nameOf = ({ name = '' }: PageFont) => name.replace(/^[A-Z]{6}\+/, '')

const TRUE_TYPE = ['TrueType', 'CIDFontType2']

/**
 * Browsers draw the bold letters that a font lacks, under its name; the others come with the font itself, if it is a
 * TrueType one. Of any other kind they draw all letters.
 */
export function boldByDrawing(fonts: readonly PageFont[]): (font: PageFont) => boolean {
  const names = new Set(
    [...new Set(fonts)].filter(({ name, type = '' }) => name && TRUE_TYPE.includes(type)).map(nameOf),
  )
  return font => !!font.isType3Font && names.has(nameOf(font))
}

export function describeFont(font: PageFont) {
  const name = nameOf(font)
  const known = FONT_FAMILIES.find(([pattern]) => pattern.test(name))?.[1]
  return {
    family: known ?? (name.split(/[-,]/)[0]!.replace(/[^\w ]/g, '') || 'Arial'),
    bold: !!font.bold || !!font.black || BOLD.test(name),
    italic: !!font.italic || ITALIC.test(name),
  }
}
