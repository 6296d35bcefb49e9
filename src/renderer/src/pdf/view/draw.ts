// Drawing pages, and parts of them, into canvases.

import type { PDFPageProxy } from 'pdfjs-dist'
import { type Box, type PageBox, pageBox } from '../model/geometry'
import type { Alone } from '../model/leavingOut'

/** A browser draws nothing at all into a larger canvas. */
const MAX_PIXELS = 64 * 1024 * 1024

const CLEAR = 'rgba(0, 0, 0, 0)'

/** A part of the shown page as a PNG data address; null when there is nothing to draw into. `draws` picks what is drawn. */
export async function partOfPage(
  page: PDFPageProxy,
  box: Box,
  wanted: number,
  draws?: Alone['draws'],
): Promise<string | null> {
  const scale = Math.min(wanted, Math.sqrt(MAX_PIXELS / Math.max(1, box.w * box.h)))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(box.w * scale))
  canvas.height = Math.max(1, Math.round(box.h * scale))
  const context = canvas.getContext('2d')
  if (!context) return null
  const viewport = page.getViewport({ scale, offsetX: -box.x * scale, offsetY: -box.y * scale })
  const clear = { canvas: null, canvasContext: context, background: CLEAR, operationsFilter: draws }
  await page.render({ viewport, ...(draws ? clear : { canvas }) }).promise
  return canvas.toDataURL('image/png')
}

/** What stands in the box of a page that is drawn already. */
export function partOfCanvas(canvas: HTMLCanvasElement | null, box: Box, pageWidth: number): string | null {
  if (!canvas) return null
  const scale = canvas.width / pageWidth
  const part = document.createElement('canvas')
  part.width = Math.max(1, Math.round(box.w * scale))
  part.height = Math.max(1, Math.round(box.h * scale))
  const context = part.getContext('2d')
  if (!context) return null
  context.drawImage(canvas, -Math.round(box.x * scale), -Math.round(box.y * scale))
  return part.toDataURL('image/png')
}

const RGBA = 3
const SAMPLE = 16

/** Whether a picture of a drawn page hides what is under it. */
export function isOpaque({ objs, commonObjs }: PDFPageProxy, name: string): boolean {
  const known = name.startsWith('g_') ? commonObjs : objs
  const picture = known.has(name) && known.get(name)
  if (!picture?.bitmap) return !!picture && picture.kind !== RGBA
  const context = new OffscreenCanvas(SAMPLE, SAMPLE).getContext('2d')
  context?.drawImage(picture.bitmap, 0, 0, SAMPLE, SAMPLE)
  const { data = [] } = context?.getImageData(0, 0, SAMPLE, SAMPLE) ?? {}
  return data.length > 0 && Array.from(data).every((value, i) => i % 4 < 3 || value === 255)
}

/** A page's box, as its tools and its overlay see it too. */
export const shownBox = ({ view, rotate, userUnit }: PDFPageProxy): PageBox =>
  pageBox({ media: view, rotate, userUnit })
