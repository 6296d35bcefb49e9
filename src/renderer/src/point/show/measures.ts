// Sizes and times as a show draws them.

import { STAGE_H } from '../model'

/** The height of the reading view's bar, in px. */
export const BAR = 40

/** The width of the largest slide that fits a box. */
export const sizeToFit = (w: number, h: number, stageW: number): number =>
  Math.max(1, Math.floor(Math.min(w, (h * stageW) / STAGE_H)))

const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')

export function clock(secs: number): string {
  const hours = Math.floor(secs / 3600)
  return `${hours ? `${hours}:` : ''}${twoDigits((secs % 3600) / 60)}:${twoDigits(secs % 60)}`
}
