// Drawing pages, and parts of them, into canvases.

import type { PDFPageProxy } from 'pdfjs-dist'
import { type Box, type PageBox, pageBox } from '../model/geometry'
import { type Draws, type OldPicture, PictureLayers } from '../model/leavingOut'
import { type Layers, WITH_ANNOTATIONS } from '../model/operations'

/** A browser draws nothing at all into a larger canvas. */
const MAX_PIXELS = 64 * 1024 * 1024

const CLEAR = 'rgba(0, 0, 0, 0)'

/** A part of the shown page; null when there is nothing to draw into. `draws` picks what is drawn, on clear ground. */
export async function drawnPart(
  page: PDFPageProxy,
  box: Box,
  wanted: number,
  draws?: Draws,
): Promise<HTMLCanvasElement | null> {
  const scale = Math.min(wanted, Math.sqrt(MAX_PIXELS / Math.max(1, box.w * box.h)))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(box.w * scale))
  canvas.height = Math.max(1, Math.round(box.h * scale))
  const context = canvas.getContext('2d')
  if (!context) return null
  const viewport = page.getViewport({ scale, offsetX: -box.x * scale, offsetY: -box.y * scale })
  const clear = { canvas: null, canvasContext: context, background: CLEAR, operationsFilter: draws }
  await page.render({ viewport, annotationMode: WITH_ANNOTATIONS, ...(draws ? clear : { canvas }) }).promise
  return canvas
}

/** As a PNG data address. */
export const partOfPage = async (page: PDFPageProxy, box: Box, wanted: number): Promise<string | null> =>
  (await drawnPart(page, box, wanted))?.toDataURL('image/png') ?? null

/** As large as fits into the box, in its middle. */
async function fittedPicture(src: string, box: Box, scale: number): Promise<HTMLCanvasElement> {
  const picture = new Image()
  picture.src = src
  await picture.decode()
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(box.w * scale))
  canvas.height = Math.max(1, Math.round(box.h * scale))
  const fit = Math.min(canvas.width / picture.naturalWidth, canvas.height / picture.naturalHeight)
  const [w, h] = [picture.naturalWidth * fit, picture.naturalHeight * fit]
  canvas.getContext('2d')?.drawImage(picture, (canvas.width - w) / 2, (canvas.height - h) / 2, w, h)
  return canvas
}

/** A picture of the page at its new place, or what took its place, under what was drawn after it and is still there. */
export async function movedPicture(
  page: PDFPageProxy,
  layers: Layers,
  { place, to, src }: OldPicture,
  wanted: number,
  stays: Draws,
): Promise<string | null> {
  if (!to) return null
  const { alone, above } = new PictureLayers(page, layers, place)
  const picture = await (src ? fittedPicture(src, to, wanted) : drawnPart(page, place, wanted, alone))
  const whole = await drawnPart(
    page,
    to,
    wanted,
    (...operation) => above(...operation) && stays(...operation),
  )
  const context = whole?.getContext('2d')
  if (!picture || !whole || !context) return null
  context.setTransform(1, 0, 0, 1, 0, 0)
  context.globalCompositeOperation = 'destination-over'
  context.drawImage(picture, 0, 0, whole.width, whole.height)
  return whole.toDataURL('image/png')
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
