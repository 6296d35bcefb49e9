// The browser lays the text out by itself, in one long column. This tells what has to stand between and inside blocks so
// that each comes to stand where its page has it. A function of finished pages: it decides nothing.

import type { PageNumber } from '../../positions'
import type { NotePart } from '../model/cut'
import type { FlowItem, FlowOptions } from '../model/flow'
import type { ColumnRule, Correction, PageEnd, PageFlow } from '../model/pageFlow'
import type { Story } from '../pages/story'
import { firstOf, type Page, ROUNDING } from '../pages/values'
import { endOf } from './cells'
import { movedPages } from './facing'
import { pageByPos } from './places'
import { endUnderPictures, roomOf } from './rooms'
import { looksOf, splitIn } from './sides'
import {
  bottomOf,
  dropUnder,
  isInColumn,
  isRest,
  opensBand,
  opensColumn,
  opensPage,
  type Standing,
  standingOn,
} from './standing'
import { joined, joinedParts } from './widths'

export function correctionsOf(story: Story, pages: readonly Page[]): PageFlow {
  const { options, blocks } = story
  const first: FlowItem | undefined = blocks[0]
  const moved = movedPages(pages, options)
  const standing = standingOn(pages, moved)
  const parts = joinedParts(standing)
  const between = standing
    .map(one => correct(one, options, parts.get(one.origin)))
    .filter(found => found !== undefined)
  const last = pages.at(-1)!
  const isOver = last.fill < 0
  return {
    corrections: [...between, ...looksOf(standing, options, parts)],
    ...notesOf(pages),
    numbers: numbersOf(pages),
    endFill: isOver ? last.fill - last.margin : last.fill,
    firstMargin: first && !first.floating ? first.mt - pages[0].gapAtTop : 0,
    lastMargin: isOver ? 0 : last.margin + dropUnder(standing.at(-1)!),
    pageByPos: pageByPos(standing),
    columnsFrom: columnsFrom(story, standing),
    rules: pages.flatMap(page => rulesOf(page, story)),
    uneven: unevenEnds(standing, options),
    moved,
    rooms: new Map(pages.flatMap(page => (page.room ? [[page.start.page, roomOf(page, options)]] : []))),
    liftedOver: new Map(pages.flatMap(({ start, lift }) => (lift ? [[start.page, lift]] : []))),
    coveredTo: new Map(pages.flatMap(({ start, cover }) => (cover ? [[start.page, cover]] : []))),
  }
}

/** Those at the foot of each page, and those after the text. */
function notesOf(
  pages: readonly Page[],
): Pick<PageFlow, 'pages' | 'endPages' | 'pageNotes' | 'noteHeights' | 'noteParts'> {
  const pageNotes = new Map<number, readonly string[]>()
  const noteHeights = new Map<number, number>()
  const noteParts = new Map<number, ReadonlyMap<string, NotePart>>()
  for (const { start, foot, end } of pages) {
    if (foot.ids.length) pageNotes.set(start.page, foot.ids)
    if (foot.height) noteHeights.set(start.page, foot.height)
    for (const [page, ids] of end?.notes ?? []) pageNotes.set(page, ids)
    for (const [page, height] of end?.heights ?? []) noteHeights.set(page, height)
    for (const [page, parts] of end?.parts ?? [[start.page, foot.parts]])
      if (parts.size) noteParts.set(page, parts)
  }
  return {
    pages: lastOf(pages.at(-1)!),
    endPages: pages.at(-1)!.end!.pages,
    pageNotes,
    noteHeights,
    noteParts,
  }
}

/** The last page of a document that ends with the text of this one. */
const lastOf = ({ start, end }: Page): number => start.page + Math.max(1, end?.pages.length ?? 0) - 1

function numbersOf(pages: readonly Page[]): PageNumber[] {
  const numbers: PageNumber[] = []
  for (const page of pages) {
    if (!page.end) continue
    const count = page.start.number + lastOf(page) - page.start.page
    const before = lastOf(page) - count
    while (numbers.length < before) numbers.push({ number: 0, count: 0 }) // blank, between two documents
    for (let number = 1; number <= count; number++) numbers.push({ number, count })
  }
  return numbers
}

/** What stands between a piece and the one above it. */
function correct(one: Standing, options: FlowOptions, parts?: readonly Standing[]): Correction | undefined {
  const { piece, page, band, above, place } = one
  if (!above) return
  const { item } = piece
  const drop = dropUnder(above)
  const prevMargin = above.piece.margin + drop
  const nextMargin = item.mt
  const isNextColumn = opensColumn(one) && !opensBand(one)
  // From where the text above ends up to where this piece begins, or down to there.
  // Around placed pictures the browser finds that place by itself.
  const begin = piece.isApart || !page.room ? piece.y : 0
  const back = (isNextColumn ? above.column.height : above.piece.y + above.piece.height) - begin
  if (opensPage(one)) return endAbove(one, above, options, parts)
  if (isRest(one)) {
    const { cut, from, isAround } = piece.start
    const around = from !== undefined && isAround && { isAround }
    const level = { back: parts ? 0 : back, prevMargin: 0, nextMargin: 0 }
    const split = cut!.split?.kind === 'drawn' ? splitIn(cut!.split, one, options) : cut!.split
    return { kind: 'column', pos: place, ...level, split, ...around }
  }
  if (isNextColumn) return { kind: 'column', pos: place, back, prevMargin, nextMargin }
  const under = band.top + piece.y - bottomOf(above)
  const isFlat = item.height === 0 && !isInColumn(one, options) // the margins around it meet through it
  const own = isFlat ? 0 : Math.max(piece.isApart ? 0 : (item.gap ?? 0), above.piece.margin, nextMargin)
  if (under > own + ROUNDING)
    return { kind: 'gap', pos: place, height: under - nextMargin, prevMargin, nextMargin: 0 }
  if (drop) return { kind: 'gap', pos: place, height: -drop, prevMargin: 0, nextMargin: 0 }
}

/** The end of the page before a piece. */
function endAbove(
  one: Standing,
  above: Standing,
  options: FlowOptions,
  parts?: readonly Standing[],
): PageEnd {
  const { piece, page, place } = one
  const { fill, margin, end } = above.page
  const split = isRest(one) ? endOf(above.piece) : undefined
  const isOver = end !== undefined && fill < 0
  return {
    kind: 'page',
    pos: place,
    fill: end?.pages[0]?.fill ?? (isOver ? fill - margin : fill),
    prevMargin: split || isOver ? 0 : margin + dropUnder(above),
    nextMargin: split || piece.item.floating ? 0 : piece.item.mt - page.gapAtTop,
    ...(split && { split: splitIn(split, one, options, parts && joined(parts, options).x) }),
    ...(split &&
      (above.page.room || above.column.turn) &&
      isInColumn(above, options) &&
      beside(above, options)),
    ...(page.start.isBlankBefore && { blank: true }),
    ...(end?.pages.length && { endPages: end.pages }),
  }
}

const beside = (above: Standing, options: FlowOptions): Partial<PageEnd> =>
  endUnderPictures(above, options) === undefined ? { isBeside: true } : { isUnder: true }

/** How much the last text of a page ends above its tallest column and what floats beside that. */
function unevenEnds(standing: readonly Standing[], options: FlowOptions): Map<number, number> {
  const ends = new Map<number, number>()
  standing.forEach((one, i) => {
    const { page, piece } = one
    if (standing[i + 1]?.page === page) return
    const end = endUnderPictures(one, options) ?? bottomOf(one)
    const uneven = options.contentH - page.fill - page.foot.height - end
    // The end of a page inside a text is drawn under what stands beside that, and inside a table it is not.
    const isUnder = piece.to && piece.item.node.type.name !== 'table' && !isInColumn(one, options)
    if (uneven > ROUNDING && !isUnder) ends.set(page.start.page, uneven)
  })
  return ends
}

/** By the first block of every section in columns, and by every table that stands as in one. */
function columnsFrom({ runs, blocks }: Story, standing: readonly Standing[]): PageFlow['columnsFrom'] {
  const several = runs.filter(({ boxes }) => boxes.length > 1)
  const apart = standing.filter(one => one.piece.isApart && !isRest(one) && one.band.columns.length < 2)
  return new Map([
    ...several.map(({ from, boxes }) => [blocks[from].pos, boxes] as const),
    ...apart.map(({ piece, column }) => [piece.item.pos, [column.box]] as const),
  ])
}

/** Lines between the columns of a page, also beside empty ones, but for a block that no other column takes. */
function rulesOf({ start, bands, blocksBefore }: Page, story: Story): ColumnRule[] {
  const { marginTop, shift } = story.options
  return bands.flatMap(band => {
    const { top, columns, height } = band
    const { hasLines, boxes } = story.runAt(firstOf(band).at + blocksBefore)
    const { turn, end } = columns.at(-1)!
    if (!hasLines || (turn && end.cut)) return []
    const y1 = marginTop + top
    return boxes.slice(1).map((box, i) => {
      const [left, right] = [boxes[i], box].sort((a, b) => a.x - b.x)
      return {
        page: start.page,
        x: (left.x + left.w + right.x) / 2 + shift(start.number),
        y1,
        y2: y1 + height,
      }
    })
  })
}
