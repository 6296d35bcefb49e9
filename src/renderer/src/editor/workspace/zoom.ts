// Zoom: its limits, and the zoom at which a page fits the room that it has.

import type { ZoomFit } from '../actions'
import { type DocLayout, pageDimensions } from '../pageLayout'

export const LEAST_ZOOM = 0.1
export const MOST_ZOOM = 5
export const ZOOM_STEP = 0.05
const AROUND = 48 // px left free around the pages

export const limitZoom = (zoom: number): number => Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, zoom))

export function zoomToFit(kind: ZoomFit, layout: DocLayout, room: { width: number; height: number }): number {
  const { w, h } = pageDimensions(layout)
  const [wide, high] = [room.width - AROUND, room.height - AROUND]
  const fits: Record<ZoomFit, number> = {
    pageWidth: wide / w,
    textWidth: wide / (w - layout.marginLeft - layout.marginRight),
    onePage: Math.min(wide / w, high / h),
  }
  return limitZoom(Math.floor(fits[kind] * 100) / 100)
}
