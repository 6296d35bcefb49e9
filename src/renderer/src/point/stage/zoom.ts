// The scale of the slide on the canvas.

import type { Stage } from './size'

export const ZOOMS = [0.25, 0.33, 0.5, 0.66, 0.75, 1, 1.25, 1.5, 2, 3, 4]
export const LEAST_ZOOM = 0.1
export const MOST_ZOOM = 4

const MARGINS_PX = 48
const RULERS_PX = 22
const LEAST_WIDTH_PX = 240
const WHEEL_STEP = 1.1

/**
 * The 0.001 keeps a scale that is a hair off a step from counting as past it: from 0.66 this gives
 * 0.5, and from 0.25 or less LEAST_ZOOM.
 */
export const zoomOut = (scale: number): number => ZOOMS.findLast(step => step < scale - 0.001) ?? LEAST_ZOOM
export const zoomIn = (scale: number): number => ZOOMS.find(step => step > scale + 0.001) ?? MOST_ZOOM
export const keptZoom = (scale: number): number => Math.min(Math.max(scale, LEAST_ZOOM), MOST_ZOOM)

/**
 * Rounded to hundredths before the limits apply: 1.21 goes up to 1.33, and 0.1 down stays 0.1.
 */
export const wheelZoom = (scale: number, up: boolean): number =>
  keptZoom(Math.round((up ? scale * WHEEL_STEP : scale / WHEEL_STEP) * 100) / 100)

export function fitWidthOf(area: { w: number; h: number }, stage: Stage, rulers: boolean): number {
  const less = MARGINS_PX + (rulers ? RULERS_PX : 0)
  // The free height is turned into a width by the stage's ratio, and the tighter limit wins: 1000
  // by 500 without rulers gives a 1600 by 900 stage 803, not 952.
  return Math.max(LEAST_WIDTH_PX, Math.floor(Math.min(area.w - less, ((area.h - less) * stage.w) / stage.h)))
}
