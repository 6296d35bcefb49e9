// Cuts at the pictures of a paragraph: where a page ends before one of them, be it in the middle of a line.
import type { Cut, SplitInfo } from '../../model/cut'
import { roomsBeside } from '../beside'
import { px } from '../elements'
import { linesOf, underPicture } from '../lines'
import { type Block, leastLines, measurer } from './block'
import { type lineCuts, roomOf } from './lines'

/** A picture that takes the lines of its paragraph some room; heights count from the block's top. */
export interface PictureRoom {
  picture: HTMLElement
  at: number
  isFirst: boolean // ahead of the first words
  isInLine: boolean
  /** Where it begins by itself, when text runs around it. */
  ownTop?: number
  top: number
  bottom: number
  edge: number // without its margin: right under one beside the text, that one's serves both
}

export function picturesIn(block: Block): PictureRoom[] {
  const { view, node, pos, element, zoom, copy } = block
  const heightOf = measurer(block)
  const rooms = roomsBeside(element, zoom)
  const found: PictureRoom[] = []
  let isFirst = true
  node.forEach((child, offset) => {
    isFirst &&= !child.isText
    if (child.isText) return
    const at = 1 + offset
    const picture = copy ? copy.elementAt.get(at) : view.nodeDOM(pos + at)
    // A copy may leave out the beginning of its block.
    if (!(picture instanceof HTMLElement) || !element.contains(picture)) return
    const beside = rooms.find(room => room.picture === picture)
    const isInLine = !beside && !picture.classList.contains('img-wrap-block')
    if (isInLine && !isFirst && picture.offsetHeight < block.contentH / 4) return
    const { above, below } = beside ? { above: beside.top, below: beside.bottom } : roomOf(picture, zoom)
    const top = heightOf(above)
    const edge = top + px(getComputedStyle(picture).marginTop)
    const ownTop = beside && heightOf(beside.ownTop)
    const bottom = heightOf(below) + (isInLine ? underPicture(element) : 0)
    found.push({ picture, at, isFirst, isInLine, ownTop, top, bottom, edge })
  })
  // Lines that begin a paragraph end above and below their pictures, unless others stand there.
  const isLine = found.every(({ isFirst, isInLine }) => !isFirst || isInLine)
  return isLine ? found.filter(({ isFirst }) => !isFirst) : found
}

/** Before pictures that stand ahead of a paragraph's first words, under other pictures, placed ones among them. */
export function firstPictureCuts({ copy }: Block, pictures: readonly PictureRoom[]): Cut[] {
  const cuts: Cut[] = []
  let above = 0
  for (const { at, ownTop, top, bottom, edge } of pictures) {
    const isUnder = above > 0 ? edge > above - 1 : ownTop !== undefined && top > ownTop + 1
    if (isUnder && at !== copy?.from)
      cuts.push({ index: cuts.length + 1, before: above, after: top, repeat: 0, pos: () => at })
    above = Math.max(above, bottom)
  }
  return cuts
}

/**
 * What a copied paragraph takes of its page when that ends before one of its pictures. What comes after that one may
 * stand beside those before it, or above them: in Arabic the browser stacks pictures from the last to the first.
 */
function beginningUntil({ element, zoom }: Block, picture: HTMLElement) {
  const beginning = element.cloneNode(true) as HTMLElement
  const at = [...element.querySelectorAll('*')].indexOf(picture)
  const first = beginning.querySelectorAll('*')[at]
  const rest = element.ownerDocument.createRange()
  const before = first.previousSibling
  const isJoined = before instanceof Element && before.matches('.ProseMirror-separator')
  rest.setStartBefore(isJoined ? before : first)
  rest.setEnd(beginning, beginning.childNodes.length)
  rest.deleteContents()
  // A column's text stands under placed pictures as a whole for the sake of its own ones.
  beginning.style.display = getComputedStyle(element).display
  element.replaceWith(beginning)
  const { top, bottom } = beginning.getBoundingClientRect()
  const alone = [...beginning.querySelectorAll('.img-wrap-block')].map(picture => roomOf(picture, zoom).below)
  const end = Math.max(bottom, ...alone, ...roomsBeside(beginning, zoom).map(room => room.bottom))
  const lines = linesOf(beginning).length
  beginning.replaceWith(element)
  return { height: (end - top) / zoom, lines }
}

/**
 * Before pictures that stand among the words of their paragraph, where no page may end right above the line that they
 * belong to, as `between` has it: the line ends with the page then.
 */
export function laterPictureCuts(
  block: Block,
  pictures: readonly PictureRoom[],
  between: readonly Cut[],
): Cut[] {
  const { element, copy } = block
  if (!copy) return []
  const lineHeight = px(getComputedStyle(element).lineHeight)
  const least = leastLines(block.node)
  return pictures.flatMap(room => {
    const { picture, at, isInLine } = room
    if (at === copy.from) return []
    const { height, lines } = beginningUntil(block, picture)
    const hasLine = between.some(
      ({ index, before }) => index >= least && before > height - lineHeight * 1.5 && before < height + 2,
    )
    if (hasLine && !fillsPage(block, room)) return []
    const isOwnLine =
      isInLine && fillsPage(block, room) && between.some(({ before }) => Math.abs(before - height) < 1)
    return [{ index: lines, before: height, after: height, repeat: 0, pos: () => at, partsLine: !isOwnLine }]
  })
}

/** No page holds a line above such a picture. */
export const fillsPage = ({ element, contentH }: Block, { top, bottom }: PictureRoom) =>
  bottom - top + px(getComputedStyle(element).lineHeight) > contentH

/** Where fewer lines stand beside the last picture, or under it, all words behind that one go on. */
export function lastLinesCut(
  { node }: Block,
  { cuts, beside, lines }: ReturnType<typeof lineCuts>,
  pictures: readonly PictureRoom[],
  split: SplitInfo,
): Cut | undefined {
  const picture = pictures.findLast(({ ownTop }) => ownTop !== undefined)
  if (!picture || picture.at >= node.content.size) return
  const { at, bottom } = picture
  const last = lines.length - leastLines(node)
  const cut = [...cuts, ...beside].find(({ index, before }) => index === last && before > bottom - 1)
  // Words before a picture may stand under the line where it begins.
  if (cut) return { ...cut, pos: () => Math.max(cut.pos(), at + 1), partsLine: true }
  return { index: 1, before: bottom, after: bottom, repeat: 0, pos: () => at + 1, partsLine: true, split }
}
