// Where a stroke lies on the slide, and how long it is.

import { pairsOf } from '../../ink/geometry'
import type { SlideElement } from '../model'
import type { StagePoint } from './element'

const REPLAY = { pace: 700, shortest: 0.35, longest: 2.5 } // px a second; seconds

export const distance = (a: StagePoint, b: StagePoint): number => Math.hypot(a.x - b.x, a.y - b.y)

export const lengthOf = (points: readonly StagePoint[]): number =>
  points.reduce((sum, point, i) => sum + distance(points[i - 1] ?? point, point), 0)

/** As it is drawn: stretched to its box, flipped, then turned about the middle. */
export function inkPoints(el: SlideElement): StagePoint[] {
  const { x, y, w, h, vw, vh, rot = 0, flipH, flipV } = el
  const [cos, sin] = [Math.cos((rot * Math.PI) / 180), Math.sin((rot * Math.PI) / 180)]
  return pairsOf(el.path?.match(/[-+]?\d*\.?\d+/g)?.map(Number) ?? []).map(([across, down]) => {
    const dx = (across * (vw ? w / vw : 1) - w / 2) * (flipH ? -1 : 1)
    const dy = (down * (vh ? h / vh : 1) - h / 2) * (flipV ? -1 : 1)
    return { x: x + w / 2 + dx * cos - dy * sin, y: y + h / 2 + dx * sin + dy * cos }
  })
}

/** The same line, with no two neighbours further apart than `gap`. */
export function filledIn(points: readonly StagePoint[], gap: number): StagePoint[] {
  return points.flatMap((to, i) => {
    const from = points[i - 1] ?? to
    const steps = Math.ceil(distance(from, to) / gap) || 1
    return Array.from({ length: steps }, (_, step) => {
      const share = (step + 1) / steps
      return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
    })
  })
}

/** The seconds that its replay takes. */
export const strokeTime = (el: SlideElement): number =>
  Math.min(REPLAY.longest, Math.max(REPLAY.shortest, lengthOf(inkPoints(el)) / REPLAY.pace))
