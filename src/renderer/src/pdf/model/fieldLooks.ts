// Forms that ask whoever reads them to draw all values anew. Some readers have no letters for that, and a name in Arabic
// is gone there. Once such a value was written, the others are drawn as well, and the form asks no more.

import type { PDFContext, PDFDict, PDFDocument } from '@cantoo/pdf-lib'
import { describeFont, LINE_HEIGHT } from './analysis'
import { boxOf, inherited, type Leaf } from './document'
import type { TextEdit } from './edits'
import { lookOf } from './fieldGrounds'
import { boundsUnder, IDENTITY, type PdfRect, toShownBox } from './geometry'
import { grownInFrame, MARGIN, newTextIn } from './newText'
import {
  arrayIn,
  asDict,
  decodeStream,
  dictIn,
  key,
  nameOf,
  numberIn,
  numbersIn,
  resolved,
  textOf,
  toLatin1,
} from './objects'

export type ValueEdit = TextEdit & {
  pdfRect: PdfRect
  hasLines?: boolean // it goes on in as many as its field takes
}

/** Not every reader has them for a form that it draws. */
export const RARE_LETTERS = /[^\0-\xff]/

// Flags of text fields.
const HAS_LINES = 1 << 12
const HAS_LETTER_BOXES = 1 << 24
const NOT_PLAIN = (1 << 13) | (1 << 25) // a password, formatted text
const COMBO = 1 << 17
const LETTER_WIDTH = 0.55 // of the font size
const SHOWS_TEXT = /(?<=[\s)>\]])(?:T[jJ]|['"])(?=\s|$)/
const USUAL_SIZE = 12 // where the field leaves it to its readers
const LEAST_SIZE = 4
const COLOR = /((?:[\d.]+\s+)+)(?:g|rg|k)(?=\s|$)/
const FONT_AND_SIZE = /\/(\S+)\s+([\d.]+)\s+Tf/

/**
 * All values but those of the fields that are `done`. Nothing where the form does not ask, and where a field would look
 * otherwise than its readers draw it: the form goes on asking then.
 */
export function askedValues(
  doc: PDFDocument,
  leaves: readonly Leaf[],
  done: ReadonlySet<PDFDict>,
): ValueEdit[] | undefined {
  const { context, catalog } = doc
  const form = dictIn(context, catalog, 'AcroForm')
  if (!asksForLooks(doc)) return undefined
  const values: ValueEdit[] = []
  for (const [page, { dict }] of leaves.entries())
    for (const entry of arrayIn(context, dict, 'Annots')?.asArray() ?? []) {
      const field = asDict(context, entry)
      if (!field || done.has(field) || nameOf(context, field.get(key('Subtype'))) !== 'Widget') continue
      const text = textIn(context, field)
      if (text === undefined) return undefined
      if (text) values.push(drawnValue(context, { page, dict, field, form: form!, text }))
    }
  return values
}

interface Filled {
  page: number
  dict: PDFDict // of the page
  field: PDFDict
  form: PDFDict
  text: string
}

/** As the form's readers draw it. */
function drawnValue(context: PDFContext, { page, dict, field, form, text }: Filled): ValueEdit {
  const entry = (name: string) => inherited(context, field, name)
  const pdfRect = boundsUnder(IDENTITY, numbersIn(context, field, 'Rect') as unknown as PdfRect)
  const place = toShownBox(boxOf(context, dict), pdfRect)
  const flags = nameOf(context, entry('FT')) === 'Tx' ? flagsOf(context, field) : 0
  const boxes = flags & HAS_LETTER_BOXES ? numberIn(context, entry('MaxLen')) : 0
  const empty = newTextIn(page, { ...place, letters: boxes || undefined })
  const typed = grownInFrame(empty, text, false)
  const side = numberIn(context, entry('Q')) ?? 0
  const share = (!side && empty.pitch && typed.frame?.share) || side / 2
  const style = styleOf(context, field, form)
  const value = { ...typed, ...style, frame: { ...empty.frame!, share }, field: text, pdfRect }
  if (flags & HAS_LINES) {
    const h = place.h - 2 * MARGIN
    const size = style.size || sizeOfLines(text, empty.w, h)
    return { ...value, hasLines: true, size, y: place.y + MARGIN, h }
  }
  const size = Math.min(empty.size, style.size || empty.w / (LETTER_WIDTH * text.length))
  return { ...value, size, y: empty.y + (empty.h * (1 - size / empty.size)) / 2 }
}

export const asksForLooks = ({ context, catalog }: PDFDocument): boolean =>
  String(resolved(context, dictIn(context, catalog, 'AcroForm')?.get(key('NeedAppearances')))) === 'true'

const flagsOf = (context: PDFContext, field: PDFDict) =>
  numberIn(context, inherited(context, field, 'Ff')) ?? 0

/** The usual one, or the largest at which all lines have room. */
function sizeOfLines(text: string, w: number, h: number): number {
  const linesAt = (size: number) =>
    text
      .split(/\r\n?|\n/)
      .reduce((sum, line) => sum + Math.max(1, Math.ceil((line.length * LETTER_WIDTH * size) / w)), 0)
  let size = USUAL_SIZE
  while (size > LEAST_SIZE && linesAt(size) * size * LINE_HEIGHT > h) size--
  return size
}

/** Empty for a field whose look may stay; nothing for a value that is no plain text. */
function textIn(context: PDFContext, field: PDFDict): string | undefined {
  const entry = (name: string) => inherited(context, field, name)
  const type = nameOf(context, entry('FT'))
  if (type === 'Sig') return ''
  if (!field.has(key('AP'))) return undefined // its border is drawn by its readers, too
  if (type === 'Btn') return ''
  const flags = flagsOf(context, field)
  const isList = type === 'Ch' && !(flags & COMBO)
  const value = resolved(context, entry('V'))
  const text = value ? textOf(context, value) : ''
  if (!text) {
    const look = isList ? undefined : lookOf(context, field)
    const isShown = look && SHOWS_TEXT.test(toLatin1(decodeStream(look.stream)))
    return text === undefined || isShown ? undefined : ''
  }
  const isFormatted = asDict(context, entry('AA'))?.has(key('F'))
  return isList || isFormatted || (type === 'Tx' && flags & NOT_PLAIN) ? undefined : text
}

function styleOf(context: PDFContext, field: PDFDict, form: PDFDict) {
  const given = textOf(context, inherited(context, field, 'DA') ?? form.get(key('DA'))) ?? ''
  const [whole = '', font = '', size = '0'] = FONT_AND_SIZE.exec(given) ?? []
  const color = colorOf(COLOR.exec(given.replace(whole, ' '))?.[1] ?? '0')
  const fonts = [field, form].map(dict => dictIn(context, dictIn(context, dict, 'DR'), 'Font'))
  const known = fonts.map(list => dictIn(context, list, font)).find(Boolean)
  const name = nameOf(context, known?.get(key('BaseFont'))) ?? 'Helvetica'
  return { ...describeFont({ name }), size: Number(size), color }
}

/** Of one number for grey, three for red to blue, or four for inks. */
function colorOf(numbers: string): string {
  const [first = 0, second = first, third = first, black] = numbers.trim().split(/\s+/).map(Number)
  const parts = [first, second, third]
  const light = black === undefined ? parts : parts.map(ink => (1 - ink) * (1 - black))
  return `rgb(${light.map(part => Math.round(255 * part)).join()})`
}
