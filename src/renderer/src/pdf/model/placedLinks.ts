// The places that a page's links and remarks take: over their words or pictures, wherever these went.

import type { PDFContext, PDFDict } from '@cantoo/pdf-lib'
import { highest, lowest } from '../../../../common/longLists'
import { ASCENT, LINE_HEIGHT } from './analysis'
import { endOf } from './clusters'
import type { ImageEdit, TextEdit } from './edits'
import { type Box, overlap, type PageBox, type PdfRect, toPdfRect, toShownBox } from './geometry'
import { REMARKS } from './marks'
import { arrayIn, asDict, dictIn, key, numbersIn, textOf } from './objects'
import { printedLink } from './overlay'
import { annotationsOf } from './repeats'

/**
 * A link or remark counts as lying at a place only where `overlap` gives more than this.
 */
const SAME_PLACE = 0.8

const rectIn = (context: PDFContext, link: PDFDict) =>
  numbersIn(context, link, 'Rect') as unknown as PdfRect | undefined

/** Where the words of each link stand on a printed page, by its address. */
export function printedLinks(context: PDFContext, page: PDFDict, box: PageBox): Map<string, Box> {
  const places = new Map<string, Box>()
  for (const link of annotationsOf(context, page, ['Link'])) {
    const address = textOf(context, dictIn(context, link, 'A')?.get(key('URI')))
    const rect = rectIn(context, link)
    if (!address || !rect) continue
    const place = toShownBox(box, rect)
    // Only an address that ends in a slash and then digits or hyphens counts, and its last part
    // may name several links. One that ends in `/2-5` gives this place to two keys, ending in `/2`
    // and `/5`.
    const [, line, links] = /^(.*\/)([\d-]+)$/.exec(address) ?? []
    for (const name of links?.split('-') ?? []) {
      const known = places.get(line + name) ?? place
      const x = Math.min(place.x, known.x)
      // A name met again widens its place: pieces from 40 to 90 and from 90 to 130 become one from
      // 40 to 130. The y and the height are those of the last piece.
      places.set(line + name, { ...place, x, w: Math.max(endOf(place), endOf(known)) - x })
    }
  }
  return places
}

/**
 * Shown boxes count y downwards, so the baseline lies this share of the height below the top.
 */
const baselineOf = ({ y, h }: Box) => y + (ASCENT / LINE_HEIGHT) * h

/** A link without words or picture goes, and leaves no address behind. A remark stays where it was. */
export function placeLinks(
  context: PDFContext,
  page: PDFDict,
  box: PageBox,
  { erasing, images }: { erasing: readonly TextEdit[]; images: readonly ImageEdit[] },
  printed: ReadonlyMap<string, Box>,
): void {
  const gone = new Set<PDFDict>()
  const leave = (link: PDFDict) => {
    // Leaving the page's list does not empty the dictionary itself, so what it leads to is deleted
    // from it as well.
    for (const name of ['A', 'Dest', 'Contents']) link.delete(key(name))
    gone.add(link)
  }
  // As they lay before any of them moves.
  const all = ['Link', ...REMARKS].flatMap(kind =>
    annotationsOf(context, page, [kind]).map(link => ({ kind, link, words: wordsUnder(context, link) })),
  )
  const over = (place: PdfRect, wanted: string) =>
    all.find(({ kind, words }) => kind === wanted && words && overlap(words, place) > SAME_PLACE)?.link
  for (const { pdfRect, pdfTarget, deleted } of images) {
    const link = over(pdfRect, 'Link')
    if (link && deleted) leave(link)
    else if (link) moveTo(context, link, pdfRect, pdfTarget)
  }
  for (const line of erasing)
    for (const [i, old] of (line.links ?? []).entries()) {
      const words = old.words ?? old
      const from = toPdfRect(box, words)
      const link = over(from, old.remark?.kind ?? 'Link')
      // The index has to be that of the link within its line, since the printed places are looked
      // up by line and index.
      const next = printed.get(printedLink(line.key, i))
      if (link && next) {
        // Only x and width come from the print. The height stays, and y shifts by as much as the
        // baseline did from the covered line to the new one: 12 lower there is 12 lower here.
        const y = words.y + baselineOf({ ...line, h: LINE_HEIGHT * line.size }) - baselineOf(line.cover!)
        moveTo(context, link, from, toPdfRect(box, { x: next.x, y, w: next.w, h: words.h }))
      } else if (link && !old.remark) leave(link)
    }
  const list = arrayIn(context, page, 'Annots')
  if (!list || !gone.size) return
  // `gone` holds dictionaries, so an entry is compared by the dictionary that it leads to.
  const left = list.asArray().filter(entry => !gone.has(asDict(context, entry)!))
  page.set(key('Annots'), context.obj(left))
}

/** A remark may be larger than the words that it was made on. */
function wordsUnder(context: PDFContext, link: PDFDict): PdfRect | undefined {
  const points = numbersIn(context, link, 'QuadPoints')
  if (!points?.length) return rectIn(context, link)
  // Even positions are x and odd ones y: 10 20 50 20 10 8 50 8 gives the rectangle 10, 8, 50, 20.
  const [xs, ys] = [0, 1].map(side => points.filter((_at, i) => i % 2 === side))
  return [lowest(xs!), lowest(ys!), highest(xs!), highest(ys!)]
}

/** Goes along with its words, or its picture. */
function moveTo(context: PDFContext, link: PDFDict, from: PdfRect, to: PdfRect): void {
  const rect = rectIn(context, link)!
  const points = numbersIn(context, link, 'QuadPoints')?.map((at, i) => {
    const side = i % 2 ? 1 : 0
    // The points stretch with the words: with 100 to 200 becoming 300 to 350, a point at 150 lies
    // halfway and lands on 325. The 1 avoids dividing by zero where the old place has no extent.
    const share = (at - from[side]) / (from[side + 2]! - from[side] || 1)
    return to[side] + share * (to[side + 2]! - to[side])
  })
  // The edges shift instead of stretching, which keeps the margin around the words: in the same
  // move, 98 and 202 become 298 and 352.
  link.set(key('Rect'), context.obj(rect.map((edge, i) => edge - from[i]! + to[i]!)))
  if (points) link.set(key('QuadPoints'), context.obj(points))
}
