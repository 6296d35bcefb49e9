// Text set in its frame: where it stands and how large, after its words or its place have changed.

import { ASCENT, LINE_HEIGHT, type Word } from './analysis'
import type { TextEdit } from './edits'
import { textRuns } from './families'
import { LEADERS, type LineFrame, roomIn } from './lineFrame'
import { fontStack, NARROWEST_BLANKS } from './overlay'
import { retyped } from './parts'
import { partedAtDots } from './writtenOn'

function widthOf(edit: TextEdit): number {
  if (edit.pitch) return edit.pitch * [...edit.text].length
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return 0
  return textRuns(edit).reduce((sum, { text, family, part = {} }) => {
    const { scale = 1, bold = edit.bold, italic = edit.italic, spacing = 0 } = part
    context.font = `${italic ? 'italic' : 'normal'} ${bold ? 700 : 400} ${edit.size * scale}px ${fontStack(family)}`
    return sum + context.measureText(text).width + [...text].length * spacing * edit.size * scale
  }, 0)
}

/** As a line that was changed has them. */
export const typedWords = (edit: TextEdit): Word[] =>
  partedAtDots(edit.text).map(text => ({ text, w: widthOf({ ...edit, text }) }))

/** Between all letters of a line, in font sizes. */
export const spacingIn = (line: TextEdit): number => textRuns(line)[0]?.part?.spacing ?? 0

/** A text as the field of a line sets it: all in one look. */
function inField(line: TextEdit, text = line.text): TextEdit {
  const spacing = spacingIn(line)
  return { ...line, text, parts: spacing ? [{ from: 0, to: text.length, spacing }] : undefined }
}

export const widthInField = (line: TextEdit): number => widthOf(inField(line))

const WIDEST = 0.98 // of the room: printed letters are not exactly as wide as measured ones
const WIDEST_BLANKS = 0.9 // font sizes more than usual, where they were no wider before
const WIDER = 1.3 // than before
const FEWEST_DOTS = 4
const STEP = 0.96
const LEAST_SIZE = 3

/** On its baseline. */
function scaled(edit: TextEdit, size: number): TextEdit {
  return { ...edit, size, h: LINE_HEIGHT * size, y: edit.y + ASCENT * (edit.size - size) }
}

export function framed(edit: TextEdit, pageWidth: number): TextEdit {
  const { isFilled: _filled, rows: _rows, ...line } = edit
  const { frame = onPaper(edit, pageWidth) } = edit
  const whole = scaled(line, frame.size)
  if (edit.pitch) {
    const w = widthOf(whole)
    return { ...whole, x: frame.from + frame.share * (roomIn(frame) - w), w }
  }
  if (frame.isFilled) {
    const filled = fromEndToEnd(whole, frame)
    if (filled) return filled
  }
  if (frame.height) {
    const rows = inRows(whole, frame, frame.height)
    if (rows) return rows
  }
  const [width, room] = [widthOf(whole), roomIn(frame)]
  return placed(width > room ? scaled(whole, (WIDEST * room * frame.size) / width) : whole, frame)
}

const blanksIn = (text: string) => text.trim().split(/ +/).length - 1

/** How much wider than usual the blanks of an open line are, whose words stand where the page has them. */
export function widenedBlanks(line: TextEdit): number {
  const blanks = blanksIn(line.text)
  return line.isFilled && blanks ? (line.w - widthOf(inField(line))) / blanks : 0
}

/** Nothing for a text that is too short for it. */
function fromEndToEnd(typed: TextEdit, { from, to, size }: LineFrame): TextEdit | undefined {
  const room = to - from
  const line = withLeaders(typed, room)
  const blanks = blanksIn(line.text)
  const width = widthOf(line)
  // Less than a dot is missing: the letters are that little larger.
  if (line !== typed && width <= room) return { ...scaled(line, (room * size) / width), x: from, w: room }
  const { before } = typed
  const old = before ? widthOf(inField(line, before)) : room
  const widened = (room - old) / Math.max(1, blanksIn(before ?? ''))
  if (width + blanks * Math.max(WIDEST_BLANKS * size, WIDER * widened) < room) return undefined
  const narrowest = width - blanks * NARROWEST_BLANKS * size
  const fitting = narrowest > room ? scaled(line, (WIDEST * room * size) / narrowest) : line
  return { ...fitting, x: from, w: room, isFilled: blanks > 0 }
}

/** As many dots before the page number as there is room for. */
function withLeaders(line: TextEdit, room: number): TextEdit {
  const [leaders, dot] = LEADERS.exec(line.text) ?? []
  if (!leaders || !dot) return line
  const more = Math.floor((room - widthOf(line)) / widthOf(inField(line, dot)))
  const dots = dot.repeat(Math.max(FEWEST_DOTS, leaders.length + more))
  return retyped(line, line.text.replace(LEADERS, dots))
}

/** Nothing for a text that one line holds. */
function inRows(text: TextEdit, frame: LineFrame, below: number): TextEdit | undefined {
  const room = roomIn(frame)
  const { above } = frame
  const height = below + (above ?? 0)
  if (!text.text.includes('\n') && widthOf(text) <= room) return undefined
  const widths = widthsOfWords(text)
  for (let { size } = text; size > LEAST_SIZE; size *= STEP) {
    const smaller = scaled(text, size)
    const rows = brokenInto(text.text, widths, (room * text.size) / size)
    const most = Math.max(1, Math.floor(height / smaller.h))
    if (rows.length > most) continue
    const w = Math.max(...rows.map(row => widthOf({ ...smaller, text: row })))
    if (w > room) continue
    if (rows.length === 1) return undefined
    const h = rows.length * smaller.h
    const y = above === undefined ? smaller.y : text.y - above + Math.min(above, (height - h) / 2)
    return { ...placed(smaller, frame, w), y, h, rows }
  }
  return undefined
}

/** Each is measured once for all sizes: measuring takes long, and this is done at every letter that is typed. */
const widthsOfWords = (edit: TextEdit): ReadonlyMap<string, number> =>
  new Map([' ', ...edit.text.split(/[ \n]/)].map(text => [text, widthOf({ ...edit, text })]))

function brokenInto(text: string, widths: ReadonlyMap<string, number>, room: number): string[] {
  return text.split('\n').flatMap(paragraph => {
    const rows: string[] = []
    let taken = 0
    for (const word of paragraph.split(' ')) {
      const width = widths.get(word)!
      const longer = taken + widths.get(' ')! + width
      const isNext = rows.length > 0 && longer <= room
      if (isNext) rows.push(`${rows.pop()} ${word}`)
      else rows.push(word)
      taken = isNext ? longer : width
    }
    return rows
  })
}

function placed(edit: TextEdit, { from, to, at, share }: LineFrame, w = widthOf(edit)): TextEdit {
  return { ...edit, x: Math.max(from, Math.min(at - share * w, to - w)), w }
}

/** Of a text that has no frame of its own any more. */
function onPaper({ x, w, rtl, size }: TextEdit, pageWidth: number): LineFrame {
  const share = rtl ? 1 : 0
  return { from: 0, to: pageWidth, at: x + share * w, share, size, height: 1 }
}
