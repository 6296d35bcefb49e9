// Saving: pending edits become part of the file. What is old leaves the page, what is new is drawn over it.

import type { PDFDocument } from '@cantoo/pdf-lib'
import { ASCENT, CENTRE_HEIGHT, KEEP_PADDING, type TextBox } from './analysis'
import { plain, retitleBookmarks } from './bookmarks'
import { drawOver, editPageContent } from './content'
import { boxOf, type Leaf, openDocument, pagesOf, writeDocument } from './document'
import {
  type ImageEdit,
  isAdded,
  isNewText,
  type PdfEdit,
  type StampEdit,
  type TextEdit,
  takesPicture,
} from './edits'
import { bringFonts } from './fieldFonts'
import { lowerGrounds } from './fieldGrounds'
import { asksForLooks } from './fieldLooks'
import type { ValueEdit } from './fieldValues'
import { fullSizeMarks } from './fullSizes'
import {
  type Box,
  boxOnly,
  grown,
  levelOf,
  type Matrix,
  multiply,
  type PageBox,
  type PdfRect,
  type Point,
  toPdfRect,
  uprightOver,
} from './geometry'
import { ERASE_PADDING } from './leavingOut'
import { isOtherSize } from './lines'
import { fromLatin1 } from './objects'
import { coverOf, type OverlayPart, overlayHtml, rowsOf } from './overlay'
import { copyOfPages, textOfPages } from './pages'
import { placeLinks } from './placedLinks'
import { type Print, placedOver, printedForms, type ValueHelp, writeValues } from './printed'
import { followProperties } from './properties'
import { followLinks, hideRepeats } from './repeats'
import type { ContentReport, NewPicture } from './rewriter'
import { nameTicks } from './ticks'
import { matrixText, pdfNameText } from './writing'

/** What saving needs done elsewhere. */
export interface SaveHelp extends ValueHelp {
  /** Where text stands on each page of a PDF. */
  readText: (bytes: Uint8Array) => Promise<TextBox[][]>
  /** The picture of an edit as the page shows it, sharp enough for paper. */
  drawPicture: (edit: ImageEdit) => Promise<string>
  /** The words on each page of a PDF. */
  readWords: (bytes: Uint8Array) => Promise<string[]>
  /** How many things of these hide what stands under them on the one page of a PDF. The last one lies on top. */
  countHiding: (bytes: Uint8Array, laid: readonly LaidOver[]) => Promise<number>
}

/** What was put on a page: words, or something opaque, which is a picture or signs as black as a bar. */
export interface LaidOver {
  box: Box
  src?: string
  isWords?: boolean
}

export interface SavedPdf {
  bytes: Uint8Array
  /** The page of every old line or picture that is only covered and may still stand in the file. */
  covered: number[]
}

interface EditedPage {
  index: number
  leaf: Leaf
  box: PageBox
  erasing: (TextEdit & { pdfRect: PdfRect })[]
  images: ImageEdit[]
  texts: TextEdit[]
  added: (TextEdit | StampEdit)[] // the last one lies on top
  values: ValueEdit[] // of form fields
  report: ContentReport
}

// Of the font size.
const SAME_LINE = 0.35
const SIGN_WIDTH = 1.2 // the widest that is written on

export async function savePdf(
  data: Uint8Array,
  edits: readonly PdfEdit[],
  help: SaveHelp,
): Promise<SavedPdf> {
  const doc = await openDocument(data)
  const { context } = doc
  const leaves = pagesOf(doc)
  const pages: EditedPage[] = []
  for (const index of new Set(edits.map(edit => edit.page))) {
    const leaf = leaves[index]
    if (!leaf) continue
    const own = edits.filter(edit => edit.page === index)
    const written = own.filter(edit => edit.kind === 'text')
    const texts = written.filter(edit => edit.field === undefined)
    const values = written.filter(edit => edit.field !== undefined) as EditedPage['values']
    const erasing = texts.filter(edit => edit.pdfRect !== null) as EditedPage['erasing']
    const images = own.filter(edit => edit.kind === 'image').filter(takesPicture)
    const box = boxOf(context, leaf.dict)
    const around = ([x, y]: Point, padding: number) => grown(toPdfRect(box, { x, y, w: 0, h: 0 }), padding)
    const places = erasing.map(({ pdfRect, outliers = [], ground = [] }) => {
      const besides = ground.map(([x, y, ...own]) => ({ rect: around([x, y], KEEP_PADDING), own }))
      const marks = outliers.map(mark => ({ rect: around(mark, ERASE_PADDING), besides }))
      return { line: { rect: grown(pdfRect, ERASE_PADDING), besides }, marks }
    })
    const lines = places.map(({ line }) => line)
    const outliers = places.flatMap(({ marks }) => marks)
    // What a scan was read as goes with the words that a new text hides.
    const hidden = texts.flatMap(edit =>
      edit.cover || !edit.ink
        ? []
        : [{ rect: grown(toPdfRect(box, edit.ink), ERASE_PADDING), isAnyWay: true }],
    )
    const replacements = await Promise.all(images.map(edit => replacementFor(doc, box, edit)))
    const report = editPageContent(doc, leaf, {
      eraseText: [...lines, ...outliers, ...hidden],
      level: levelOf(box),
      marks: erasing.flatMap(edit => edit.marks ?? []).map(mark => toPdfRect(box, mark)),
      images: images.map(({ pdfRect, pdfTarget, src, deleted }, i) => ({
        rect: pdfRect,
        target: deleted || (src && !replacements[i]) ? null : pdfTarget,
        instead: replacements[i],
      })),
    })
    const added = own.filter(isAdded)
    // Those that the page's own content draws, under what stands on them, are done.
    const isDrawn = (_edit: ImageEdit, i: number) => !!replacements[i] && report.imagesHandled[i]
    const rest = {
      images: images.filter((edit, i) => !isDrawn(edit, i)),
      report: { ...report, imagesHandled: report.imagesHandled.filter((_is, i) => !isDrawn(images[i]!, i)) },
    }
    pages.push({ index, leaf, box, erasing, texts, added, values, ...rest })
  }

  const changed = pages.flatMap(({ leaf, erasing }) =>
    erasing.flatMap(({ pdfRect, before, text }) =>
      before === undefined || before === text ? [] : [{ page: leaf, rect: pdfRect, before, after: text }],
    ),
  )
  retitleBookmarks(doc, changed)
  followLinks(doc, changed)
  hideRepeats(doc, changed)
  await followProperties(doc, changed, searchOf(doc, edits, leaves.length, help))

  nameTicks(doc)
  bringFonts(doc)
  await writeValues(
    doc,
    leaves,
    pages.flatMap(({ values }) => values),
    help,
  )

  const covered: number[] = []
  const left = await textLeft(doc, pages, help)
  for (const page of pages) {
    const parts = await partsOf(page, left.get(page.index), help)
    for (const part of parts) if (part.kind === 'cover') covered.push(page.index)
    covered.push(...new Array<number>(await countLaidOver(doc, page, help)).fill(page.index))
    if (!parts.length) {
      placeLinks(context, page.leaf.dict, page.box, page, new Map())
      continue
    }
    const links = await layOver(doc, page, { parts, texts: page.texts }, help.print)
    placeLinks(context, page.leaf.dict, page.box, page, links)
  }
  return { bytes: await writeDocument(doc), covered }
}

/** The picture that takes the place of an old one; nothing for one that only a browser can read. */
async function replacementFor(
  doc: PDFDocument,
  page: PageBox,
  { src, deleted, x, y, w, h }: ImageEdit,
): Promise<NewPicture | undefined> {
  const [, type, data] = (!deleted && /^data:image\/(png|jpeg);base64,(.*)$/s.exec(src ?? '')) || []
  if (!data) return undefined
  try {
    const bytes = fromLatin1(atob(data))
    const picture = await (type === 'png' ? doc.embedPng(bytes) : doc.embedJpg(bytes))
    await picture.embed()
    const scale = Math.min(w / picture.width, h / picture.height)
    const [width, height] = [picture.width * scale, picture.height * scale]
    const [left, top] = [x + (w - width) / 2, y + (h - height) / 2]
    const upright: Matrix = [width, 0, 0, height, left, page.height - top - height]
    return { source: picture.ref, matrix: multiply(upright, uprightOver(page)) }
  } catch (error) {
    console.warn('[pdf] a new picture lies over the page:', error)
    return undefined
  }
}

/** Answers where the links of the parts were printed. */
async function layOver(
  doc: PDFDocument,
  { leaf, box }: EditedPage,
  { parts, texts }: { parts: readonly OverlayPart[]; texts: readonly TextEdit[] },
  print: Print,
): Promise<ReadonlyMap<string, Box>> {
  const { context } = doc
  const { width, height } = box
  lowerGrounds(
    context,
    leaf,
    parts.map(part => toPdfRect(box, 'edit' in part ? part.edit : part.box)),
    asksForLooks(doc),
  )
  const [form] = await printedForms(context, await print(overlayHtml([parts], width, height), width, height))
  const { ref, place, links } = placedOver(form!, box)
  drawOver(context, leaf.dict, resources => {
    const name = resources.add('XObject', 'QV', 'O', ref)
    const overlay = `q ${matrixText(place)} cm ${pdfNameText(name)} Do Q`
    return [overlay, ...fullSizeMarks(box, texts)].join('\n')
  })
  return links
}

/** Reads the rewritten pages once more: whatever of an old line is still there has to be covered. */
async function textLeft(
  doc: Awaited<ReturnType<typeof openDocument>>,
  pages: readonly EditedPage[],
  { readText }: SaveHelp,
): Promise<Map<number, TextBox[] | null>> {
  const read = pages.filter(page => page.report.textRemoved.some(count => count > 0)).map(page => page.index)
  if (!read.length) return new Map()
  try {
    const texts = await readText(await textOfPages(doc, read))
    return new Map(read.map((index, i) => [index, texts[i] ?? null]))
  } catch (error) {
    console.warn('[pdf] what is left of old text cannot be told:', error)
    return new Map(read.map(index => [index, null]))
  }
}

function isLeft({ cover, size, ground = [] }: TextEdit, texts: readonly TextBox[] | null | undefined) {
  if (!texts || !cover) return true
  /** Whether the text has signs that stay all along there. */
  const isGround = (text: TextBox, from: number, to: number) => {
    const level = text.baseline - CENTRE_HEIGHT * text.size
    const middles = ground.filter(([, y]) => Math.abs(y - level) < 1).map(([x]) => x)
    const reach = (SIGN_WIDTH * text.size) / 2
    const ends = [from - reach, ...middles.filter(x => x > from - reach && x < to + reach), to + reach]
    return ends.sort((a, b) => a - b).every((x, i) => !i || x - ends[i - 1]! <= 2 * reach)
  }
  return texts.some(text => {
    const isSameLine = Math.abs(text.baseline - (cover.y + ASCENT * size)) < SAME_LINE * size
    const [from, to] = [Math.max(text.x, cover.x), Math.min(text.x + text.w, cover.x + cover.w)]
    const isThere = isSameLine && to - from > Math.min(text.w, size) / 4 && !isOtherSize(text.size, size)
    return isThere && !text.isTurned && !isGround(text, from, to)
  })
}

const SEARCHED = 20 // pages at a time

/** Whether words stand on a page, with all changes: in what was typed, or in what the file has left. */
function searchOf(doc: PDFDocument, edits: readonly PdfEdit[], count: number, { readWords }: SaveHelp) {
  const read = [edits.map(edit => (edit.kind === 'text' ? edit.text : '')).join('\n')]
  let next = 0
  return async (words: RegExp): Promise<boolean> => {
    const isIn = (text: string) => text.search(words) >= 0
    if (read.some(isIn)) return true
    while (next < count) {
      const pages = Array.from({ length: Math.min(SEARCHED, count - next) }, (_none, i) => next + i)
      next += pages.length
      try {
        read.push(...(await readWords(await textOfPages(doc, pages))).map(plain))
      } catch (error) {
        console.warn('[pdf] the words of the pages cannot be told:', error)
        return true
      }
      if (read.some(isIn)) return true
    }
    return false
  }
}

const BAR = /[\u2580-\u259f■▬▮]{2}/u

/** Whoever lays a black picture or black signs over words may believe that they are gone. */
async function countLaidOver(
  doc: PDFDocument,
  { index, images, erasing, added }: EditedPage,
  help: SaveHelp,
): Promise<number> {
  const isBar = (edit: TextEdit) => isNewText(edit) && BAR.test(edit.text) && !coverOf(edit)
  const laid = [...images, ...erasing, ...added].flatMap((edit): LaidOver | [] => {
    const box = boxOnly(edit)
    if (edit.kind === 'text') return edit.text.trim() ? { box, isWords: !isBar(edit) } : []
    const isPicture = edit.kind === 'stamp' ? edit.what === 'picture' : !edit.deleted
    return isPicture && edit.src ? { box, src: edit.src } : []
  })
  if (laid.every(({ isWords }) => isWords)) return 0
  try {
    return await help.countHiding(await copyOfPages(doc, [index]), laid)
  } catch (error) {
    console.warn('[pdf] what is under a picture cannot be told:', error)
    return 0
  }
}

/** Later parts paint over earlier ones. */
async function partsOf(
  { erasing, images, added, report }: EditedPage,
  left: TextBox[] | null | undefined,
  help: SaveHelp,
): Promise<OverlayPart[]> {
  const parts: OverlayPart[] = []
  for (const [i, edit] of erasing.entries()) {
    const isGone = report.textRemoved[i] && !report.invisible[i] && !isLeft(edit, left)
    const cover = coverOf(edit)
    if (!isGone && cover) parts.push({ kind: 'cover', ...cover })
  }
  for (const [i, edit] of images.entries()) {
    const isFound = report.imagesHandled[i]
    const cover = coverOf(edit)
    if (!isFound && cover) parts.push({ kind: 'cover', ...cover })
    const src = edit.deleted ? null : (edit.src ?? (isFound ? null : await help.drawPicture(edit)))
    if (src) parts.push({ kind: 'picture', box: edit, src })
  }
  for (const edit of [...erasing, ...added]) {
    if (edit.kind === 'stamp') parts.push({ kind: 'picture', box: edit, src: edit.src })
    else if (edit.text.trim()) {
      const cover = edit.cover ? null : coverOf(edit)
      if (cover) parts.push({ kind: 'cover', ...cover })
      for (const row of rowsOf(edit)) parts.push({ kind: 'text', edit: row })
    }
  }
  return parts
}
