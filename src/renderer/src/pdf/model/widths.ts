// Glyph widths: where each letter of a text command ends.

import { PDFArray, type PDFContext, type PDFDict, PDFStream } from '@cantoo/pdf-lib'
import { Encodings, Font, FontNames } from '@cantoo/pdf-lib/standard-fonts'
import { codesOf } from './codes'
import { boxAround, emOf } from './drawnFonts'
import type { PdfRect } from './geometry'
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
  toLatin1,
} from './objects'

/**
 * A letter's advance is width(code) * scale * size: 500 units at 0.001 and size 12 are 6 points.
 */
export interface FontWidths {
  bytes: 1 | 2 // of one character code
  width: (code: number) => number // in glyph units
  scale: number // from glyph units to text space at size 1
  /** The codes go by a map that is not read here, or run downward: where a glyph stands is not known. */
  unsure?: boolean
  /** The height of its letters at a size, where it brings its own. */
  em?: (size: number) => number
}

/**
 * Half a font size, for letters whose width is not to be found.
 */
const UNKNOWN = 500
export const NO_FONT: FontWidths = { bytes: 1, width: () => UNKNOWN, scale: 0.001 }
/**
 * Keeps a range with an absurd end from filling the map without limit. All 65,536 codes of two
 * bytes still fit.
 */
const MAX_RANGE = 70_000

/** The first match wins. */
const STANDARD_FONTS: readonly [RegExp, FontNames][] = [
  [/courier.*bold.*(oblique|italic)/i, FontNames.CourierBoldOblique],
  [/courier.*bold/i, FontNames.CourierBold],
  [/courier.*(oblique|italic)/i, FontNames.CourierOblique],
  [/courier/i, FontNames.Courier],
  [/(times|tiro).*bold.*italic/i, FontNames.TimesRomanBoldItalic],
  [/(times|tiro).*bold/i, FontNames.TimesRomanBold],
  [/(times|tiro).*italic/i, FontNames.TimesRomanItalic],
  [/times|tiro/i, FontNames.TimesRoman],
  [/(helvetica|arial).*bold.*(oblique|italic)/i, FontNames.HelveticaBoldOblique],
  [/(helvetica|arial).*bold/i, FontNames.HelveticaBold],
  [/(helvetica|arial).*(oblique|italic)/i, FontNames.HelveticaOblique],
  [/helvetica|arial/i, FontNames.Helvetica],
]

/**
 * Made at the first call and shared by all fonts afterwards.
 */
let winAnsi: Map<number, string> | undefined

/** From a character code to the name of its glyph. */
function winAnsiGlyphs(): ReadonlyMap<number, string> {
  winAnsi ??= new Map(
    Encodings.WinAnsi.supportedCodePoints.map(point => {
      const { code, name } = Encodings.WinAnsi.encodeUnicodeCodePoint(point)
      return [code, name]
    }),
  )
  return winAnsi
}

/**
 * Never fails for want of a font: without one, every letter counts as half a size wide. Only
 * composite fonts can have codes of two bytes.
 */
export function readFont(context: PDFContext, font: PDFDict | undefined): FontWidths {
  if (!font) return NO_FONT
  const kind = nameOf(context, font.get(key('Subtype')))
  return kind === 'Type0' ? readComposite(context, font) : readSimple(context, font, kind)
}

function readComposite(context: PDFContext, font: PDFDict): FontWidths {
  const descendant = asDict(context, arrayIn(context, font, 'DescendantFonts')?.asArray()[0])
  // The width of every glyph that the list does not name.
  const standard = numberIn(context, descendant?.get(key('DW'))) ?? 1000
  const widths = new Map<number, number>()
  const list = arrayIn(context, descendant, 'W')?.asArray() ?? []
  // Entries take two or three places, so each branch moves on by itself. [10 [500 600] 20 22 700]
  // gives 500 to 10 and 600 to 11, then 700 to 20, 21 and 22.
  for (let i = 0; i < list.length; ) {
    const from = numberIn(context, list[i]) ?? 0
    const next = resolved(context, list[i + 1])
    if (next instanceof PDFArray) {
      next.asArray().forEach((width, n) => {
        widths.set(from + n, numberIn(context, width) ?? standard)
      })
      i += 2
    } else {
      // Without a readable end, the range is its first code alone.
      const to = Math.min(numberIn(context, next) ?? from, from + MAX_RANGE - 1)
      const width = numberIn(context, list[i + 2]) ?? standard
      for (let code = from; code <= to; code++) widths.set(code, width)
      i += 3
    }
  }
  // Undefined for an encoding that is not read here. Codes are then taken as two bytes and as
  // glyph numbers themselves, and the result is marked unsure.
  const codes = codesOf(context, font.get(key('Encoding')))
  const { bytes, glyph } = codes ?? { bytes: 2, glyph: (code: number) => code }
  // Widths are listed by glyph, not by code, so the code goes through the map first.
  return { bytes, width: code => widths.get(glyph(code)) ?? standard, scale: 0.001, unsure: !codes }
}

/** Of a font whose glyphs are drawings. */
function drawnEm(context: PDFContext, font: PDFDict): FontWidths['em'] {
  const matrix = numbersIn(context, font, 'FontMatrix')
  const given = (numbersIn(context, font, 'FontBBox') ?? [0, 0, 0, 0]) as unknown as PdfRect
  const glyphs = (dictIn(context, font, 'CharProcs')?.values() ?? []).map(glyph => resolved(context, glyph))
  // The drawings are handed over as a function, so they are decoded only if boxAround asks for
  // them. The box is worked out once, for all sizes.
  const box = boxAround(given, () =>
    glyphs.filter(glyph => glyph instanceof PDFStream).map(glyph => toLatin1(decodeStream(glyph))),
  )
  return size => emOf(size, matrix, box)
}

function readSimple(context: PDFContext, font: PDFDict, kind: string | undefined): FontWidths {
  // Type3 fonts bring their own units in the matrix. `||` also turns a 0 there into 0.001, as it
  // would make all letters zero wide.
  const scale = (kind === 'Type3' && numbersIn(context, font, 'FontMatrix')?.[0]) || 0.001
  const em = kind === 'Type3' ? drawnEm(context, font) : undefined
  const widths = arrayIn(context, font, 'Widths')
  if (widths) {
    const first = numberIn(context, font.get(key('FirstChar'))) ?? 0
    const list = widths.asArray().map(width => numberIn(context, width))
    const missing = numberIn(context, dictIn(context, font, 'FontDescriptor')?.get(key('MissingWidth'))) ?? 0
    // The list begins at FirstChar: where that is 32, code 65 reads entry 33. Codes outside the
    // list, and entries that are no numbers, get MissingWidth, or 0 without one.
    return { bytes: 1, width: code => list[code - first] ?? missing, scale, em }
  }
  const name = nameOf(context, font.get(key('BaseFont'))) ?? ''
  // Patterns match anywhere in the name, so prefixes and endings do no harm: ABCDEF+Arial-BoldMT
  // finds Helvetica Bold.
  const standard = STANDARD_FONTS.find(([pattern]) => pattern.test(name))
  if (!standard) return NO_FONT
  const metrics = Font.load(standard[1])
  const glyphs = winAnsiGlyphs()
  // Codes are read as WinAnsi, whatever encoding the font names. `||` gives 500 to glyphs without
  // a width and to those with a width of 0.
  const width = (code: number) => metrics.getWidthOfGlyph(glyphs.get(code) ?? '') || UNKNOWN
  return { bytes: 1, width, scale }
}
