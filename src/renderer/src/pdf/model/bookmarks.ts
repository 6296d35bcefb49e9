// Bookmarks repeat headings of the pages, so they change with them.

import {
  type PDFContext,
  type PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFNumber,
  type PDFObject,
  PDFRef,
} from '@cantoo/pdf-lib'
import type { Copier } from './copying'
import { type Leaf, pagesOf } from './document'
import type { PdfRect } from './geometry'
import { asDict, dictIn, key, nameOf, numberIn, textOf } from './objects'
import { Places } from './targets'

/** A line of a page before and after its words were changed. */
export interface ChangedLine {
  page: Leaf
  rect: PdfRect
  before: string
  after: string
}

const REACH = 5 // line heights from where a bookmark leads to the last line of its heading
const LETTER = /[\p{L}\p{M}]/u

/** Neither the strokes between Arabic letters nor the signs of direction are written in bookmarks. */
export const plain = (text: string) =>
  text
    .replace(/[\u0640\p{Cf}]/gu, '')
    .replace(/\s+/g, ' ')
    .trim()

const lettersOf = (text: string) => text.replace(/[^\p{L}\p{M}\p{N}]/gu, '')
/** Browsers write the pieces of an Arabic heading into its bookmark in the order in which they are drawn. */
const isInPieces = (title: string, line: string) =>
  [...lettersOf(title)].sort().join('') === [...lettersOf(line)].sort().join('')

const isWordsAt = (text: string, at: number, length: number) =>
  !/[\p{L}\p{M}\p{N}]{2}/u.test(text.slice(Math.max(0, at - 1), at + 1)) &&
  !/[\p{L}\p{M}\p{N}]{2}/u.test(text.slice(at + length - 1, at + length + 1))

/** The title after the line has changed; nothing for one that says something else. */
export function retitled(title: string, { before, after }: Pick<ChangedLine, 'before' | 'after'>) {
  const [whole, old, changed] = [title, before, after].map(plain) as [string, string, string]
  if (!LETTER.test(old) || !LETTER.test(whole)) return undefined
  if (isInPieces(whole, old)) return changed
  const at = whole.indexOf(old)
  if (at >= 0 && isWordsAt(whole, at, old.length))
    return plain(whole.slice(0, at) + changed + whole.slice(at + old.length))
  // Bookmarks may leave out the number of a heading.
  const [number = '', rest] = old.split(whole)
  if (rest !== '' || LETTER.test(number)) return undefined
  return changed.startsWith(number) ? changed.slice(number.length) : changed
}

interface Bookmark {
  ref: PDFRef
  dict: PDFDict
}

/** The bookmarks right under one, or under the root of all. */
function childrenOf(context: PDFContext, parent: PDFDict): Bookmark[] {
  const children = new Map<PDFRef, Bookmark>()
  for (let ref = parent.get(key('First')); ref instanceof PDFRef && !children.has(ref); ) {
    const dict = asDict(context, ref)
    if (!dict) break
    children.set(ref, { ref, dict })
    ref = dict.get(key('Next'))
  }
  return [...children.values()]
}

/** Answers the bookmarks that stay under this one, chained anew. A cut one stays, and leads nowhere, for those under it. */
export function cutBookmarks(
  context: PDFContext,
  parent: PDFDict | undefined,
  isCutAt: (bookmark: PDFDict) => boolean,
  seen = new Set<PDFObject>(),
): Bookmark[] {
  if (!parent) return []
  const staying: Bookmark[] = []
  let ref = parent.get(key('First'))
  while (ref instanceof PDFRef && !seen.has(ref)) {
    seen.add(ref)
    const dict = asDict(context, ref)
    if (!dict) break
    const next = dict.get(key('Next'))
    const isCut = isCutAt(dict)
    const below = cutBookmarks(context, dict, isCutAt, seen)
    if (isCut) for (const name of ['Dest', 'A', 'SE']) dict.delete(key(name))
    if (!isCut || below.length) staying.push({ ref, dict })
    ref = next
  }
  chain(context, parent, staying)
  return staying
}

/** A closed one stays closed. */
function chain(context: PDFContext, parent: PDFDict, bookmarks: readonly Bookmark[]): void {
  for (const [i, { dict }] of bookmarks.entries()) {
    link(dict, 'Prev', bookmarks[i - 1])
    link(dict, 'Next', bookmarks[i + 1])
  }
  link(parent, 'First', bookmarks[0])
  link(parent, 'Last', bookmarks.at(-1))
  const count = parent.get(key('Count'))
  if (!bookmarks.length) parent.delete(key('Count'))
  else if (count instanceof PDFNumber)
    parent.set(
      key('Count'),
      PDFNumber.of(count.asNumber() < 0 ? -bookmarks.length : openCount(context, bookmarks)),
    )
}

const CHAIN = ['Parent', 'Prev', 'Next', 'First', 'Last']

/** The bookmarks of copied pages, after those that the target has; one of another page stays only for those under it. */
export function copyBookmarks(
  source: PDFDocument,
  target: PDFDocument,
  places: Places,
  copier: Copier,
): void {
  const { context } = target
  const isWhole = pagesOf(source).every(page => copier.settled.get(page.ref))
  const seen = new Set<PDFObject>()
  const copiesUnder = (parent: PDFDict | undefined, above: PDFRef): Bookmark[] => {
    const copies: Bookmark[] = []
    for (let next = parent?.get(key('First')); next && !seen.has(next); ) {
      seen.add(next)
      const bookmark = asDict(source.context, next)
      if (!bookmark) break
      const ref = context.nextRef()
      const below = copiesUnder(bookmark, ref)
      const page = places.leadsTo(bookmark)
      const place = page && copier.settled.get(page) && places.explicit(places.destination(bookmark))
      const leadsOut = isWhole && !page // or nowhere, as the heading of others
      if (place || leadsOut || below.length) {
        const dict = copier.copyDict(bookmark, [...CHAIN, 'Dest', 'SE', ...(leadsOut ? [] : ['A'])])
        dict.set(key('Parent'), above)
        const copied = place && copier.copy(place)
        if (copied) dict.set(key('Dest'), copied)
        chain(context, dict, below)
        context.assign(ref, dict)
        copies.push({ ref, dict })
      }
      next = bookmark.get(key('Next'))
    }
    return copies
  }
  const given = target.catalog.get(key('Outlines'))
  const root = given instanceof PDFRef && asDict(context, given) ? given : context.nextRef()
  const copies = copiesUnder(dictIn(source.context, source.catalog, 'Outlines'), root)
  if (!copies.length) return
  if (root !== given) context.assign(root, context.obj({ Type: 'Outlines', Count: 0 }))
  target.catalog.set(key('Outlines'), root)
  const outlines = asDict(context, root)!
  chain(context, outlines, [...childrenOf(context, outlines), ...copies])
}

/**
 * Bookmarks that stood in the order of their pages do so again once these have another order, or new ones among them.
 * One that leads nowhere goes with the one before it.
 */
export function orderBookmarks(doc: PDFDocument, before: readonly Leaf[], after: readonly Leaf[]): void {
  const { context, catalog } = doc
  const outlines = dictIn(context, catalog, 'Outlines')
  if (!outlines) return
  const places = new Places(doc)
  const [old, present] = [before, after].map(pages => new Map(pages.map(({ ref }, i) => [ref, i])))
  const isRising = (numbers: readonly number[]) =>
    numbers.every((number, i) => !i || numbers[i - 1]! <= number)
  const seen = new Set<PDFDict>()
  const orderUnder = (parent: PDFDict) => {
    if (seen.has(parent)) return
    seen.add(parent)
    const marks = childrenOf(context, parent)
    for (const { dict } of marks) orderUnder(dict)
    const pages = marks.map(({ dict }) => places.leadsTo(dict))
    if (!isRising(pages.flatMap(page => (page && old!.get(page)) ?? []))) return
    const now: number[] = []
    for (const page of pages) now.push((page && present!.get(page)) ?? now.at(-1) ?? -1)
    if (isRising(now)) return
    const order = [...marks.keys()].sort((a, b) => now[a]! - now[b]!)
    chain(
      context,
      parent,
      order.map(i => marks[i]!),
    )
  }
  orderUnder(outlines)
}

const openCount = (context: PDFContext, bookmarks: readonly Bookmark[]): number =>
  bookmarks.reduce((sum, { dict }) => {
    const below = context.lookup(dict.get(key('Count')))
    return sum + 1 + (below instanceof PDFNumber ? Math.max(0, below.asNumber()) : 0)
  }, 0)

function link(dict: PDFDict, name: string, to: Bookmark | undefined): void {
  if (to) dict.set(key(name), to.ref)
  else dict.delete(key(name))
}

/** Whether the line is of the heading that the bookmark leads to. Some lead to the page alone. */
function isUnder(
  context: PDFContext,
  places: Places,
  bookmark: PDFDict,
  { page, rect }: ChangedLine,
): boolean {
  const place = places.explicit(places.destination(bookmark))
  if (!place || places.leadsTo(bookmark) !== page.ref) return false
  const [x0, y0, x1, y1] = rect
  const kind = nameOf(context, place.get(1))
  const top = kind === 'XYZ' ? place.get(3) : kind === 'FitH' || kind === 'FitBH' ? place.get(2) : undefined
  const y = numberIn(context, top)
  const height = y1 - y0
  return y === undefined || height > x1 - x0 || (y > y0 && y < y1 + REACH * height)
}

function* bookmarksUnder(
  context: PDFContext,
  parent: PDFDict | undefined,
  seen = new Set<PDFObject>(),
): Generator<PDFDict> {
  let ref = parent?.get(key('First'))
  while (ref && !seen.has(ref)) {
    seen.add(ref)
    const dict = asDict(context, ref)
    if (!dict) return
    yield dict
    yield* bookmarksUnder(context, dict, seen)
    ref = dict.get(key('Next'))
  }
}

export function retitleBookmarks(doc: PDFDocument, lines: readonly ChangedLine[]): void {
  const changed = lines.filter(({ before, after }) => plain(before) !== plain(after))
  if (!changed.length) return
  const { context, catalog } = doc
  const places = new Places(doc)
  const outlines = dictIn(context, catalog, 'Outlines')
  const emptied = new Set<PDFDict>()
  for (const bookmark of bookmarksUnder(context, outlines))
    for (const line of changed) {
      const title = textOf(context, bookmark.get(key('Title'))) ?? ''
      const next = isUnder(context, places, bookmark, line) ? retitled(title, line) : undefined
      if (next === undefined) continue
      bookmark.set(key('Title'), PDFHexString.fromText(next || '…'))
      if (!next) emptied.add(bookmark)
    }
  if (emptied.size) cutBookmarks(context, outlines, bookmark => emptied.has(bookmark))
}
