// What the host printed becomes part of a page, or of a field of its form.

import type { PDFContext, PDFDict, PDFDocument } from '@cantoo/pdf-lib'
import { withActualTextOnly } from './actualText'
import { RTL_LETTER } from './arabic'
import { contentText } from './content'
import { Copier } from './copying'
import { boxOf, inherited, type Leaf, openDocument, pagesOf } from './document'
import type { TextEdit } from './edits'
import { askedPlaces, asksForLooks, isLeftOut, textsIn } from './fieldLooks'
import { drawValue, type PrintedText } from './fieldStreams'
import { correctValues, type FieldPlace, placesOf, type ValueEdit } from './fieldValues'
import { type Box, multiply, type PageBox, uprightOver } from './geometry'
import { wayOf } from './newText'
import { dictIn, key } from './objects'
import { type OverlayPart, overlayHtml, rowsOf, TRANSPARENT } from './overlay'
import { printedLinks } from './placedLinks'
import { compressed } from './rewriter'

/** Prints pages of this size in points. */
export type Print = (html: string, width: number, height: number) => Promise<Uint8Array>

interface PrintedForm extends PrintedText {
  links: ReadonlyMap<string, Box>
}

/** One for each printed page, placed with its lower left corner where the axes begin. */
export async function printedForms(context: PDFContext, printed: Uint8Array): Promise<PrintedForm[]> {
  const overlay = await openDocument(printed)
  const copier = new Copier(overlay.context, context)
  return pagesOf(overlay).map(({ dict: page }) => {
    const shown = boxOf(overlay.context, page)
    const { rect } = shown
    const form = context.obj({ Type: 'XObject', Subtype: 'Form', BBox: [...rect] }) as PDFDict
    const resources = inherited(overlay.context, page, 'Resources')
    const copied = resources && copier.copy(resources)
    if (copied) form.set(key('Resources'), copied)
    return {
      ref: compressed(context, withActualTextOnly(contentText(overlay.context, page)), form),
      place: [1, 0, 0, 1, -rect[0], -rect[1]],
      links: printedLinks(overlay.context, page, shown),
    }
  })
}

/** As it is drawn over the page with this box. */
export const placedOver = <Form extends PrintedText>(form: Form, box: PageBox): Form => ({
  ...form,
  place: multiply(form.place, uprightOver(box)),
})

/** What drawing values needs done elsewhere. */
export interface ValueHelp {
  print: Print
  /** Each text in as many lines as it takes, and as large as these have room: only a browser can measure letters. */
  setInFrames: (texts: readonly TextEdit[]) => Promise<TextEdit[]>
}

/** The lines of values as they were corrected: wherever such a value shows, it is drawn anew. */
export async function writeValues(
  doc: PDFDocument,
  leaves: readonly Leaf[],
  edits: readonly ValueEdit[],
  help: ValueHelp,
): Promise<void> {
  if (!edits.length) return
  const { context } = doc
  const places = placesOf(context, leaves)
  const corrected = correctValues(doc, places, edits)
  const isMissed = asksForLooks(doc) && [...corrected.keys()].some(({ field }) => isLeftOut(context, field))
  if (isMissed && (await drawAskedValues(doc, places, help, corrected))) return
  await drawValues(doc, corrected, help)
}

/**
 * A form that asks its readers to draw its values asks no more, where they can be drawn here. Answers whether they can.
 * `sizes`: in which those that were corrected have been seen.
 */
export async function drawAskedValues(
  doc: PDFDocument,
  places: readonly FieldPlace[],
  help: ValueHelp,
  sizes: ReadonlyMap<FieldPlace, number> = new Map(),
): Promise<boolean> {
  const asked = askedPlaces(doc.context, places, sizes)
  if (!asked) return false
  await drawValues(doc, new Map(asked.map(place => [place, sizes.get(place)])), help)
  dictIn(doc.context, doc.catalog, 'AcroForm')!.delete(key('NeedAppearances'))
  return true
}

/** Each by itself, so that a look holds no other value. */
async function drawValues(
  doc: PDFDocument,
  places: ReadonlyMap<FieldPlace, number | undefined>,
  { print, setInFrames }: ValueHelp,
): Promise<void> {
  const { context, catalog } = doc
  const look = {
    shared: dictIn(context, dictIn(context, catalog, 'AcroForm'), 'DR'),
    isAsked: asksForLooks(doc),
  }
  const values = [...places].map(([place, size]) => {
    const box = boxOf(context, place.leaf.dict)
    return { place, box, texts: textsIn(doc, place, size) }
  })
  const framed = await setInFrames(values.flatMap(({ texts }) => texts))
  const written = new Map<string, { place: FieldPlace; box: PageBox; texts: TextEdit[] }[]>()
  for (const { texts, ...value } of values) {
    const { width, height } = value.box
    const paper = `${width} ${height}`
    const own = framed.splice(0, texts.length)
    if (own.length) written.set(paper, [...(written.get(paper) ?? []), { ...value, texts: own }])
    else drawValue(context, value.place.field, undefined, look)
  }
  for (const values of written.values()) {
    const { width, height } = values[0]!.box
    const pages = values.map(({ texts }) => partsOfValue(texts))
    const printed = await printedForms(context, await print(overlayHtml(pages, width, height), width, height))
    if (printed.length < values.length) throw new Error('a value was not printed')
    for (const [i, { place, box }] of values.entries())
      drawValue(context, place.field, placedOver(printed[i]!, box), look)
  }
}

const FIRST_LETTER = /\p{L}/u

/** Each line in its own direction, what is chosen in a list on its colour. */
function partsOfValue(texts: readonly TextEdit[]): OverlayPart[] {
  const chosen = texts.filter(({ bg }) => bg !== TRANSPARENT)
  const colors = chosen.map(({ frame, y, h, bg }) => {
    const { from, to } = frame!
    return { kind: 'cover', box: { x: from, y, w: to - from, h }, background: bg } as const
  })
  const lines = texts.flatMap(rowsOf).map(edit => {
    const rtl = wayOf(edit.text) ?? RTL_LETTER.test(FIRST_LETTER.exec(edit.text)?.[0] ?? '')
    return { kind: 'text', edit: { ...edit, rtl } } as const
  })
  return [...colors, ...lines]
}
