// Pictures, and text boxes in lists, around which the text of a block runs, and where they would stand if none before them pushed them down.
import type { PictureBeside } from '../model/beside'
import { cutTo64ths } from '../model/lengths'
import { px } from './elements'
import { isOutOfLine, linesOf, underPicture } from './lines'

const BESIDE = '.img-wrap-left, .img-wrap-right, .text-box:is([data-float="left"], [data-float="right"])'

export const hasPicturesBeside = (element: Element): boolean => element.querySelector(BESIDE) !== null

interface Room {
  picture: HTMLElement
  top: number // in screen px, margins included
  bottom: number
  /** Where it begins by itself: it may stand lower, under pictures before it. */
  ownTop: number
}

/** Pictures in the cells and boxes of a block take room from the lines there, not from its own. */
export function roomsBeside(element: Element, zoom: number): Room[] {
  const pictures = [...element.querySelectorAll<HTMLElement>(BESIDE)]
  return pictures.flatMap(picture => {
    const holder = picture.parentElement!.closest('td, th, .text-box')
    if (!picture.offsetHeight || (holder && element.contains(holder))) return []
    const box = picture.getBoundingClientRect()
    const { marginTop, marginBottom } = getComputedStyle(picture)
    // Text runs around the picture as it stood before it was turned.
    const middle = (box.top + box.bottom) / 2
    const half = picture.offsetHeight / 2
    const top = middle - (half + px(marginTop)) * zoom
    const bottom = middle + (half + px(marginBottom)) * zoom
    return [{ picture, top, bottom, ownTop: Math.min(top, lowestTop(picture, element, zoom)) }]
  })
}

/** What the lines of other blocks run around. The thin ones only hold a place. */
const FLOATS = `.pw-exclusion:not(.pw-thin), ${BESIDE}`

export const floatsIn = (root: Element): HTMLElement[] => [...root.querySelectorAll<HTMLElement>(FLOATS)]

/**
 * A picture or text box that takes the strip between itself and what stands beside it, or an item that begins lower than by
 * itself, and the look that does it.
 */
export interface Strip {
  element: HTMLElement
  look: string
}

/**
 * Where the pictures of a block, or a text box, and what stands before them in `root` leave the lines between them too
 * narrow for a word, that is no place for text: they take it too. `--least-line` says how much a line needs.
 */
export function closeStrips(block: HTMLElement, root: Element, zoom: number): Strip[] {
  const isBox = getComputedStyle(block).cssFloat !== 'none'
  const own = isBox ? [block] : roomsBeside(block, zoom).map(({ picture }) => picture)
  if (!own.length) return []
  const floats = floatsIn(root).filter(float => !float.parentElement!.closest('td, th, .text-box'))
  return own.flatMap((element, i) => {
    const lines = linesBox(isBox ? block.parentElement! : (paragraphOf(element) ?? block), zoom)
    const isBefore = (float: Element) =>
      float.classList.contains('pw-exclusion') ||
      (float.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) > 0
    const others = floats.filter(isBefore)
    const taken = takenBeside(element, others, lines, zoom)
    const rest = (lines.right - lines.left - element.getBoundingClientRect().width) / zoom - taken
    if (!taken || rest >= px(getComputedStyle(element).getPropertyValue('--least-line'))) return []
    // Lines have room again under the one that ends first.
    const box = marginBox(element, zoom)
    const first = own.slice(0, i).find(other => {
      const { top, bottom } = marginBox(other, zoom)
      return Math.abs(top - box.top) < 1 && bottom < box.bottom - 1
    })
    const width = first ? takenBeside(first, [...others, element], lines, zoom) : taken
    const taker = first ?? element
    // What is read at another zoom differs by a hair, most often from a whole number.
    const room = `${Math.ceil(width + 0.05)}px`
    taker.style.setProperty('--taken', room)
    return { element: taker, look: `--taken: ${room}` }
  })
}

/**
 * The browser finds the place of a table beside floats anew on every sheet of paper, where they stand no more: so it is
 * told how far in the table stands, with the pages' ends between its rows.
 */
export function tableAside(block: HTMLElement, root: Element, zoom: number): Strip[] {
  const table = block.querySelector<HTMLElement>(':scope > table')
  if (!table) return []
  const { left, top, bottom } = table.getBoundingClientRect()
  const isBeside = floatsIn(root).some(float => {
    const box = float.getBoundingClientRect()
    return !block.contains(float) && box.width > 0 && box.top < bottom && box.bottom > top
  })
  const aside = cutTo64ths((left - block.getBoundingClientRect().left) / zoom)
  return isBeside ? [{ element: block, look: `--aside: ${aside}px` }] : []
}

const CLOSED = '[style*="--taken"], [style*="--lowered"]'

export function openStrips(element: HTMLElement): void {
  for (const { style } of [element, ...element.querySelectorAll<HTMLElement>(CLOSED)]) {
    style.removeProperty('--taken')
    style.removeProperty('--lowered')
  }
}

export const hasStrips = (element: Element): boolean =>
  element.matches(CLOSED) || element.querySelector(CLOSED) !== null

interface Sides {
  left: number
  right: number
}

/** How much of the lines beside an element others take, in page px. */
function takenBeside(element: Element, others: readonly Element[], lines: Sides, zoom: number): number {
  const own = element.getBoundingClientRect()
  let { left, right } = lines
  for (const other of others) {
    const box = marginBox(other, zoom)
    if (other === element || box.right <= box.left || box.top >= own.bottom || box.bottom <= own.top) continue
    if (box.right <= own.left + 1) left = Math.max(left, box.right)
    else if (box.left >= own.right - 1) right = Math.min(right, box.left)
  }
  return (left - lines.left + lines.right - right) / zoom
}

function marginBox(element: Element, zoom: number) {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  const { marginLeft, marginTop, marginRight, marginBottom } = getComputedStyle(element)
  return {
    left: left - px(marginLeft) * zoom,
    top: top - px(marginTop) * zoom,
    right: right + px(marginRight) * zoom,
    bottom: bottom + px(marginBottom) * zoom,
  }
}

function linesBox(element: Element, zoom: number): Sides {
  const { left, right } = element.getBoundingClientRect()
  const { paddingLeft, paddingRight, borderLeftWidth, borderRightWidth } = getComputedStyle(element)
  return {
    left: left + (px(paddingLeft) + px(borderLeftWidth)) * zoom,
    right: right - (px(paddingRight) + px(borderRightWidth)) * zoom,
  }
}

/** It begins at the top of its paragraph, or else in or under the line that comes before it. */
function lowestTop(picture: Element, element: Element, zoom: number): number {
  const paragraph = paragraphOf(picture) ?? element
  const before = paragraph.ownerDocument.createRange()
  before.setStart(paragraph, 0)
  before.setEndBefore(picture)
  const line = linesOf(paragraph, before).at(-1)
  const { lineHeight, paddingTop, borderTopWidth } = getComputedStyle(paragraph)
  if (line) {
    // Letters reach over the edges of their line; a picture in it makes it as high as it is.
    const pictures = [...paragraph.querySelectorAll('[data-resize-container]')]
    const ends = pictures
      .filter(other => before.intersectsNode(other) && !isOutOfLine(other))
      .map(other => {
        const isAlone = other.classList.contains('img-wrap-block')
        return marginBox(other, zoom).bottom + (isAlone ? 0 : underPicture(paragraph) * zoom)
      })
    return Math.max((line.top + line.bottom + px(lineHeight) * zoom) / 2, ...ends)
  }
  return paragraph.getBoundingClientRect().top + (px(paddingTop) + px(borderTopWidth)) * zoom
}

const paragraphOf = (picture: Element) => picture.closest('p, h1, h2, h3, h4, h5, h6')

export function readPictures(element: Element, zoom: number): PictureBeside[] {
  const rooms = roomsBeside(element, zoom)
  if (!rooms.length) return []
  const block = element.getBoundingClientRect()
  const margins = getComputedStyle(element)
  return rooms.map(({ picture, ownTop, ...room }) => {
    const paragraph = (paragraphOf(picture) ?? picture.parentElement!).getBoundingClientRect()
    const { marginLeft, marginRight } = getComputedStyle(picture)
    const side = picture.matches('.img-wrap-left, [data-float="left"]') ? 'left' : 'right'
    return {
      side,
      top: (ownTop - block.top) / zoom,
      height: (room.bottom - room.top) / zoom,
      indent:
        side === 'left'
          ? (paragraph.left - block.left) / zoom + px(margins.marginLeft)
          : (block.right - paragraph.right) / zoom + px(margins.marginRight),
      width: picture.offsetWidth + px(marginLeft) + px(marginRight),
    }
  })
}
