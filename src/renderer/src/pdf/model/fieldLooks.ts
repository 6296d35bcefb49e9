// How a value stands in each place of its field: the same everywhere, but for the room and the letters that a place has.
// Some forms ask whoever reads them to draw all values anew, and leave it to them how.

import type { PDFArray, PDFContext, PDFDict, PDFDocument } from '@cantoo/pdf-lib'
import { describeFont, LINE_HEIGHT } from './analysis'
import { choicesOf, takes } from './choices'
import { boxOf, inherited } from './document'
import type { TextEdit } from './edits'
import { textOfButton } from './fieldButtons'
import { isFormatted, looksLike } from './fieldFormats'
import { type FieldPlace, rectOf, shownValue } from './fieldValues'
import { type Box, toShownBox } from './geometry'
import { grownInFrame, newTextIn } from './newText'
import { dictIn, key, nameOf, numberIn, resolved, textOf } from './objects'

const RARE_LETTERS = /[^\0-\xff]/ // not every reader has them for a form that it draws

// Flags of fields.
const HAS_LINES = 1 << 12
const IS_PASSWORD = 1 << 13
const HAS_LETTER_BOXES = 1 << 24
const COMBO = 1 << 17
const USUAL_SIZE = 12 // where the field leaves it to its readers
const CENTRED = 1
const BORDER = 1 // above the first line of an open list
const CHOSEN = 'rgb(153,193,218)' // a line of such a list
const COLOR = /((?:[\d.]+\s+)+)(?:g|rg|k)(?=\s|$)/
const FONT_AND_SIZE = /\/(\S+)\s+([\d.]+)\s+Tf/

export const asksForLooks = ({ context, catalog }: PDFDocument): boolean =>
  String(resolved(context, dictIn(context, catalog, 'AcroForm')?.get(key('NeedAppearances')))) === 'true'

/** Whether a reader that draws the field itself may show nothing of its value. */
export function isLeftOut(context: PDFContext, field: PDFDict): boolean {
  const text = shownValue(context, field)
  return !!text && (RARE_LETTERS.test(text) || !takes(context, field, text))
}

/**
 * The places whose looks the form leaves to its readers; nothing where only they can draw one. `corrected` are those with a
 * value that was typed as it is to stand there.
 */
export function askedPlaces(
  context: PDFContext,
  places: readonly FieldPlace[],
  corrected: Pick<ReadonlyMap<FieldPlace, unknown>, 'has'> = new Map(),
): FieldPlace[] | undefined {
  const asked: FieldPlace[] = []
  for (const place of places) {
    const { field } = place
    const type = nameOf(context, inherited(context, field, 'FT'))
    if (type === 'Sig') continue
    if (type === 'Btn') {
      if (field.has(key('AP'))) continue
      if (!textOfButton(context, field)) return undefined
      asked.push(place)
      continue
    }
    const value = shownValue(context, field)
    if (value === undefined && !isOpenList(context, field)) return undefined
    if (value && isFormatted(context, field) && !corrected.has(place)) {
      if (!looksLike(context, field, value)) return undefined
      continue
    }
    asked.push(place)
  }
  return asked
}

/** The value as its field has it there. `seenSize` is for fields that leave the size of their letters to their readers. */
export function textsIn(
  { context, catalog }: PDFDocument,
  { page, leaf, field }: FieldPlace,
  seenSize = USUAL_SIZE,
): TextEdit[] {
  const place = toShownBox(boxOf(context, leaf.dict), rectOf(context, field))
  const style = styleOf(context, field, dictIn(context, catalog, 'AcroForm'))
  const isButton = nameOf(context, inherited(context, field, 'FT')) === 'Btn'
  const button = isButton ? textOfButton(context, field) : undefined
  const size = style.size || (button?.state ? place.h : seenSize)
  if (isOpenList(context, field)) return optionsIn(context, field, { page, place, style: { ...style, size } })
  const value = button?.text ?? shownValue(context, field) ?? ''
  if (!value.trim()) return []
  const flags = nameOf(context, inherited(context, field, 'FT')) === 'Tx' ? flagsOf(context, field) : 0
  const hasLines = !!(flags & HAS_LINES)
  const text = value.replace(/\r\n?|\n/g, hasLines ? '\n' : ' ')
  const letters =
    (flags & HAS_LETTER_BOXES && numberIn(context, inherited(context, field, 'MaxLen'))) || undefined
  const empty = newTextIn(page, { ...place, letters }, size)
  const typed = grownInFrame(empty, flags & IS_PASSWORD ? '*'.repeat(text.length) : text, false)
  const { from, to, height } = empty.frame!
  const side = button ? CENTRED : (numberIn(context, inherited(context, field, 'Q')) ?? 0)
  const share = (!side && letters && typed.frame?.share) || side / 2
  const frame = { ...empty.frame!, share, at: from + share * (to - from) }
  const line = { ...typed, ...style, size: empty.size }
  // Lines in a size of their own go on below what is seen.
  if (hasLines) return [{ ...line, frame: { ...frame, height: style.size ? Infinity : height } }]
  const y = place.y + (place.h - empty.h) / 2
  return [{ ...line, y, frame: { ...frame, height: undefined, above: undefined } }]
}

interface ListPlace {
  page: number
  place: Box
  style: ReturnType<typeof styleOf>
}

/** From the first one that is seen. */
function optionsIn(context: PDFContext, field: PDFDict, { page, place, style }: ListPlace): TextEdit[] {
  const first = numberIn(context, inherited(context, field, 'TI')) ?? 0
  const value = resolved(context, inherited(context, field, 'V'))
  const chosen = value && 'asArray' in value ? (value as PDFArray).asArray() : [value]
  const held = chosen.map(one => textOf(context, one))
  const h = style.size * LINE_HEIGHT
  return (choicesOf(context, field) ?? [])
    .slice(first, first + Math.ceil(place.h / h))
    .map(([value, text], i) => {
      const row = newTextIn(page, { ...place, y: place.y + BORDER + i * h, h }, style.size)
      const bg = held.includes(value) ? CHOSEN : row.bg
      return { ...grownInFrame(row, text, false), ...style, frame: { ...row.frame!, height: undefined }, bg }
    })
}

const flagsOf = (context: PDFContext, field: PDFDict) =>
  numberIn(context, inherited(context, field, 'Ff')) ?? 0

const isOpenList = (context: PDFContext, field: PDFDict) =>
  nameOf(context, inherited(context, field, 'FT')) === 'Ch' && !(flagsOf(context, field) & COMBO)

function styleOf(context: PDFContext, field: PDFDict, form: PDFDict | undefined) {
  const given = textOf(context, inherited(context, field, 'DA') ?? form?.get(key('DA'))) ?? ''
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
