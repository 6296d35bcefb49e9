// Page tools: each takes the bytes of a PDF and answers new ones.

import { PDFArray, type PDFDict, PDFDocument, PDFRef } from '@cantoo/pdf-lib'
import { orderBookmarks } from './bookmarks'
import { copyPages } from './copying'
import { boxOf, INHERITED, inherited, type Leaf, openDocument, pagesOf, writeDocument } from './document'
import { asksForLooks } from './fieldLooks'
import { placesOf } from './fieldValues'
import { labelsOf, setLabels } from './labels'
import type { PageMap } from './moving'
import { key } from './objects'
import { drawAskedValues, type ValueHelp } from './printed'
import { cutReferences } from './removal'
import { copyOf } from './writing'

export interface PageChange {
  bytes: Uint8Array
  map: PageMap
}

export interface PictureBytes {
  bytes: Uint8Array
  png: boolean // else JPEG
}

/** One after the other, so that not all stand in memory at once. */
type Source<Item> = Iterable<Item> | AsyncIterable<Item>

const A4 = [595.28, 841.89] as const
const MARGIN = 24

/** Puts the pages into one flat list; each then needs nothing of the branches it stood under, and keeps its name. */
function setPages(doc: PDFDocument, pages: readonly Leaf[]): void {
  const { context, catalog } = doc
  const old = pagesOf(doc)
  orderBookmarks(doc, old, pages)
  const labels = new Map(labelsOf(doc, old.length).map((label, index) => [old[index]!.ref, label]))
  setLabels(
    doc,
    pages.map(({ ref, label }) => label ?? labels.get(ref)),
  )
  const given = catalog.get(key('Pages'))
  const root = given instanceof PDFRef ? given : context.nextRef()
  const kids = PDFArray.withContext(context)
  const seen = new Set<PDFRef>()
  // First what they inherit, while the old branches still stand.
  for (const { dict } of pages)
    for (const name of INHERITED) {
      const value = inherited(context, dict, name)
      if (value) dict.set(key(name), value)
    }
  for (const page of pages) {
    const ref = seen.has(page.ref) ? context.register(copyOf(page.dict)) : page.ref
    seen.add(ref)
    const dict = context.lookup(ref) as PDFDict
    dict.set(key('Type'), key('Page'))
    dict.set(key('Parent'), root)
    kids.push(ref)
  }
  context.assign(root, context.obj({ Type: 'Pages', Kids: kids, Count: pages.length }))
  catalog.set(key('Pages'), root)
}

export async function rotatePages(
  bytes: Uint8Array,
  indices: readonly number[],
  turn: number,
): Promise<Uint8Array> {
  const doc = await openDocument(bytes)
  const pages = pagesOf(doc)
  setPages(doc, pages) // a page that stands twice in the file is turned where it was asked for
  const leaves = pagesOf(doc)
  for (const index of indices) {
    const page = leaves[index]?.dict
    if (!page) continue
    const rotation = (((boxOf(doc.context, page).rotation + turn) % 360) + 360) % 360
    page.set(key('Rotate'), doc.context.obj(rotation))
  }
  return writeDocument(doc)
}

export async function deletePages(bytes: Uint8Array, indices: readonly number[]): Promise<PageChange> {
  const doc = await openDocument(bytes)
  const pages = pagesOf(doc)
  const isGone = (_page: unknown, index: number) => indices.includes(index)
  const staying = pages.filter((page, index) => !isGone(page, index))
  if (!staying.length) throw new Error('last_page')
  setPages(doc, staying)
  cutReferences(doc, pages.filter(isGone), staying)
  let next = 0
  return { bytes: await writeDocument(doc), map: pages.map((page, i) => (isGone(page, i) ? null : next++)) }
}

/** `order` names, for each new place, the page that goes there. */
export async function reorderPages(bytes: Uint8Array, order: readonly number[]): Promise<PageChange> {
  const doc = await openDocument(bytes)
  const pages = pagesOf(doc)
  const isWhole = order.length === pages.length && new Set(order).size === pages.length
  if (!isWhole || order.some(index => !pages[index])) throw new Error('bad_order')
  setPages(
    doc,
    order.map(index => pages[index]!),
  )
  return { bytes: await writeDocument(doc), map: pages.map((_page, index) => order.indexOf(index)) }
}

async function insert(doc: PDFDocument, at: number, added: readonly Leaf[]): Promise<PageChange> {
  const pages = pagesOf(doc)
  setPages(doc, [...pages.slice(0, at), ...added, ...pages.slice(at)])
  const map = pages.map((_page, index) => (index < at ? index : index + added.length))
  return { bytes: await writeDocument(doc), map }
}

export async function insertFiles(
  bytes: Uint8Array,
  at: number,
  files: Source<Uint8Array>,
  help: ValueHelp,
): Promise<PageChange & { added: number }> {
  const doc = await openDocument(bytes)
  const own = pagesOf(doc)
  const added = await addFiles(doc, files, own, help)
  return { ...(await insert(doc, at, added)), added: added.length }
}

/** Not yet among the pages of the target, which are `own`. */
async function addFiles(
  target: PDFDocument,
  files: Source<Uint8Array>,
  own: readonly Leaf[],
  help: ValueHelp,
): Promise<Leaf[]> {
  const added: Leaf[] = []
  const drawn = new Set(asksForLooks(target) ? [] : own)
  for await (const file of files) {
    const source = await openDocument(file)
    const pages = copyPages(source, target, [...pagesOf(source).keys()], { isWhole: true })
    if (!asksForLooks(source)) for (const page of pages) drawn.add(page)
    added.push(...pages)
  }
  // One form asks for all: readers would draw the others anew too, without frames, ticks and letters that they lack.
  if (drawn.size && asksForLooks(target)) {
    const asked = [...own, ...added].filter(page => !drawn.has(page))
    await drawAskedValues(target, placesOf(target.context, asked), help).catch(error =>
      console.warn('[pdf] the values of a form are left to its readers:', error),
    )
  }
  return added
}

/** The new page looks like the one before it. */
export async function insertBlankPage(bytes: Uint8Array, at: number): Promise<PageChange> {
  const doc = await openDocument(bytes)
  const { context } = doc
  const pages = pagesOf(doc)
  const { rect, rotation, unit } = boxOf(context, pages[Math.max(0, Math.min(at, pages.length) - 1)]!.dict)
  const size = [0, 0, rect[2] - rect[0], rect[3] - rect[1]]
  const dict = context.obj({ Type: 'Page', MediaBox: size, Rotate: rotation, Resources: {} }) as PDFDict
  if (unit !== 1) dict.set(key('UserUnit'), context.obj(unit))
  return insert(doc, at, [{ ref: context.register(dict), dict }])
}

/** A document of these pages alone, without changing the given one. */
export async function copyOfPages(
  source: PDFDocument,
  indices: readonly number[],
  settings?: { textOnly: boolean },
): Promise<Uint8Array> {
  const doc = await emptyDocument()
  setPages(doc, copyPages(source, doc, indices, settings))
  return writeDocument(doc)
}

/** A small one of their text. */
export const textOfPages = (source: PDFDocument, indices: readonly number[]) =>
  copyOfPages(source, indices, { textOnly: true })

const emptyDocument = () => PDFDocument.create({ updateMetadata: false })

export async function extractPages(bytes: Uint8Array, indices: readonly number[]): Promise<Uint8Array> {
  return copyOfPages(await openDocument(bytes), indices)
}

export async function mergeFiles(
  files: Source<Uint8Array>,
  help: ValueHelp,
): Promise<{ bytes: Uint8Array; added: number }> {
  const doc = await emptyDocument()
  const pages = await addFiles(doc, files, [], help)
  setPages(doc, pages)
  return { bytes: await writeDocument(doc), added: pages.length }
}

/** Each picture on a page of its own, as large as the margins allow. */
export async function picturesToPdf(pictures: Source<PictureBytes>): Promise<Uint8Array> {
  const doc = await emptyDocument()
  for await (const { bytes, png } of pictures) {
    const picture = await (png ? doc.embedPng(bytes) : doc.embedJpg(bytes))
    const [width, height] = picture.width > picture.height ? [A4[1], A4[0]] : A4
    const scale = Math.min((width - 2 * MARGIN) / picture.width, (height - 2 * MARGIN) / picture.height)
    const [w, h] = [picture.width * scale, picture.height * scale]
    doc
      .addPage([width, height])
      .drawImage(picture, { x: (width - w) / 2, y: (height - h) / 2, width: w, height: h })
  }
  return writeDocument(doc)
}
