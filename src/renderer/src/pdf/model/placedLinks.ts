// The places that a page's links take: a link stands over its words, wherever these went.

import type { PDFContext, PDFDict } from '@cantoo/pdf-lib'
import { ASCENT, LINE_HEIGHT } from './analysis'
import type { TextEdit } from './edits'
import { type Box, overlap, type PageBox, type PdfRect, toPdfRect, toShownBox } from './geometry'
import { arrayIn, asDict, dictIn, key, numbersIn, textOf } from './objects'
import { printedLink } from './overlay'
import { linksOf } from './repeats'

const SAME_PLACE = 0.8

const rectIn = (context: PDFContext, link: PDFDict) =>
  numbersIn(context, link, 'Rect') as unknown as PdfRect | undefined

/** Where each link of a printed page stands, by its address. */
export function printedLinks(context: PDFContext, page: PDFDict, box: PageBox): Map<string, Box> {
  const places = new Map<string, Box>()
  for (const link of linksOf(context, page)) {
    const address = textOf(context, dictIn(context, link, 'A')?.get(key('URI')))
    const rect = rectIn(context, link)
    if (!address || !rect) continue
    const [known, place] = [places.get(address), toShownBox(box, rect)]
    const x = Math.min(place.x, known?.x ?? place.x)
    const end = Math.max(place.x + place.w, known ? known.x + known.w : 0)
    places.set(address, { ...place, x, w: end - x })
  }
  return places
}

const baselineOf = ({ y, h }: Box) => y + (ASCENT / LINE_HEIGHT) * h

/** A link without words goes, and leaves no address behind. */
export function placeLinks(
  context: PDFContext,
  page: PDFDict,
  box: PageBox,
  lines: readonly TextEdit[],
  printed: ReadonlyMap<string, Box>,
): void {
  const all = linksOf(context, page)
  const gone = new Set<PDFDict>()
  for (const line of lines)
    for (const [i, old] of (line.links ?? []).entries()) {
      const place = toPdfRect(box, old)
      const link = all.find(link => overlap(rectIn(context, link) ?? [0, 0, 0, 0], place) > SAME_PLACE)
      const next = printed.get(printedLink(line.key, i))
      if (!link) continue
      link.delete(key('QuadPoints'))
      if (next) {
        const y = old.y + baselineOf({ ...line, h: LINE_HEIGHT * line.size }) - baselineOf(line.cover!)
        link.set(key('Rect'), context.obj([...toPdfRect(box, { x: next.x, y, w: next.w, h: old.h })]))
      } else {
        for (const name of ['A', 'Dest', 'Contents']) link.delete(key(name))
        gone.add(link)
      }
    }
  const list = arrayIn(context, page, 'Annots')
  if (!list || !gone.size) return
  const left = list.asArray().filter(entry => !gone.has(asDict(context, entry)!))
  page.set(key('Annots'), context.obj(left))
}
