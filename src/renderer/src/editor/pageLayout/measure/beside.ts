// Pictures around which the text of a block runs, and where they would stand if none before them pushed them down.
import type { PictureBeside } from '../model/beside'
import { px } from './elements'
import { linesOf } from './lines'

interface Room {
  picture: HTMLElement
  top: number // in screen px, margins included
  bottom: number
  /** Where it begins by itself: it may stand lower, under pictures before it. */
  ownTop: number
}

export function roomsBeside(element: Element, zoom: number): Room[] {
  const pictures = [...element.querySelectorAll<HTMLElement>('.img-wrap-left, .img-wrap-right')]
  return pictures.flatMap(picture => {
    if (!picture.offsetHeight || picture.closest('td, th, .text-box')) return []
    const box = picture.getBoundingClientRect()
    const { marginTop, marginBottom } = getComputedStyle(picture)
    // Text runs around the picture as it stood before it was turned.
    const middle = (box.top + box.bottom) / 2
    const half = picture.offsetHeight / 2
    const top = middle - (half + px(marginTop)) * zoom
    const bottom = middle + (half + px(marginBottom)) * zoom
    const lowest = lowestTop(picture, element, zoom)
    // With pages side by side, one that finds no room stands at the top of the next.
    const isNext = top < element.getBoundingClientRect().top - 1
    return [{ picture, top, bottom, ownTop: isNext ? lowest : Math.min(top, lowest) }]
  })
}

const LEAST_LINE = 5 // em, as the pictures' own style has it

/**
 * How much of the lines beside a block's pictures or text box other floats take, in page px, where they would leave a
 * strip too narrow for a word: then that is no place for text either.
 */
export function takenBeside(element: HTMLElement, floats: Iterable<Element>, zoom: number): number {
  const isBox = getComputedStyle(element).cssFloat !== 'none'
  const pictures = isBox ? [element] : roomsBeside(element, zoom).map(({ picture }) => picture)
  let most = 0
  for (const picture of pictures) {
    const lines = linesBox(isBox ? element.parentElement! : (paragraphOf(picture) ?? element), zoom)
    const box = picture.getBoundingClientRect()
    let { left, right } = lines
    for (const float of floats) {
      const other = float.getBoundingClientRect()
      if (!other.width || other.top >= box.bottom || other.bottom <= box.top) continue
      if (other.right <= box.left) left = Math.max(left, other.right)
      else if (other.left >= box.right) right = Math.min(right, other.left)
    }
    const taken = (left - lines.left + lines.right - right) / zoom
    const rest = (right - left - box.width) / zoom
    if (rest < LEAST_LINE * px(getComputedStyle(picture).fontSize)) most = Math.max(most, taken)
  }
  return most
}

function linesBox(element: Element, zoom: number): { left: number; right: number } {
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
  if (line) return (line.top + line.bottom + px(lineHeight) * zoom) / 2
  return paragraph.getBoundingClientRect().top + (px(paddingTop) + px(borderTopWidth)) * zoom
}

const paragraphOf = (picture: Element) => picture.closest('p, h1, h2, h3, h4, h5, h6')

export function readPictures(element: Element, zoom: number): PictureBeside[] {
  const rooms = roomsBeside(element, zoom)
  if (!rooms.length) return []
  const block = element.getBoundingClientRect()
  const margins = getComputedStyle(element)
  return rooms.map(({ picture, ownTop, ...room }) => {
    const paragraph = (paragraphOf(picture) ?? element).getBoundingClientRect()
    const { marginLeft, marginRight } = getComputedStyle(picture)
    const side = picture.classList.contains('img-wrap-left') ? 'left' : 'right'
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
