// Objects and slides as HTML: what any program can show of them, and around it the records for other windows.

import { isRecord } from '../../../../../common/cleaning'
import { readsAlike } from '../../../../../common/digits'
import { type GroupSpec, renderDrawing } from '../../../drawing'
import { type Clip, parseHtml } from '../../../lib/clipboard'
import { coverOf, joinedCells } from '../../insert'
import {
  type CellLook,
  cleanDeck,
  type DeckTheme,
  type Direction,
  directionOf,
  type Ground,
  type NewElement,
  plainText,
  type SlideAnimation,
  type SlideData,
  type SlideElement,
  type SlideTable,
  type ThemeColors,
} from '../../model'
import { textHtml } from '../../stage/render'
import { boundsOf } from '../../stage/snapping'
import { cellDirection } from '../../text/direction'
import { drawingOfShape } from './shapes'

/** Whole slides, or objects of one. */
export interface Copied {
  slides?: readonly SlideData[]
  /** The deck that they were cut from: there they are the same ones still. */
  cutFrom?: string
  /**
   * Fill in either this or slides. If both are there, clipFrom shows these, while copiedIn goes by
   * slides.
   */
  els?: readonly SlideElement[]
  anims?: readonly SlideAnimation[]
  /** What was behind their words. */
  ground?: Ground
  /** The width of their slide. */
  stageW?: number
  /** Those of the slide's layout. */
  boxes?: readonly NewElement[]
  /** Those of the deck's theme. */
  colors?: ThemeColors
}

function node<Name extends keyof HTMLElementTagNameMap>(name: Name, ...inside: (Node | string)[]) {
  const element = document.implementation.createHTMLDocument().createElement(name) // loads no picture
  // Strings are appended as text nodes, so characters such as < and & come out escaped in
  // outerHTML.
  element.append(...inside)
  return element
}

const PAGE_WIDTH = 600 // px: what a page of text has room for

function imageOf({ src = '', drawing, alt, w, h, rot }: SlideElement): string {
  // Pictures are only ever made smaller: 1200 by 300 becomes 600 by 150, and one 400 wide keeps
  // its size.
  const scale = Math.min(1, PAGE_WIDTH / w)
  const size = { width: Math.round(w * scale), height: Math.round(h * scale) }
  const image = Object.assign(node('img'), { src, alt: alt ?? '', ...size })
  if (drawing) image.dataset.drawing = drawing
  // Width and height are those of the unturned box; the turn is told only here.
  if (rot) image.dataset.rotate = String(rot)
  return image.outerHTML
}

function tableOf({ rows, looks }: SlideTable, dir: Direction): string {
  const joined = joinedCells(looks)
  const cellOf = (text: string, { align: own, cols = 1, rows = 1 }: CellLook = {}) => {
    // A line break goes before each line but the first: 'a\nb' becomes a, br, b.
    const cell = node('td', ...text.split('\n').flatMap((line, i) => (i ? [node('br'), line] : [line])))
    if (cols > 1) cell.colSpan = cols
    if (rows > 1) cell.rowSpan = rows
    // Figures run from the left here, whatever stands around them.
    const isFigure = dir === 'rtl' && !directionOf(text) && cellDirection(text) === 'ltr'
    // A figure that reads the same both ways needs no dir, but it is still aligned left below
    // unless the cell has an alignment of its own.
    if (isFigure && !readsAlike(text)) cell.dir = 'ltr'
    const align = own ?? (isFigure ? 'left' : undefined)
    if (align) cell.style.textAlign = align
    return cell
  }
  const lines = rows.map((row, r) => {
    // A cell covered by a joined one is left out, because colSpan and rowSpan already fill its
    // place. Writing it would push the rest of the row aside.
    const cells = row.flatMap((text, c) => (coverOf(joined, r, c) ? [] : [cellOf(text, looks?.[r]?.[c])]))
    return node('tr', ...cells)
  })
  const table = node('table', ...lines)
  table.dir = dir
  return table.outerHTML
}

/** A shape as a picture, with the same middle. */
function pictureOf(el: SlideElement, theme: DeckTheme): SlideElement {
  if (el.kind !== 'shape') return el
  const spec = drawingOfShape(el, theme)
  const { src, width: w, height: h } = renderDrawing(spec)
  // The rendered picture may differ in size from the element, so it moves by half the difference.
  // An element at x 10, 100 wide, with a picture 110 wide goes to x 5, and the middle stays at 60.
  const box = { x: el.x + (el.w - w) / 2, y: el.y + (el.h - h) / 2, w, h }
  // The spread of el keeps its rot, which imageOf and groupOf pass on.
  return { ...el, ...box, kind: 'image', src, alt: el.alt ?? spec.text, drawing: JSON.stringify(spec) }
}

const CLOSE = 2 // px between shapes that were put side by side with the pointer

function touch(...both: readonly [SlideElement, SlideElement]): boolean {
  if (both.some(({ kind }) => kind !== 'shape')) return false
  const whole = boundsOf(both)
  const [a, b] = both.map(el => boundsOf([el]))
  // Two boxes touch if the box around both is no larger than their sizes added up, plus CLOSE, in
  // each direction. Two shapes 100 wide at x 0 and 101 span 201, within 202; at 103 they span 203
  // and stay apart. Meeting at a corner is enough.
  return whole.w <= a.w + b.w + CLOSE && whole.h <= a.h + b.h + CLOSE
}

/** Shapes that touch are one figure, such as a square of four parts: lines of text would break it up. */
function figuresIn(els: readonly SlideElement[]): SlideElement[][] {
  // Each shape starts in a set of its own, and members of one figure share the very same Set
  // object. That is why comparing with === tells whether two are already joined.
  const figures = new Map(els.map(el => [el, new Set([el])]))
  for (const el of els)
    for (const other of els) {
      const [own, its] = [figures.get(el)!, figures.get(other)!]
      if (own === its || !touch(el, other)) continue
      const joined = new Set([...own, ...its])
      // Every member must point to the new set, not just el and other. This is how a chain holds
      // together: if a touches b and b touches c, all three are one figure even when a and c lie
      // apart.
      for (const member of joined) figures.set(member, joined)
    }
  // The outer Set drops the repeats, and filtering els keeps the members in their original order.
  return [...new Set(figures.values())].map(figure => els.filter(el => figure.has(el)))
}

function groupOf(els: readonly SlideElement[], theme: DeckTheme): SlideElement {
  const pictures = els.map(el => pictureOf(el, theme))
  // Measured on the pictures and not on the shapes, since rendering can change their size.
  const { x, y, w, h } = boundsOf(pictures)
  // Places are counted from the corner of the group: with the group at x 40, a picture at 141 gets
  // 101. The null default keeps the drawing key in the JSON, where undefined would vanish.
  const items = pictures.map(({ src = '', rot, drawing = null, ...box }) => {
    return { src, x: box.x - x, y: box.y - y, w: box.w, h: box.h, rotate: rot ?? 0, drawing }
  })
  const spec: GroupSpec = { kind: 'group', w, h, items }
  // An empty alt turns into an empty list and so adds no stray space.
  const alt = pictures.flatMap(picture => picture.alt || []).join(' ')
  const { src } = renderDrawing(spec)
  return { id: els[0].id, kind: 'image', src, x, y, w, h, alt, drawing: JSON.stringify(spec) }
}

function shownOf(el: SlideElement, theme: DeckTheme, deckDir: Direction): string {
  if (el.kind === 'image' || el.kind === 'shape') return imageOf(pictureOf(el, theme))
  if (el.table) return tableOf(el.table, el.dir ?? deckDir)
  // A box with nothing but blanks leaves no trace in the HTML.
  return plainText(el.text).trim() ? textHtml(el.text!) : ''
}

const wordsOf = ({ table, text }: SlideElement) =>
  table ? table.rows.map(row => row.join('\t')).join('\n') : plainText(text)

export function clipFrom(copied: Copied, theme: DeckTheme, deckDir: Direction): Clip {
  // Hidden objects are missing from the picture and the words, but the record below is made from
  // copied itself and still has them.
  const els = (copied.els ?? copied.slides?.flatMap(slide => slide.els) ?? []).filter(({ hide }) => !hide)
  const whole = node('div')
  whole.dataset.slidmere = JSON.stringify(copied)
  // Only objects of one slide are joined into figures. Shapes from several slides share the same
  // coordinates and would seem to touch.
  const shown = copied.els
    ? figuresIn(els).map(figure => (figure.length > 1 ? groupOf(figure, theme) : figure[0]))
    : els
  whole.innerHTML = shown.map(el => shownOf(el, theme, deckDir)).join('')
  // The words are taken from els and not from shown, so shapes joined into one picture still give
  // their text one by one.
  return { text: els.map(wordsOf).filter(Boolean).join('\n'), html: whole.outerHTML }
}

/**
 * A plain search of the text, which spares parsing the HTML. The attribute name has to match the
 * dataset key that clipFrom writes.
 */
export const holdsCopied = ({ html }: Clip): boolean => html.includes('data-slidmere')

function cleanGround(value: unknown): Ground | undefined {
  if (!isRecord(value)) return undefined
  const { color, areas } = value
  const isArea = (area: unknown): area is Ground['areas'][number] =>
    isRecord(area) && ['x', 'y', 'w', 'h'].every(side => typeof area[side] === 'number')
  const colorOf = (value: unknown) => (typeof value === 'string' ? value : undefined)
  // Only the known fields are copied over. An area needs four numbers to stay; one with an
  // unusable fill stays without it.
  return {
    color: colorOf(color),
    areas: Array.isArray(areas)
      ? areas.filter(isArea).map(({ x, y, w, h, fill }) => ({ x, y, w, h, fill: colorOf(fill) }))
      : [],
  }
}

function cleanColors(value: unknown): ThemeColors | undefined {
  if (!isRecord(value)) return undefined
  const { title, text, accents } = value
  const isColor = (color: unknown): color is string =>
    typeof color === 'string' && /^#[\da-f]{6}$/i.test(color)
  // All or nothing: a single unfit colour refuses the whole set. Six hex digits are required, so a
  // short form such as #12f does not pass.
  if (!isColor(title) || !isColor(text) || !Array.isArray(accents) || !accents.every(isColor))
    return undefined
  return { title, text, accents }
}

/** Any page can have written them: they are cleaned like those of a file. */
export function copiedIn(clip: Clip): Copied | null {
  if (!holdsCopied(clip)) return null
  const written = parseHtml(clip.html).querySelector<HTMLElement>('[data-slidmere]')?.dataset.slidmere
  try {
    const { slides, cutFrom, els, anims, ground, stageW, boxes, colors } = JSON.parse(written ?? '{}')
    // Loose objects are wrapped as the only slide of a deck, so that cleanDeck handles both forms;
    // boxes go the same way below.
    const clean = cleanDeck({ slides: slides ?? [{ els, anims }] })?.slides
    const origin = {
      ground: cleanGround(ground),
      colors: cleanColors(colors),
      ...(typeof cutFrom === 'string' && { cutFrom }),
      ...(typeof stageW === 'number' && { stageW }),
      ...(boxes && { boxes: cleanDeck({ slides: [{ els: boxes }] })?.slides[0]?.els }),
    }
    // The raw slides value picks the form of the answer, but what is handed out comes from
    // cleanDeck. If slides was no list, as in 'x', the answer still has that form, with slides
    // undefined.
    return slides
      ? { slides: clean, ...origin }
      : { els: clean?.[0]?.els, anims: clean?.[0]?.anims, ...origin }
  } catch (error) {
    console.warn('[clipboard]', error)
    // Broken JSON ends up here, and the caller gets the same null as for a clip without records.
    return null
  }
}
