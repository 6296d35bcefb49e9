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

/** Prints a page of this size in points. */
export type Print = (html: string, width: number, height: number) => Promise<Uint8Array>

export async function printedForm(
  context: PDFContext,
  box: PageBox,
  printed: Uint8Array,
): Promise<PrintedText & { links: ReadonlyMap<string, Box> }> {
  const overlay = await openDocument(printed)
  const [page] = pagesOf(overlay)
  const shown = boxOf(overlay.context, page!.dict)
  const { rect } = shown
  const form = context.obj({ Type: 'XObject', Subtype: 'Form', BBox: [...rect] }) as PDFDict
  const resources = inherited(overlay.context, page!.dict, 'Resources')
  const copied = resources && new Copier(overlay.context, context).copy(resources)
  if (copied) form.set(key('Resources'), copied)
  const ref = compressed(context, withActualTextOnly(contentText(overlay.context, page!.dict)), form)
  return {
    ref,
    place: multiply([1, 0, 0, 1, -rect[0], -rect[1]], uprightOver(box)),
    links: printedLinks(overlay.context, page!.dict, shown),
  }
}

/** Answers the fields that show it. */
export async function writeValue(
  doc: PDFDocument,
  leaf: Leaf,
  edit: ValueEdit,
  print: Print,
): Promise<PDFDict[]> {
  const box = boxOf(doc.context, leaf.dict)
  const { width, height } = box
  const html = edit.text.trim() && overlayHtml([{ kind: 'text', edit }], width, height)
  const printed = html ? await printedForm(doc.context, box, await print(html, width, height)) : undefined
  return correctField(doc, leaf, edit, printed)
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
  for (const edit of asked) await writeValue(doc, leaves[edit.page]!, edit, print)
  dictIn(doc.context, doc.catalog, 'AcroForm')!.delete(key('NeedAppearances'))
}
