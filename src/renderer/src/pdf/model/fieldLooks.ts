// Forms that ask whoever reads them to draw all values anew. Some readers have no letters for that, and a name in Arabic
// is gone there. Once such a value was written, the others are drawn as well, and the form asks no more.

import type { PDFContext, PDFDict, PDFDocument } from '@cantoo/pdf-lib'
import { describeFont } from './analysis'
import { boxOf, inherited, type Leaf } from './document'
import type { TextEdit } from './edits'
import { lookOf } from './fieldGrounds'
import { boundsUnder, IDENTITY, type PdfRect, toShownBox } from './geometry'
import { grownInFrame, newTextIn } from './newText'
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

export type ValueEdit = TextEdit & { pdfRect: PdfRect }

/** Not every reader has them for a form that it draws. */
export const RARE_LETTERS = /[^\0-\xff]/

/** Of text fields: several lines, a password, a box for each letter, formatted text. */
const NO_LINE = (1 << 12) | (1 << 13) | (1 << 24) | (1 << 25)
const COMBO = 1 << 17
const MOST = 20 // are printed, one by one
const LETTER_WIDTH = 0.55 // of the font size
const SHOWS_TEXT = /(?<=[\s)>\]])(?:T[jJ]|['"])(?=\s|$)/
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
      const text = lineIn(context, field)
      const style = text ? styleOf(context, field, form!) : undefined
      if (text === undefined || (text && !style) || values.length > MOST) return undefined
      if (!style) continue
      const pdfRect = boundsUnder(IDENTITY, numbersIn(context, field, 'Rect') as unknown as PdfRect)
      const empty = newTextIn(page, toShownBox(boxOf(context, dict), pdfRect))
      const size = Math.min(empty.size, style.size || empty.w / (LETTER_WIDTH * text.length))
      const share = (numberIn(context, inherited(context, field, 'Q')) ?? 0) / 2
      values.push({
        ...grownInFrame(empty, text, false),
        ...style,
        size,
        y: empty.y + (empty.h * (1 - size / empty.size)) / 2,
        frame: { ...empty.frame!, share },
        field: text,
        pdfRect,
      })
    }
  return values
}

export const asksForLooks = ({ context, catalog }: PDFDocument): boolean =>
  String(resolved(context, dictIn(context, catalog, 'AcroForm')?.get(key('NeedAppearances')))) === 'true'

export const hasRareLetters = (context: PDFContext, field: PDFDict): boolean =>
  RARE_LETTERS.test(textOf(context, inherited(context, field, 'V')) ?? '')

/** Empty for a field whose look may stay; nothing for a value that is no plain line. */
function lineIn(context: PDFContext, field: PDFDict): string | undefined {
  const entry = (name: string) => inherited(context, field, name)
  const type = nameOf(context, entry('FT'))
  if (type === 'Sig') return ''
  if (!field.has(key('AP'))) return undefined // its border is drawn by its readers, too
  if (type === 'Btn') return ''
  const flags = numberIn(context, entry('Ff')) ?? 0
  const isList = type === 'Ch' && !(flags & COMBO)
  const value = resolved(context, entry('V'))
  const text = value ? textOf(context, value) : ''
  if (!text) {
    const look = isList ? undefined : lookOf(context, field)
    const isShown = look && SHOWS_TEXT.test(toLatin1(decodeStream(look.stream)))
    return text === undefined || isShown ? undefined : ''
  }
  const isFormatted = asDict(context, entry('AA'))?.has(key('F'))
  return isList || isFormatted || (type === 'Tx' && flags & NO_LINE) ? undefined : text
}

/** Nothing for a value in colour. */
function styleOf(context: PDFContext, field: PDFDict, form: PDFDict) {
  const given = textOf(context, inherited(context, field, 'DA') ?? form.get(key('DA'))) ?? ''
  const [whole = '', font = '', size = '0'] = FONT_AND_SIZE.exec(given) ?? []
  if (/[1-9]/.test(given.replace(whole, ''))) return undefined
  const fonts = [field, form].map(dict => dictIn(context, dictIn(context, dict, 'DR'), 'Font'))
  const known = fonts.map(list => dictIn(context, list, font)).find(Boolean)
  const name = nameOf(context, known?.get(key('BaseFont'))) ?? 'Helvetica'
  return { ...describeFont({ name }), size: Number(size) }
}
