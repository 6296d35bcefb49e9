// Rewriting drawing commands: erased letters and removed pictures leave the page, the rest stays byte for byte.

import { type PDFContext, type PDFDict, type PDFObject, type PDFRef, PDFStream } from '@cantoo/pdf-lib'
import { CENTRE_HEIGHT } from './analysis'
import { type Frame, frameText, isBox, type Segment } from './frames'
import {
  apply,
  boundsUnder,
  cutTo,
  holds,
  IDENTITY,
  invert,
  isTurned,
  type Matrix,
  multiply,
  overlap,
  type PdfRect,
  type Point,
  unitSquareBox,
} from './geometry'
import { type LiftedPicture, liftedText } from './lifted'
import { isSameMark } from './marks'
import {
  asDict,
  decodeStream,
  dictIn,
  fromLatin1,
  key,
  nameOf,
  numberIn,
  numbersIn,
  resolved,
  toLatin1,
} from './objects'
import { isUnseen } from './operations'
import { isSpace, Scanner, type Value } from './scanner'
import { type FontWidths, NO_FONT, readFont } from './widths'
import { copyOf, emptyDict, fmt, hexOf, matrixText, pdfNameText, Resources } from './writing'

export interface ImageRequest {
  rect: PdfRect // where the picture is drawn now
  target: PdfRect | null // where it is to be drawn; null takes it out
  instead?: NewPicture // is drawn there
}

export interface NewPicture {
  source: PDFRef
  matrix: Matrix // from the unit square to user space
}

/** A place of old text: every glyph whose centre falls in its box goes. */
export interface ErasedPlace {
  rect: PdfRect
  besides?: readonly KeptPlace[] // save in these: there stands something else
  isAnyWay?: boolean // turned letters go too
}

export interface KeptPlace {
  rect: PdfRect
  own?: readonly number[] // glyphs that go all the same, as they are drawn there, counted from 1
}

export interface ContentRequest {
  eraseText: readonly ErasedPlace[]
  images: readonly ImageRequest[]
  /** The way of the page's lines: a stamp or watermark that runs another way is no part of them. */
  level?: Point
  /** Paths with nothing else are not painted. */
  marks?: readonly PdfRect[]
}

/** One entry for each entry of the request. */
export interface ContentReport {
  textRemoved: number[]
  /** Of those, how many were never seen: a picture under them still shows the words. */
  invisible: number[]
  imagesHandled: boolean[]
}

/** Marked content whose text went, as the structure tree knows it. */
export interface Clearance {
  tree: number // the entry of the page or form in the tree of parents
  mcid: number | null // null: the form as a whole
}

export interface Scope {
  context: PDFContext
  request: ContentRequest
  report: ContentReport
  fonts: Map<PDFDict, FontWidths>
  clearances: Clearance[]
  /** Where the middles of glyphs stood that went, each with the entry of the request. */
  erased: { entry: number; middle: Point }[]
  /** Pictures that wait for the end of what would cut them off at their new places. */
  lifted: LiftedPicture[]
  /** How many glyphs were drawn in places that keep only some. */
  drawnAt: Map<KeptPlace, number>
  /** The forms that are being walked, the outermost first. */
  open: PDFStream[]
}

interface CommandList {
  source: string
  resources: PDFDict | undefined
  startCtm: Matrix // from the list's space to the page's user space
  depth: number // 0: the page itself
  tree: number | undefined
  clip?: PdfRect
  frames?: readonly Frame[]
}

interface Rewritten {
  text: string
  resources: PDFDict | undefined // set when the list made its own
  textWent: boolean
}

interface GraphicsState {
  ctm: Matrix
  font: FontWidths | undefined
  size: number
  tc: number // character spacing
  tw: number // word spacing
  th: number // horizontal scaling, 1 for 100 %
  tl: number // leading
  ts: number // rise
  mode: number // how letters are painted; 3: not at all
  alpha: number
  clip: PdfRect | undefined // the box around all that cuts
  frames: readonly Frame[] // what cuts and is no box itself
}

/** An open stretch of marked content. */
interface Mark {
  tag: string
  piece: number // where its command stands in the output, or -1 when it holds no text of its own
  cleared?: number // the same place, once that text went
  property?: string // the resource that holds its properties
  mcid?: number
}

/** Forms are entered only from lists less deep than this, which also ends forms that draw themselves. */
const MAX_FORM_DEPTH = 8
const SAME_IMAGE_OVERLAP = 0.8
/** How letters are drawn: each lasts until the next of its kind. */
const SETTINGS = new Set(['Tc', 'Tw', 'Tz', 'Ts', 'Tr', 'Tf'])
const HELD_TEXT = /\/(?:ActualText|Alt|E)\b/
const HELD_TEXT_KEYS = ['ActualText', 'Alt', 'E']

const isRecord = (value: Value | undefined): value is Exclude<Value, number | boolean | null | Value[]> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const nameIn = (value: Value | undefined) => (isRecord(value) && 'name' in value ? value.name : undefined)
const numberOf = (value: Value | undefined) => (typeof value === 'number' ? value : 0)
const matrixOf = (values: readonly (Value | undefined)[]): Matrix =>
  [0, 1, 2, 3, 4, 5].map(i => numberOf(values[i])) as unknown as Matrix
const translation = (x: number, y: number): Matrix => [1, 0, 0, 1, x, y]
const within = (inner: PdfRect, outer: PdfRect) =>
  inner[0] >= outer[0] - 1 && inner[1] >= outer[1] - 1 && inner[2] <= outer[2] + 1 && inner[3] <= outer[3] + 1

/** The list with what the request asks done, or nothing when it needs no change. */
export function rewrite(scope: Scope, list: CommandList): Rewritten | undefined {
  return new Walk(scope, list).run()
}

/** One that went leaves no blanks either, which would count it. */
function joined(pieces: readonly string[]): string {
  let isSpaced = false
  return pieces
    .filter(piece => {
      if (!piece || (isSpaced && !piece.trim())) return false
      isSpaced = /\s$/.test(piece)
      return true
    })
    .join('')
}

type Command = (operands: readonly (Value | undefined)[]) => void

/** One pass over one list of commands. */
class Walk {
  private readonly scanner: Scanner
  private readonly resources: Resources
  private readonly pieces: string[] = []
  private copied = 0 // the source up to here stands in the pieces
  private changed = false
  private textWent = false

  private state: GraphicsState
  private readonly saved: GraphicsState[] = []
  private tm = IDENTITY
  private tlm = IDENTITY
  /** False after text whose width is not known, until the next line begins. */
  private placed = true
  /**
   * Letters went and nothing was drawn since: the output stands this far behind. It catches up in one move before the next
   * letter, since the moves from one erased letter to the next would still tell their widths.
   */
  private gap: number | undefined
  /** The output's line does not begin where the source's does. */
  private strayed = false
  /** Where moves since the last letter stand in the output, with what else they do. */
  private readonly moves = new Map<number, string>()
  /** Where the output last sets how letters are drawn, with none drawn since. */
  private readonly settings = new Map<string, number>()
  private readonly marks: Mark[] = []
  private path: PdfRect | undefined
  private segments: Segment[] = []
  private clips: Frame['word'] | undefined

  private readonly counted: ReadonlySet<KeptPlace>
  private readonly kept = new Set<string>()
  private readonly dropped = new Set<string>()

  // The stretch of the present command.
  private from = 0
  private to = 0

  constructor(
    private readonly scope: Scope,
    private readonly list: CommandList,
  ) {
    this.scanner = new Scanner(list.source)
    const besides = scope.request.eraseText.flatMap(({ besides = [] }) => besides)
    this.counted = new Set(besides.filter(({ own }) => own?.length))
    this.resources = new Resources(scope.context, list.resources)
    this.state = {
      ctm: list.startCtm,
      font: undefined,
      size: 0,
      tc: 0,
      tw: 0,
      th: 1,
      tl: 0,
      ts: 0,
      mode: 0,
      alpha: 1,
      clip: list.clip,
      frames: list.frames ?? [],
    }
  }

  run(): Rewritten | undefined {
    const { scanner } = this
    let operands: Value[] = []
    let start = -1
    for (;;) {
      scanner.skip()
      if (scanner.at >= scanner.s.length) break
      const at = scanner.at
      scanner.word = ''
      const value = scanner.value()
      if (value !== undefined) {
        if (!operands.length) start = at
        operands.push(value)
        continue
      }
      if (!scanner.word) continue
      this.from = operands.length ? start : at
      this.to = scanner.at
      const { word } = scanner
      if (Object.hasOwn(this.commands, word)) this.commands[word]!(operands)
      if (SETTINGS.has(word)) this.followSetting(word)
      operands = []
    }
    if (!this.changed) return undefined
    for (const entry of this.dropped) {
      const [kind, name] = entry.split(' ', 2) as [string, string]
      if (!this.kept.has(entry)) this.resources.remove(kind, name)
    }
    this.pieces.push(this.list.source.slice(this.copied))
    return { text: joined(this.pieces), resources: this.resources.own, textWent: this.textWent }
  }

  private readonly commands: Record<string, Command> = {
    q: () => {
      this.saved.push({ ...this.state })
      this.settings.clear()
    },
    Q: () => {
      this.state = this.saved.pop() ?? this.state
      this.settings.clear()
      this.putDown()
    },
    cm: values => {
      this.state.ctm = multiply(matrixOf(values), this.state.ctm)
    },
    gs: ([name]) => this.look(nameIn(name)),

    m: ([x, y]) => this.trace('m', x, y),
    l: ([x, y]) => this.trace('l', x, y),
    c: ([a, b, c, d, e, f]) => this.trace('c', a, b, c, d, e, f),
    v: ([a, b, c, d]) => this.trace('v', a, b, c, d),
    y: ([a, b, c, d]) => this.trace('y', a, b, c, d),
    h: () => this.trace('h'),
    re: ([x, y, w, h]) => {
      const [right, top] = [numberOf(x) + numberOf(w), numberOf(y) + numberOf(h)]
      this.trace('m', x, y)
      this.trace('l', right, y)
      this.trace('l', right, top)
      this.trace('l', x, top)
      this.trace('h')
    },
    W: () => {
      this.clips = 'W'
    },
    'W*': () => {
      this.clips = 'W*'
    },
    ...Object.fromEntries(
      ['n', 'S', 's', 'f', 'F', 'f*', 'B', 'B*', 'b', 'b*'].map(word => [word, () => this.endPath(word)]),
    ),

    BT: () => {
      this.setLine(IDENTITY)
      this.strayed = this.gap !== undefined
    },
    Tf: ([name, size]) => {
      this.state.font = this.fontOf(this.resources.entry('Font', nameIn(name) ?? ''))
      this.state.size = numberOf(size)
    },
    Tc: ([value]) => this.set('tc', value),
    Tw: ([value]) => this.set('tw', value),
    TL: ([value]) => this.set('tl', value),
    Ts: ([value]) => this.set('ts', value),
    Tr: ([value]) => this.set('mode', value),
    Tz: ([value]) => {
      this.state.th = numberOf(value) / 100
    },
    Td: ([x, y]) => {
      this.nextLine(numberOf(x), numberOf(y))
      this.followLine()
    },
    TD: ([x, y]) => {
      this.state.tl = -numberOf(y)
      this.nextLine(numberOf(x), numberOf(y))
      this.followLine(`${fmt(this.state.tl)} TL\n`)
    },
    Tm: values => {
      this.setLine(matrixOf(values))
      this.strayed = false
      this.followLine()
    },
    'T*': () => {
      this.nextLine(0, -this.state.tl)
      this.followLine()
    },
    Tj: ([text]) => this.showText(text),
    TJ: ([text]) => this.showText(text),
    "'": ([text]) => {
      this.nextLine(0, -this.state.tl)
      this.showText(text, this.isDeferred() ? '' : 'T*\n')
    },
    '"': ([words, letters, text]) => {
      this.set('tw', words)
      this.set('tc', letters)
      this.nextLine(0, -this.state.tl)
      const spacings = `${fmt(numberOf(words))} Tw ${fmt(numberOf(letters))} Tc\n`
      this.showText(text, this.isDeferred() ? spacings : `${spacings}T*\n`)
    },

    BMC: ([tag]) => this.marks.push({ tag: nameIn(tag) ?? 'Span', piece: -1 }),
    BDC: ([tag, properties]) => this.openMark(nameIn(tag) ?? 'Span', properties),
    EMC: () => this.closeMark(),

    Do: ([name]) => this.draw(nameIn(name) ?? ''),
    BI: () => {
      this.scanner.skipInlineImage()
      this.to = this.scanner.at
      this.placeImage(this.list.source.slice(this.from, this.to))
    },
  }

  /** Makes the present command a piece of its own, which can still change. Answers its place. */
  private setApart(): number {
    const { source } = this.list
    const piece = this.pieces.push(source.slice(this.copied, this.from), source.slice(this.from, this.to)) - 1
    this.copied = this.to
    return piece
  }

  /** Puts `text` in place of the present command. */
  private replace(text: string): void {
    const { source } = this.list
    const wouldJoin = /^[^\s(<[/]/.test(text) && !isSpace(source.charCodeAt(this.from - 1)) // "Tf(a)Tj"
    this.pieces.push(source.slice(this.copied, this.from), wouldJoin ? `\n${text}` : text)
    this.copied = this.to
    this.changed = true
  }

  /** Draws lifted pictures as soon as nothing cuts them off: what follows stands on them as before. */
  private putDown(): void {
    const { lifted, context } = this.scope
    const { ctm, clip, frames, alpha } = this.state
    const back = lifted.length && !frames.length && invert(ctm)
    if (!back) return
    const isFree = ({ target }: LiftedPicture) => !clip || within(target, clip)
    const drawn = lifted.filter(isFree).map(picture => liftedText(context, this.resources, picture, alpha))
    if (!drawn.length) return
    lifted.splice(0, lifted.length, ...lifted.filter(picture => !isFree(picture)))
    const text = `\nq ${matrixText(back)} cm\n${drawn.join('\n')}\nQ\n`
    this.pieces.push(this.list.source.slice(this.copied, this.to), text)
    this.copied = this.to
    this.changed = true
  }

  private set(name: 'tc' | 'tw' | 'tl' | 'ts' | 'mode', value: Value | undefined): void {
    this.state[name] = numberOf(value)
  }

  private look(name: string | undefined): void {
    const { context } = this.scope
    const look = asDict(context, this.resources.entry('ExtGState', name ?? ''))
    this.state.alpha = numberIn(context, look?.get(key('ca'))) ?? this.state.alpha
    const font = resolved(context, look?.get(key('Font')))
    if (font && 'asArray' in font) {
      const [object, size] = (font as { asArray: () => PDFObject[] }).asArray()
      this.state.font = this.fontOf(object)
      this.state.size = numberIn(context, size) ?? 0
    }
  }

  private fontOf(object: PDFObject | undefined): FontWidths | undefined {
    const { context, fonts } = this.scope
    const dict = asDict(context, object)
    if (!dict) return undefined
    const font = fonts.get(dict) ?? readFont(context, dict)
    fonts.set(dict, font)
    return font
  }

  private trace(word: string, ...values: (Value | undefined)[]): void {
    const points: Point[] = []
    for (let i = 0; i < values.length; i += 2) {
      const [x, y] = apply(this.state.ctm, numberOf(values[i]), numberOf(values[i + 1]))
      points.push([x, y])
      const path = this.path ?? [x, y, x, y]
      this.path = [Math.min(path[0], x), Math.min(path[1], y), Math.max(path[2], x), Math.max(path[3], y)]
    }
    this.segments.push({ word, points })
  }

  private endPath(word: string): void {
    const { path } = this
    if (word !== 'n' && path && this.scope.request.marks?.some(mark => isSameMark(mark, path)))
      this.replace('n')
    if (this.clips) {
      this.state.clip = cutTo(this.state.clip, this.path ?? [0, 0, 0, 0])
      if (this.path && !isBox(this.segments, this.path))
        this.state.frames = [...this.state.frames, { path: this.segments, word: this.clips }]
    }
    this.path = undefined
    this.segments = []
    this.clips = undefined
  }

  private setLine(matrix: Matrix): void {
    this.tlm = matrix
    this.tm = matrix
    this.placed = true
  }

  private nextLine(x: number, y: number): void {
    this.setLine(multiply(translation(x, y), this.tlm))
  }

  /** The present command moves to another place; `rest` is what else it does. */
  private followLine(rest = ''): void {
    if (this.isDeferred()) this.replace(rest)
    else this.moves.set(this.setApart(), rest)
  }

  /** One that only letters had that went would tell of them: blanks, say, are stretched to the width of a word. */
  private followSetting(word: string): void {
    const before = this.settings.get(word)
    if (before !== undefined && this.gap !== undefined) this.pieces[before] = ''
    this.settings.set(word, this.setApart())
  }

  /** Whether the output makes up later for the move to another place that was just made. */
  private isDeferred(): boolean {
    if (this.gap !== undefined) this.strayed = true
    if (this.strayed) this.gap ??= 0
    return this.strayed
  }

  private openMark(tag: string, properties: Value | undefined): void {
    const { context } = this.scope
    let [holdsText, mcid]: [boolean, number | undefined] = [false, undefined]
    const property = nameIn(properties)
    if (isRecord(properties) && 'dict' in properties) {
      holdsText = HELD_TEXT.test(properties.dict)
      const number = /\/MCID\s+(\d+)/.exec(properties.dict)?.[1]
      mcid = number === undefined ? undefined : Number(number)
    } else if (property !== undefined) {
      const dict = asDict(context, this.resources.entry('Properties', property))
      holdsText = HELD_TEXT_KEYS.some(name => dict?.has(key(name)))
      mcid = numberIn(context, dict?.get(key('MCID')))
    }
    const piece = holdsText ? this.setApart() : -1
    if (property !== undefined) this.kept.add(`Properties ${property}`)
    this.marks.push({ tag, piece, property, mcid })
  }

  /** One that held a letter and is empty now would still count it. */
  private closeMark(): void {
    const { cleared, mcid } = this.marks.pop() ?? {}
    if (cleared === undefined || mcid !== undefined) return
    const rest = this.list.source.slice(this.copied, this.from)
    if (rest.trim() || this.pieces.slice(cleared + 1).some(piece => piece.trim())) return
    this.pieces[cleared] = ''
    this.replace('')
  }

  /** Something inside the open marks went: so does the text that they hold in its place. */
  private clearMarks(): void {
    this.textWent = true
    const { tree } = this.list
    for (const mark of this.marks) {
      if (mark.mcid !== undefined && tree !== undefined) this.scope.clearances.push({ tree, mcid: mark.mcid })
      if (mark.piece < 0) continue
      const rest = mark.mcid === undefined ? 'BMC' : `<</MCID ${mark.mcid}>> BDC`
      this.pieces[mark.piece] = `${pdfNameText(mark.tag)} ${rest}\n`
      if (mark.property !== undefined) {
        // Another stretch with the same properties holds the same text, which stands no longer.
        this.kept.delete(`Properties ${mark.property}`)
        this.dropped.add(`Properties ${mark.property}`)
      }
      mark.cleared = mark.piece
      mark.piece = -1
      this.changed = true
    }
  }

  private showText(operand: Value | undefined, before = ''): void {
    const text = this.show(operand)
    if (text !== undefined) this.replace(`${before}${text}`)
  }

  /** Moves on by the text's width. Answers the commands that draw what stays, or nothing when all of it does as it is. */
  private show(operand: Value | undefined): string | undefined {
    const { size, tc, tw, th, ts } = this.state
    const font = this.state.font ?? NO_FONT
    const { eraseText, level } = this.scope.request
    const { textRemoved, invisible } = this.scope.report
    const items = Array.isArray(operand) ? operand : [operand]
    const toPage = multiply(this.tm, this.state.ctm)
    const { drawnAt } = this.scope
    const stretch = size * th // both may be negative, in a matrix that turns them back
    const isAside = !!level && isTurned([stretch * toPage[0], stretch * toPage[1]], level)
    const canErase = this.placed && !font.unsure && size !== 0 && eraseText.length > 0
    const centre = ts + CENTRE_HEIGHT * (font.em?.(size) ?? size)
    const { gap, strayed } = this
    const written: (string | number)[] = []
    let run: number[] = []
    let offset = 0
    let first: number | undefined // where what stays begins
    let erased = false
    const closeRun = () => {
      if (run.length) written.push(hexOf(run))
      run = []
    }
    const moveOn = (distance: number) => {
      closeRun()
      const last = written.at(-1)
      if (typeof last === 'number') written.splice(-1, 1, last + distance)
      else written.push(distance)
    }
    const unit = (-size * th) / 1000 // of the moves in an array
    if (gap && !strayed) moveOn(gap / unit)
    for (const item of items) {
      if (typeof item === 'number') {
        moveOn(item)
        offset += item * unit
        continue
      }
      if (!isRecord(item) || !('str' in item)) continue
      const { str } = item
      for (let i = 0; i < str.length; i += font.bytes) {
        const code = font.bytes === 2 ? (str[i]! << 8) | str[i + 1]! : str[i]!
        const width = font.width(code) * font.scale * size
        const spacing = tc + (font.bytes === 1 && code === 32 ? tw : 0)
        const advance = (width + spacing) * th
        const [x, y] = apply(toPage, offset + (width && advance / 2), centre) // as the page's analysis has it
        const isAt = (rect: PdfRect) => holds(rect, x, y)
        for (const place of this.counted)
          if (!isAside && isAt(place.rect)) drawnAt.set(place, (drawnAt.get(place) ?? 0) + 1)
        const stays = (place: KeptPlace) => isAt(place.rect) && !place.own?.includes(drawnAt.get(place) ?? 0)
        const isOld = ({ rect, besides = [], isAnyWay }: ErasedPlace) =>
          (!isAside || isAnyWay) && isAt(rect) && !besides.some(stays)
        const box = canErase ? eraseText.findIndex(isOld) : -1
        if (box < 0) {
          first ??= offset
          run.push(...str.slice(i, i + font.bytes))
        } else {
          moveOn((-(width + spacing) * 1000) / size)
          textRemoved[box]!++
          if (isUnseen(this.state)) invisible[box]!++
          this.scope.erased.push({ entry: box, middle: [x, y] })
          erased = true
        }
        offset += advance
      }
    }
    closeRun()
    const start = multiply(translation(first ?? 0, 0), this.tm)
    this.tm = multiply(translation(offset, 0), this.tm)
    if (font.unsure) this.placed = false
    if (erased) this.clearMarks()
    if (first === undefined) {
      if (!erased && gap === undefined) return undefined
      this.gap = (gap ?? 0) + offset
      this.strayed ||= this.moves.size > 0
      for (const [piece, rest] of this.moves) this.pieces[piece] = rest
      this.moves.clear()
      return ''
    }
    this.moves.clear()
    this.settings.clear()
    if (!erased && gap === undefined) return undefined
    const last = erased ? written.at(-1) : undefined
    this.gap = typeof last === 'number' ? last * unit : undefined
    if (typeof last === 'number') written.pop()
    let place = ''
    if (strayed && gap !== undefined) {
      if (typeof written[0] === 'number') written.shift()
      place = `${matrixText(start)} Tm\n`
      this.strayed = start.some((value, i) => value !== this.tlm[i])
    }
    return `${place}[${written.map(item => (typeof item === 'number' ? fmt(item) : item)).join(' ')}] TJ\n`
  }

  private draw(name: string): void {
    const { context } = this.scope
    this.settings.clear()
    const object = this.resources.entry('XObject', name)
    const stream = resolved(context, object)
    if (!object || !(stream instanceof PDFStream)) return
    const kind = nameOf(context, stream.dict.get(key('Subtype')))
    const entry = `XObject ${name}`
    let isGone = false
    if (kind === 'Image') {
      const isMask = String(resolved(context, stream.dict.get(key('ImageMask')))) === 'true'
      if (!isMask && !stream.dict.has(key('SMask')) && !stream.dict.has(key('Mask'))) this.paintOver()
      isGone = !isMask && this.placeImage(object)
    } else if (kind === 'Form' && this.list.depth < MAX_FORM_DEPTH) isGone = this.drawForm(stream)
    if (isGone) this.dropped.add(entry)
    else this.kept.add(entry)
  }

  /** Some scans hide what they were read as under their picture. */
  private paintOver(): void {
    const { ctm, clip, alpha } = this.state
    const place = cutTo(clip, unitSquareBox(ctm))
    if (alpha < 1) return
    for (const { entry, middle } of this.scope.erased)
      if (holds(place, ...middle)) this.scope.report.invisible[entry]!++
  }

  /** Answers whether a changed copy took the form's place. */
  private drawForm(form: PDFStream): boolean {
    const { context, open } = this.scope
    if (open.includes(form)) {
      // No reader follows a form into itself; left in, it would keep the old form and its text in the file.
      this.pieces.push(this.list.source.slice(this.copied, this.from))
      this.copied = this.to
      return true
    }
    const { dict } = form
    const own = numbersIn(context, dict, 'Matrix')
    const startCtm = multiply(own ? matrixOf(own) : IDENTITY, this.state.ctm)
    const box = numbersIn(context, dict, 'BBox')
    open.push(form)
    const result = rewrite(this.scope, {
      source: toLatin1(decodeStream(form)),
      resources: dictIn(context, dict, 'Resources') ?? this.resources.own ?? this.list.resources,
      startCtm,
      depth: this.list.depth + 1,
      tree: numberIn(context, dict.get(key('StructParents'))),
      clip:
        box?.length === 4
          ? cutTo(this.state.clip, boundsUnder(startCtm, box as unknown as PdfRect))
          : this.state.clip,
      frames: this.state.frames,
    })
    open.pop()
    if (!result) return false
    const copy = copyOf(dict, ['Filter', 'Length', 'DecodeParms', 'PieceInfo'].map(key))
    if (result.resources) copy.set(key('Resources'), result.resources)
    const name = this.resources.add(
      'XObject',
      'QV',
      `F${this.list.depth}`,
      compressed(context, result.text, copy),
    )
    this.replace(`${pdfNameText(name)} Do\n`)
    if (result.textWent) {
      const tree = numberIn(context, dict.get(key('StructParent')))
      if (tree !== undefined) this.scope.clearances.push({ tree, mcid: null })
      this.clearMarks()
    }
    return true
  }

  /** Does what is asked for the picture that the present command draws; answers whether the command went. */
  private placeImage(source: PDFObject | string): boolean {
    const { request, report, lifted } = this.scope
    const { ctm, clip, frames, alpha } = this.state
    const drawn = unitSquareBox(ctm)
    const seen = cutTo(clip, drawn)
    const asked = request.images.findIndex(({ rect }) => overlap(rect, seen) >= SAME_IMAGE_OVERLAP)
    const image = request.images[asked]
    if (!image) return false
    report.imagesHandled[asked] = true
    const { rect, target, instead } = image
    if (!target) {
      this.replace('')
      this.clearMarks()
      return true
    }
    if (instead) {
      lifted.push({ ...instead, target, clip: null, frames: [], alpha: 1 })
      this.replace('')
      this.clearMarks()
      return true
    }
    const [width, height] = [rect[2] - rect[0], rect[3] - rect[1]]
    const back = invert(ctm)
    if (!width || !height || !back) return false
    const [sx, sy] = [(target[2] - target[0]) / width, (target[3] - target[1]) / height]
    const move: Matrix = [sx, 0, 0, sy, target[0] - rect[0] * sx, target[1] - rect[1] * sy]
    const moved = multiply(ctm, move)
    const isWhole = !clip || within(drawn, clip)
    if (this.list.depth === 0 && isWhole && !frames.length && (!clip || within(target, clip))) {
      const stretch = this.list.source.slice(this.from, this.to)
      this.replace(`q ${matrixText(multiply(moved, back))} cm\n${stretch}\nQ\n`)
      return false
    }
    lifted.push({
      matrix: moved,
      target,
      clip: isWhole ? null : boundsUnder(move, clip),
      frames: frames.map(frame => frameText(frame, move)),
      alpha,
      source,
    })
    this.replace('')
    return true
  }
}

/** Registers a new stream of these commands. */
export function compressed(context: PDFContext, text: string, dict: PDFDict = emptyDict(context)): PDFRef {
  const stream = context.flateStream(fromLatin1(text))
  for (const [name, value] of dict.entries()) stream.dict.set(name, value)
  return context.register(stream)
}
