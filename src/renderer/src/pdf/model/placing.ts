// Moving, resizing and placing boxes on a page.

import type { StampPicture } from './edits'
import type { Box } from './geometry'

export const CORNERS = ['nw', 'ne', 'sw', 'se'] as const
export type Corner = (typeof CORNERS)[number]

interface PageSize {
  width: number
  height: number
}

const KEEP_ON_PAGE = 12
const MIN_IMAGE_SIDE = 16
const MOST_OF_PAGE = 0.9

/** Some of the box stays on the page, whatever was dragged where. */
export const clampBox = <B extends Box>(box: B, { width, height }: PageSize): B => ({
  ...box,
  x: Math.min(width - KEEP_ON_PAGE, Math.max(KEEP_ON_PAGE - box.w, box.x)),
  y: Math.min(height - KEEP_ON_PAGE, Math.max(KEEP_ON_PAGE - box.h, box.y)),
})

/** The box after dragging a corner: the opposite one stays, and so do the proportions. */
export function resizedBox({ x, y, w, h }: Box, corner: Corner, dx: number, dy: number): Box {
  const ratio = h / w
  const growX = corner.endsWith('e') ? dx : -dx
  const growY = (corner.startsWith('s') ? dy : -dy) / ratio
  const width = Math.max(MIN_IMAGE_SIDE, w + (Math.abs(growX) > Math.abs(growY) ? growX : growY))
  const height = width * ratio
  return {
    x: corner.endsWith('e') ? x : x + w - width,
    y: corner.startsWith('s') ? y : y + h - height,
    w: width,
    h: height,
  }
}

/** Wider by so much, around its middle and in its proportions. */
export function grownBox(box: Box, by: number): Box {
  const { w, h } = resizedBox(box, 'se', by, 0)
  return { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h }
}

/** Centred on the point, then moved to lie wholly on the page. */
export function stampBox(picture: StampPicture, { width, height }: PageSize, x: number, y: number): Box {
  const w = Math.min(picture.w, MOST_OF_PAGE * width, (MOST_OF_PAGE * height * picture.w) / picture.h)
  const h = (w * picture.h) / picture.w
  const within = (at: number, room: number) => Math.min(Math.max(at, 0), room)
  return { x: within(x - w / 2, width - w), y: within(y - h / 2, height - h), w, h }
}
