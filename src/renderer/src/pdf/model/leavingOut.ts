// Drawing a page without its old lines and pictures, as it will be in the saved file: a cover over them would also hide
// what else stands there, or leave some of their own marks.

import type { PDFPageProxy } from 'pdfjs-dist'
import { CENTRE_HEIGHT, KEEP_PADDING } from './analysis'
import { type PdfEdit, type TextEdit, takesPicture } from './edits'
import {
  type Box,
  boundsUnder,
  boxOnly,
  grown,
  holds,
  type Matrix,
  overlap,
  type PdfRect,
  type Point,
  type Staying,
} from './geometry'
import { isSameMark } from './marks'
import { type Glyph, type Layers, OPERATIONS, paints, Walk, walkOfAnnotation } from './operations'

export interface OldLine {
  key: string // of its edit
  cover: Box
  outliers?: readonly Point[]
  ground?: readonly Staying[]
  marks?: readonly Box[]
  remarks?: readonly Box[] // that are drawn with its new words
  isValue: boolean // of a form's field, which is drawn after the page
}

const remarksOf = ({ links = [], parts = [] }: TextEdit) =>
  links.filter(({ remark }, i) => remark && parts.some(part => part.links?.split('-').includes(String(i))))

/** The lines that saving takes out of the page, or of its form's fields. */
export const oldLinesOf = (edits: readonly PdfEdit[]): OldLine[] =>
  edits.flatMap(edit => {
    if (edit.kind !== 'text' || !edit.cover || !edit.pdfRect) return []
    const { key, cover, outliers, ground, marks, field } = edit
    return { key, cover, outliers, ground, marks, remarks: remarksOf(edit), isValue: field !== undefined }
  })

export interface OldPicture {
  key: string
  place: Box
  to?: Box // none for one that was taken out
  src: string | null // of what took its place
}

export const oldPicturesOf = (edits: readonly PdfEdit[]): OldPicture[] =>
  edits.flatMap(edit => {
    if (edit.kind !== 'image' || !takesPicture(edit)) return []
    const { key, origin, src, deleted } = edit
    return { key, place: origin, to: deleted ? undefined : boxOnly(edit), src }
  })

const rectOf = ({ x, y, w, h }: Box): PdfRect => [x, y, x + w, y + h]
/** As saving tells which one is meant. */
const isPictureAt = (drawn: Box | undefined, place: Box) =>
  !!drawn && overlap(rectOf(drawn), rectOf(place)) >= SAME_PICTURE

/** Around what is to leave the page. */
export const ERASE_PADDING = 0.5
const SAME_PICTURE = 0.8
/** What follows these does not stand where the last text ended. */
const PLACING: readonly number[] = [
  OPERATIONS.endText,
  OPERATIONS.setTextMatrix,
  OPERATIONS.moveText,
  OPERATIONS.setLeadingMoveText,
  OPERATIONS.nextLine,
]

/** The path after these cuts what follows it. */
const CLIPS: readonly number[] = [OPERATIONS.clip, OPERATIONS.eoClip]
const DEPENDENCY = 1 // a font that is waited for

interface Operations {
  fnArray: readonly number[]
  argsArray: readonly any[]
}

/** Whether an operation is drawn; the renderer asks in order, and gives the list as far as it has it. */
export type Draws = (index: number, list: Operations) => boolean

/** Text that is drawn on from where the last one ended: it goes as a whole, or stays. */
interface Stretch {
  operations: number[]
  glyphs: Glyph[]
  isWhole: boolean // all of it is known
}

export class LeavingOut {
  private readonly ofPage: Walk
  private ofField: Walk | undefined // or of another annotation
  private isRemark = false // whose line has changed
  private readonly dropped = new Set<number>()
  private readonly found = new Set<string>()
  private readonly left = new Set<string>()
  /** Pictures that were drawn over lines, as some scans hide what they were read as. */
  private readonly over: { picture: string; key: string }[] = []
  private readonly drawnAt = new Map<Staying, number>()
  private known = 0

  constructor(
    private readonly page: PDFPageProxy,
    private readonly layers: Layers,
    private readonly lines: readonly OldLine[],
    private readonly isOpaque: (picture: string) => boolean,
    private readonly pictures: readonly OldPicture[] = [],
  ) {
    this.ofPage = new Walk(page, layers)
  }

  readonly draws: Draws = (index, list) => {
    if (index >= this.known) this.read(list)
    return !this.dropped.has(index)
  }

  /** The keys of the lines and pictures of which nothing was drawn, once the page is. */
  gone(): ReadonlySet<string> {
    const hidden = new Set(this.over.filter(({ picture }) => this.isOpaque(picture)).map(({ key }) => key))
    return new Set([...this.found].filter(key => !this.left.has(key) && !hidden.has(key)))
  }

  private paint(name: unknown, place: Box): void {
    const old = this.pictures.find(picture => isPictureAt(place, picture.place))
    if (old) {
      this.found.add(old.key)
      this.dropped.add(this.known)
    } else if (typeof name === 'string') this.paintOver(name, place)
  }

  private isOldRemark(rect: PdfRect): boolean {
    const toPage = this.page.getViewport({ scale: 1 }).transform as unknown as Matrix
    const place = boundsUnder(toPage, rect)
    return this.lines.some(({ remarks = [] }) =>
      remarks.some(remark => overlap(rectOf(remark), place) >= SAME_PICTURE),
    )
  }

  private isOldMark(mark: Box): boolean {
    return this.lines.some(({ marks = [] }) => marks.some(old => isSameMark(rectOf(old), rectOf(mark))))
  }

  private paintOver(name: string, place: Box): void {
    const { x, y, w, h } = place
    for (const { key, cover } of this.lines)
      if (this.found.has(key) && holds([x, y, x + w, y + h], cover.x + cover.w / 2, cover.y + cover.h / 2))
        this.over.push({ picture: name, key })
  }

  private read({ fnArray, argsArray }: Operations): void {
    let stretch: Stretch = { operations: [], glyphs: [], isWhole: true }
    const close = () => {
      this.judge(stretch)
      stretch = { operations: [], glyphs: [], isWhole: true }
    }
    for (; this.known < fnArray.length; this.known++) {
      const code = fnArray[this.known]!
      const operands = argsArray[this.known] ?? []
      if (code === OPERATIONS.beginAnnotation || code === OPERATIONS.endAnnotation) {
        close()
        const isField = code === OPERATIONS.beginAnnotation
        this.ofField = isField ? walkOfAnnotation(this.page, this.layers, operands) : undefined
        this.isRemark = isField && this.isOldRemark(operands[1])
        continue
      }
      if (this.isRemark) {
        if (code !== DEPENDENCY) this.dropped.add(this.known)
        continue
      }
      if (PLACING.includes(code)) close()
      const walk = this.ofField ?? this.ofPage
      const { glyphs, pictures, marks } = walk.drawing
      const [before, drawn, marked] = [glyphs.length, pictures.length, marks.length]
      walk.step(code, operands)
      const [picture] = pictures.slice(drawn)
      if (picture && !this.ofField) this.paint(operands[0], picture)
      const [mark] = marks.slice(marked)
      const isClip = CLIPS.includes(fnArray[this.known - 1]!)
      if (mark && !this.ofField && !isClip && this.isOldMark(mark)) this.dropped.add(this.known)
      if (code !== OPERATIONS.showText) continue
      const shown = (operands[0] ?? []).filter((item: unknown) => item && typeof item === 'object')
      stretch.operations.push(this.known)
      stretch.glyphs.push(...glyphs.slice(before))
      stretch.isWhole &&= shown.length === glyphs.length - before
    }
    stretch.isWhole = false // it goes on in what the renderer has not got yet
    close()
  }

  private judge({ operations, glyphs, isWhole }: Stretch): void {
    const letters = glyphs.filter(glyph => glyph.text.trim())
    // Dots that are drawn apart from their letters may be named as blanks.
    const owned = new Map(glyphs.map(glyph => [glyph, this.ownerOf(glyph)]))
    const owners = (letters.length ? letters : glyphs).map(glyph => owned.get(glyph))
    const isOwn =
      isWhole && owners.length > 0 && owners.every(Boolean) && !glyphs.some(glyph => glyph.isUnseen)
    if (letters.length) for (const owner of owners) if (owner) (isOwn ? this.found : this.left).add(owner.key)
    if (isOwn) for (const index of operations) this.dropped.add(index)
  }

  private ownerOf({ x, w, baseline, size }: Glyph): OldLine | undefined {
    const middle: Point = [x + w / 2, baseline - CENTRE_HEIGHT * size]
    const isAt = (rect: PdfRect, padding = ERASE_PADDING) => holds(grown(rect, padding), ...middle)
    const staying = this.lines
      .flatMap(({ ground = [] }) => ground)
      .filter(([x, y]) => isAt([x, y, x, y], KEEP_PADDING))
    for (const place of staying) this.drawnAt.set(place, (this.drawnAt.get(place) ?? 0) + 1)
    const stays = (place: Staying) => {
      const [, , ...own] = place
      return staying.includes(place) && !own.includes(this.drawnAt.get(place)!)
    }
    return this.lines.find(
      ({ cover, outliers = [], ground = [], isValue }) =>
        isValue === !!this.ofField &&
        !ground.some(stays) &&
        (isAt([cover.x, cover.y, cover.x + cover.w, cover.y + cover.h]) ||
          outliers.some(([x, y]) => isAt([x, y, x, y]))),
    )
  }
}

/** A picture of a page apart from what was drawn after it, for its new place. */
export class PictureLayers {
  private readonly walk: Walk
  private readonly painting = new Set<number>()
  private picture = Infinity // its place in the drawing
  private isAnnotation = false
  private known = 0

  constructor(
    page: PDFPageProxy,
    layers: Layers,
    private readonly place: Box,
  ) {
    this.walk = new Walk(page, layers)
  }

  /** Draws the picture and nothing else, as the page cuts and tints it. */
  readonly alone: Draws = (index, list) => {
    this.read(list)
    return index === this.picture || !this.painting.has(index)
  }

  /** Draws what stands on it. */
  readonly above: Draws = (index, list) => {
    this.read(list)
    return index > this.picture || !this.painting.has(index)
  }

  private read({ fnArray, argsArray }: Operations): void {
    const { pictures } = this.walk.drawing
    for (; this.known < fnArray.length; this.known++) {
      const [code, operands] = [fnArray[this.known]!, argsArray[this.known] ?? []]
      if (code === OPERATIONS.beginAnnotation) this.isAnnotation = true
      if (this.isAnnotation) {
        this.painting.add(this.known)
        this.isAnnotation = code !== OPERATIONS.endAnnotation
        continue
      }
      const drawn = pictures.length
      this.walk.step(code, [...operands])
      if (isPictureAt(pictures[drawn], this.place)) this.picture = this.known
      if (paints(code, operands) && !this.walk.isMask) this.painting.add(this.known)
    }
  }
}
