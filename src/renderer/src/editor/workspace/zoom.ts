// Zoom: its limits, and the zoom at which a page fits the room that it has.

import type { ZoomFit } from '../actions'
import { type DocLayout, pageDimensions, SHEET_GAP } from '../pageLayout'

export const LEAST_ZOOM = 0.1
export const MOST_ZOOM = 5
export const ZOOM_STEP = 0.05
export const ACROSS_GAP = 30 // px between pages side by side
const AROUND = 48 // px left free around the pages

export const limitZoom = (zoom: number): number => Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, zoom))

export function zoomToFit(
  kind: ZoomFit,
  layout: DocLayout,
  room: { width: number; height: number },
  pages = 2,
): number {
  const { w, h } = pageDimensions(layout)
  const [wide, high] = [room.width - AROUND, room.height - AROUND]
  const fits: Record<ZoomFit, number> = {
    pageWidth: wide / w,
    textWidth: wide / (w - layout.marginLeft - layout.marginRight),
    onePage: Math.min(wide / w, high / h),
    side: Math.min(1, high / (h + SHEET_GAP)),
    multiple: Math.min(high / (h + SHEET_GAP), (wide - (pages - 1) * ACROSS_GAP) / (pages * w)),
  }
  return limitZoom(Math.floor(fits[kind] * 100) / 100)
}
