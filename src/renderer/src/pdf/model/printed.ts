// What the host printed becomes part of a page, or of a field of its form.

import type { PDFContext, PDFDict, PDFDocument } from '@cantoo/pdf-lib'
import { withActualTextOnly } from './actualText'
import { contentText } from './content'
import { Copier } from './copying'
import { boxOf, inherited, type Leaf, openDocument, pagesOf } from './document'
import { askedValues, type ValueEdit } from './fieldLooks'
import { correctField, type PrintedText } from './fieldValues'
import { type Box, multiply, type PageBox, uprightOver } from './geometry'
import { dictIn, key } from './objects'
import { overlayHtml } from './overlay'
import { printedLinks } from './placedLinks'
import { compressed } from './rewriter'

/** Prints pages of this size in points. */
export type Print = (html: string, width: number, height: number) => Promise<Uint8Array>

interface PrintedForm extends PrintedText {
  links: ReadonlyMap<string, Box>
}

/** One for each printed page, to be drawn over the page with this box. */
export async function printedForms(
  context: PDFContext,
  box: PageBox,
  printed: Uint8Array,
): Promise<PrintedForm[]> {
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
      place: multiply([1, 0, 0, 1, -rect[0], -rect[1]], uprightOver(box)),
      links: printedLinks(overlay.context, page, shown),
    }
  })
}

/** Answers the fields that show them. */
export async function writeValues(
  doc: PDFDocument,
  leaf: Leaf,
  edits: readonly ValueEdit[],
  print: Print,
): Promise<PDFDict[]> {
  const box = boxOf(doc.context, leaf.dict)
  const { width, height } = box
  const seen = edits.filter(({ text }) => text.trim())
  const pages = seen.map(edit => [{ kind: edit.hasLines ? 'paragraphs' : 'text', edit } as const])
  const printed = seen.length
    ? await printedForms(doc.context, box, await print(overlayHtml(pages, width, height), width, height))
    : []
  if (printed.length < seen.length) throw new Error('a value was not printed')
  return edits.flatMap(edit => correctField(doc, leaf, edit, printed[seen.indexOf(edit)]))
}

/** A form that asks its readers to draw the values asks no more, where all but those that are `done` can be drawn here. */
export async function drawAskedValues(
  doc: PDFDocument,
  leaves: readonly Leaf[],
  done: ReadonlySet<PDFDict>,
  print: Print,
): Promise<void> {
  const asked = askedValues(doc, leaves, done)
  if (!asked) return
  for (const [page, leaf] of leaves.entries()) {
    const edits = asked.filter(edit => edit.page === page)
    if (edits.length) await writeValues(doc, leaf, edits, print)
  }
  dictIn(doc.context, doc.catalog, 'AcroForm')!.delete(key('NeedAppearances'))
}
