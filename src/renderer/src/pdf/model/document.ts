// A PDF as objects: opening it for changes, its pages in order, and writing it whole.

import { ParseSpeeds, type PDFContext, PDFDict, PDFDocument, type PDFObject, PDFRef } from '@cantoo/pdf-lib'
import { type PageBox, pageBox } from './geometry'
import type { PageLabel } from './labels'
import { uncopied } from './largeStreams'
import { arrayIn, dictIn, key, nameOf, numberIn, resolved } from './objects'
import { dropUnusedObjects } from './reachable'
import { repairSpacedNames } from './spacedNames'
import { restoreStreamEnds } from './streamEnds'

/** What a page takes from the branches above it when it has none of its own. */
export const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate']

export interface Leaf {
  ref: PDFRef
  dict: PDFDict
  label?: PageLabel // of one that comes from another file
}

/** Fails for files that cannot be rewritten: damaged ones, and encrypted ones, whose protection would be lost. */
export async function openDocument(bytes: Uint8Array): Promise<PDFDocument> {
  const doc = await PDFDocument.load(uncopied(bytes), {
    updateMetadata: false,
    parseSpeed: ParseSpeeds.Fastest,
    preserveXFA: true,
  })
  if (doc.isEncrypted || doc.context.trailerInfo.Encrypt) throw new Error('encrypted')
  if (!pagesOf(doc).length) throw new Error('no pages')
  restoreStreamEnds(doc.context)
  repairSpacedNames(doc.context)
  return doc
}

/** Whatever nothing uses any more is left out. */
export async function writeDocument(doc: PDFDocument): Promise<Uint8Array> {
  await doc.flush()
  dropUnusedObjects(doc.context)
  return doc.save({ addDefaultPage: false, updateFieldAppearances: false, objectsPerTick: 2000 })
}

/** The pages in reading order. One that the tree names twice counts twice. */
export function pagesOf(doc: PDFDocument): Leaf[] {
  const { context } = doc
  const pages: Leaf[] = []
  const above = new Set<PDFDict>()
  const visit = (value: PDFObject | undefined) => {
    const dict = resolved(context, value)
    if (!(dict instanceof PDFDict) || above.has(dict)) return
    const kids = arrayIn(context, dict, 'Kids')
    if (kids && nameOf(context, dict.get(key('Type'))) !== 'Page') {
      above.add(dict)
      for (const kid of kids.asArray()) visit(kid)
      above.delete(dict)
    } else pages.push({ ref: value instanceof PDFRef ? value : context.register(dict), dict })
  }
  visit(doc.catalog.get(key('Pages')))
  return pages
}

export function inherited(context: PDFContext, page: PDFDict, name: string): PDFObject | undefined {
  const seen = new Set<PDFDict>()
  for (
    let dict: PDFDict | undefined = page;
    dict && !seen.has(dict);
    dict = dictIn(context, dict, 'Parent')
  ) {
    const value = dict.get(key(name))
    if (value && resolved(context, value)) return value
    seen.add(dict)
  }
  return undefined
}

export function boxOf(context: PDFContext, page: PDFDict): PageBox {
  const numbers = (name: string) => {
    const array = resolved(context, inherited(context, page, name))
    return array && 'asArray' in array
      ? (array as { asArray: () => PDFObject[] }).asArray().map(item => numberIn(context, item) ?? Number.NaN)
      : undefined
  }
  return pageBox({
    media: numbers('MediaBox'),
    crop: numbers('CropBox'),
    rotate: numberIn(context, inherited(context, page, 'Rotate')),
    userUnit: numberIn(context, page.get(key('UserUnit'))),
  })
}
